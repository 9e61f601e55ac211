/*
 * Switches on the two stages of the large book view with a book of 700 entries and checks that
 * hiding distant blocks changes neither height nor visible text. The first stage starts from the
 * menu, the second follows after a jump. Printing, writing and chapter mode must each suspend what
 * would get in their way, and leaving the text brings the first stage back.
 */
import { openWork } from '../support/library';
import { expect, test } from '../support/studio';

/**
 * Lengths vary from 1 to 19 repetitions, so heights cannot be guessed from a single one: index 1
 * gives 8, index 3 gives 21 % 19 + 1 = 3.
 */
const paragraph = (index: number) => `<p>${index} ${'Nebel über der Marsch '.repeat(1 + ((index * 7) % 19))}</p>`;
const book = Array.from({ length: 700 }, (_, index) =>
  index % 100 ? paragraph(index) : '<h2>Kapitel</h2><blockquote><p>Motto</p></blockquote>',
);

test('a long book keeps its height and its text in view while it is read in either stage, and is whole again for print and writing', async ({
  studio,
}) => {
  // Set before the book is opened, so that it opens whole and not by chapters.
  await studio.evaluate(() => localStorage.setItem('tintenkate.chapterMode.lang', 'off'));
  await openWork(studio, 'lang', book.join(''));
  await studio.evaluate(() => window.TintenkateLayout!.setZoom(1.5));
  await studio.evaluate(() => document.fonts.ready);
  const sheet = studio.locator('#pagesStack .page-editor');
  const [first, second] = [studio.locator('#largeBookPilotStatusPill'), studio.locator('#menuViewLargeBookStage2 .menu-status-pill')];
  await expect(sheet).toBeFocused();
  await sheet.blur();
  await studio.click('#viewMenuBtn');
  const height = () => sheet.evaluate(root => root.clientHeight);
  const before = await height();
  await studio.click('#menuViewLargeBookStage2');
  await expect(first).toHaveText('Aktiv');
  expect(await height()).toBe(before);

  // Direct children only, which leaves out the mottos: 700 entries less 7 chapter openings make
  // 693 paragraphs, and 692 is the last index.
  const paragraphs = sheet.locator('> p');
  /** Jumps to a paragraph, and tells whether it is drawn in the very next frame. */
  const isDrawnAtOnce = (index: number) =>
    paragraphs.nth(index).evaluate(async block => {
      block.scrollIntoView({ block: 'center', behavior: 'instant' });
      // Just one frame is granted; a block drawn later would leave something else at its centre
      // and fail.
      await new Promise(requestAnimationFrame);
      const { x, y, width, height } = block.getBoundingClientRect();
      return block.contains(document.elementFromPoint(x + width / 2, y + height / 2));
    });
  await isDrawnAtOnce(200);
  await expect(second).toHaveText('Aktiv');
  await expect(sheet).toHaveCSS('clip-path', /^inset/);
  for (const index of [692, 0, 350]) expect(await isDrawnAtOnce(index)).toBe(true);
  expect(await studio.evaluate(() => window.TintenkateLargeBookStage2!.getState().hiddenBlocks)).toBeGreaterThan(500);
  await expect(sheet.locator('[style]')).toHaveCount(0);
  await studio.emulateMedia({ media: 'print' });
  await expect(sheet).toHaveCSS('clip-path', 'none');
  await studio.emulateMedia({ media: 'screen' });

  await paragraphs.nth(350).click();
  await expect(first).toHaveText('Schreiben');
  await expect(sheet).toHaveCSS('clip-path', 'none');
  await studio.keyboard.press('Enter');
  await studio.evaluate(() => (document.activeElement as HTMLElement).blur());
  await expect(first).toHaveText('Aktiv');
  // 693 paragraphs, 7 headings and 7 quotations are 707 blocks, and the Enter above split one
  // paragraph, hence 708.
  expect(await studio.evaluate(() => window.TintenkateLargeBookPilot!.geometry(window.EditorBridge!.getEditor()!)?.positions.length)).toBe(
    708,
  );

  await studio.evaluate(() => window.TintenkateChapterMode!.enter(0));
  await studio.evaluate(() => (document.activeElement as HTMLElement).blur());
  await expect(first).toHaveText('Bereit');
  await expect(second).toHaveText('Bereit');
});
