import type { Page } from '@playwright/test';
import { Desk, untilStored, writeWithoutPause } from '../support/crash';
import { addWork, typeAtEnd } from '../support/library';
import { expect, test } from '../support/studio';

// Each crash costs another start of the browser.
test.describe.configure({ timeout: 150_000 });

let desk: Desk;
test.beforeEach(() => {
  desk = new Desk();
});
test.afterEach(() => desk.clear());

const sheet = (page: Page) => page.locator('#pagesStack .page-editor');
const question = (page: Page) => page.locator('#tintenkateRecoveryDecision');
const activeWork = (page: Page) => page.evaluate(() => window.getActiveWorkId!());

test('after a crash the unsaved words are offered before anything is shown, and restored on request', async () => {
  let page = await desk.open();
  await typeAtEnd(page, ' Gespeicherter Satz.');
  expect(await page.evaluate(() => window.saveLocal?.())).toBe(true);
  // Nothing but the recovery copy may hold the next words.
  await page.evaluate(() => {
    window.saveLocal = () => Promise.resolve(false);
  });
  await page.keyboard.type(' Die letzten Worte vor dem Stromausfall.');
  await untilStored(page, `tintenkate.recovery.v2.${await activeWork(page)}`, 'vor dem Stromausfall.');
  await desk.crash();

  page = await desk.open();
  await expect(question(page)).toBeVisible();
  await expect(page.getByText('Gespeicherter Satz.')).toHaveCount(0);
  await page.keyboard.press('Escape');
  await page.keyboard.press('Control+s');
  await expect(question(page)).toBeVisible();
  expect(await page.evaluate(() => window.saveLocal?.())).toBe(false);
  await page.keyboard.press('Tab');
  await page.keyboard.press('Shift+Tab');
  await page.keyboard.press('Enter');
  await expect(sheet(page)).toContainText('Gespeicherter Satz. Die letzten Worte vor dem Stromausfall.');
  await desk.crash();

  page = await desk.open();
  await expect(sheet(page)).toContainText('Die letzten Worte vor dem Stromausfall.');
  await expect(question(page)).toHaveCount(0);
});

test('a declined copy is not offered again, and never one that says the same as the book', async () => {
  let page = await desk.open();
  const snapshot = (text: string) =>
    page.evaluate(async text => {
      const editor = window.EditorBridge!.getEditor()!;
      editor.view.dispatch(editor.state.tr.insertText(text, 3));
      return window.TintenkateRecovery!.snapshot();
    }, text);
  expect(await snapshot('Anders ')).toBe(true);
  await desk.crash();
  page = await desk.open();
  await page.getByRole('button', { name: 'Gespeicherten Stand öffnen' }).click();
  await expect(sheet(page)).toContainText('Schön, dass du da bist');
  await expect(sheet(page)).not.toContainText('Anders');
  await untilStored(page, `tintenkate.journal.tintenkate.recovery.dismissed.v2.${await activeWork(page)}`, 'capturedAt');
  await desk.crash();

  page = await desk.open();
  await expect(sheet(page)).toContainText('Schön, dass du da bist');
  // The copy is newer than the save, but holds the same text.
  expect(await snapshot('Gleich ')).toBe(true);
  await page.evaluate(async () => {
    const copy = (await window.dbGet!(`tintenkate.recovery.v2.${window.getActiveWorkId!()}`)) as { capturedAt: number };
    await window.saveLocal!();
    await window.dbSet!(`tintenkate.recovery.v2.${window.getActiveWorkId!()}`, { ...copy, capturedAt: Date.now() + 1000 });
  });
  await desk.crash();
  page = await desk.open();
  await expect(sheet(page)).toContainText('Gleich');
  await expect(question(page)).toHaveCount(0);
});

