import { openWork } from '../support/library';
import { expect, test } from '../support/studio';

const paragraph = (index: number) => `<p>${index} ${'Nebel über der Marsch '.repeat(1 + ((index * 7) % 19))}</p>`;
const book = Array.from({ length: 700 }, (_, index) =>
  index % 100 ? paragraph(index) : '<h2>Kapitel</h2><blockquote><p>Motto</p></blockquote>',
);

test('a long book keeps its height and its text in view while blocks are skipped, and is whole again for writing', async ({ studio }) => {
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
  expect(Math.abs((await height()) - before)).toBeLessThan(20);

  await studio.evaluate(() => scrollTo(0, document.documentElement.scrollHeight / 2));
  await expect(sheet.locator('> p').first()).toHaveCSS('content-visibility', 'hidden');
  await expect(second).toHaveText('Aktiv');
  await expect(sheet.locator('> p').nth(350)).not.toHaveCSS('content-visibility', 'hidden');
  await expect(sheet.locator('> p').last()).toHaveCSS('content-visibility', 'hidden');
  await expect(sheet.locator('[style]')).toHaveCount(0);

  await sheet.locator('> p').nth(350).click();
  await expect(first).toHaveText('Schreiben');
  await expect(sheet.locator('> p').first()).toHaveCSS('content-visibility', 'visible');
  await studio.keyboard.press('Enter');
  await studio.evaluate(() => (document.activeElement as HTMLElement).blur());
  await expect(first).toHaveText('Aktiv');
  expect(await studio.evaluate(() => window.TintenkateLargeBookPilot!.geometry(window.EditorBridge!.getEditor()!)?.positions.length)).toBe(
    708,
  );

  await studio.evaluate(() => window.TintenkateChapterMode!.enter(0));
  await studio.evaluate(() => (document.activeElement as HTMLElement).blur());
  await expect(first).toHaveText('Bereit');
  await expect(second).toHaveText('Bereit');
});
