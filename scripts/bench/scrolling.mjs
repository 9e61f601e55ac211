// Scrolling as the author does it: a real wheel with the pointer over the text, and all that the window's thread does for it.
import { inStudio, median, openNovel, threadClock } from './places.mjs';

/** Scrolls in the middle of a book of a million characters without the large-book view and with each of its stages, in turns. */
export const measureLargeBook = () =>
  inStudio(async studio => {
    await openNovel(studio, { whole: true });
    await studio.waitForTimeout(3000);
    await studio.evaluate(() => document.activeElement.blur());
    const sheet = await studio.locator('#pagesStack .ProseMirror').boundingBox();
    await studio.mouse.move(sheet.x + sheet.width / 2, 600);
    const clock = await threadClock(studio);
    const rounds = [];
    while (rounds.length < 5) {
      const times = [];
      for (const stage of [0, 1, 2]) times.push(await timeScrolling(studio, clock, stage));
      rounds.push(times);
    }
    return [1, 2].map(stage => ({
      name: `Scrollen mit Großbuchansicht, Stufe ${stage}, gegen ohne`,
      value: median(rounds.map(times => times[stage] / times[0])),
      limit: 0.95,
      unit: '×',
    }));
  });

/** Far enough for the second stage to move its reading window. */
const steps = 50;
const step = 120;

async function timeScrolling(studio, clock, stage) {
  await studio.evaluate(stage => {
    window.TintenkateLargeBookPilot.setEnabled(stage > 0);
    window.TintenkateLargeBookStage2.setMode(stage === 2 ? 'dynamic' : 'pilot');
    scrollTo({ top: document.documentElement.scrollHeight / 2, behavior: 'instant' });
  }, stage);
  await studio.waitForTimeout(700);
  const from = await studio.evaluate(() => scrollY);
  const start = await clock();
  for (let turn = 0; turn < steps; turn++) {
    await studio.mouse.wheel(0, step);
    await studio.waitForTimeout(30);
  }
  await studio.waitForTimeout(200);
  const time = (await clock()) - start;
  const { to, stages } = await studio.evaluate(() => ({
    to: scrollY,
    stages: window.TintenkateLargeBookPilot.active() + window.TintenkateLargeBookStage2.getState().active,
  }));
  if (stages !== stage) throw new Error(`Statt Stufe ${stage} war Stufe ${stages} aktiv.`);
  if (Math.abs(to - from - steps * step) > step) throw new Error('Das Blatt ist dem Rad nicht gefolgt.');
  return time;
}