test('a crash in the middle of saving leaves the old or the new text, whole', async () => {
  let page = await desk.open();
  await typeAtEnd(page, ' Vorher.');
  await page.evaluate(() => window.saveLocal?.());
  for (const delay of [0, 4, 15]) {
    await typeAtEnd(page, ` Nachher ${delay}.`);
    // Not awaited: the browser goes while the stores write. The delay only varies the moment; every moment has to pass.
    void page.evaluate(() => window.saveLocal?.()).catch(() => {});
    await page.waitForTimeout(delay);
    await desk.crash();
    page = await desk.open();
    await expect(sheet(page).or(question(page))).toContainText(/Schön, dass du da bist|Notfallstand/);
    if (await question(page).isVisible()) await page.keyboard.press('Enter');
    await expect(sheet(page)).toContainText('Vorher.');
    expect(await page.evaluate(() => window.saveLocal?.())).toBe(true);
  }
});

test('a crash in the middle of changing works mixes nothing up', async () => {
  let page = await desk.open();
  const first = await activeWork(page);
  await addWork(page, { id: 'work_b', title: 'Nebel', pages: ['<h1>Nebel</h1><p>Anfang.</p>'] });
  await typeAtEnd(page, ' Mein Satz.');
  expect(await page.evaluate(() => window.saveLocal?.())).toBe(true);
  for (const delay of [5, 30, 80]) {
    const target = await page.evaluate(first => (window.getActiveWorkId!() === first ? 'work_b' : first), first);
    void page.evaluate(id => window.openWorkById!(id), target).catch(() => {});
    // The delay only varies the moment of the crash; every moment has to pass.
    await page.waitForTimeout(delay);
    await desk.crash();
    page = await desk.open();
    if (await question(page).isVisible()) await page.keyboard.press('Enter');
    for (const [id, text] of [
      ['work_b', /^NebelAnfang\.$/],
      [first, /^Willkommen.* Mein Satz\.$/],
    ] as const) {
      expect(await page.evaluate(id => window.openWorkById!(id), id)).toBe(true);
      await expect(sheet(page)).toHaveText(text);
    }
  }
});

test('a book that was begun just before a crash is still in the library, with its text and its layout', async () => {
  let page = await desk.open();
  await expect(sheet(page)).toContainText('Schön, dass du da bist');
  await addWork(page, { id: 'work_neu', title: 'Deichgrund' });
  await page.evaluate(() => window.openWorkById!('work_neu'));
  await typeAtEnd(page, 'Es regnete seit Tagen.');
  await page.evaluate(() => window.saveLocal?.());
  await page.evaluate(() => {
    window.applyPageMargins!({ left: 27 });
    window.TintenkateLayout!.setZoom(1.2);
    window.TintenkateBookMatter!.save({ dedicationText: 'Für Ilse' });
    window.saveHeaderFooterSettings!({ ...window.loadHeaderFooterSettings!(), headerText: '{titel}' });
  });
  await untilStored(page, 'tintenkate.journal.tintenkate.headerFooter.work_neu', '{titel}');
  await desk.crash();
  page = await desk.open();
  await expect(sheet(page)).toContainText('Es regnete seit Tagen.');
  expect(
    await page.evaluate(() => [
      window.getPageMargins!().left,
      window.TintenkateBookMatter!.load().dedicationText,
      window.loadHeaderFooterSettings!().headerText,
    ]),
  ).toEqual([27, 'Für Ilse', '{titel}']);
  await expect(page.locator('.kt-zoom-label')).toHaveText('120%');
  expect(await page.evaluate(() => window.loadAllWorks!().map(work => work.title))).toEqual(['Deichgrund', 'Willkommen']);
});

for (const chapterMode of [false, true]) {
  test(`who writes without a pause loses at most ten seconds${chapterMode ? ', in chapter mode too' : ''}`, async () => {
    let page = await desk.open();
    if (chapterMode) expect(await page.evaluate(() => window.TintenkateChapterMode?.enter(0))).toBe(true);
    await typeAtEnd(page, '');
    const old = await writeWithoutPause(page);
    await desk.crash();
    page = await desk.open();
    if (await question(page).isVisible()) await page.keyboard.press('Enter');
    await expect(sheet(page)).toContainText(old);
  });
}
