/*
 * These tests follow a text from the keyboard into the store and back after a restart, through
 * saveLocal, Ctrl+S, the button and the closing of the tab. They check both directions: a
 * successful save is shown and found again, and a refused one is neither shown as done nor lost
 * without a question. Restarts use openStudio, or a second page in the same context, which shares
 * its storage with the first.
 */
import { breakStore } from '../support/broken-store';
import { typeAtEnd } from '../support/library';
import { openShortNovel, savedBlocks } from '../support/short-novel';
import { expect, openStudio, test } from '../support/studio';

test('what was typed and saved is there again after a restart', async ({ studio }) => {
  const sheet = studio.locator('#pagesStack .page-editor');
  // The handle keeps hold of the array inside the page, so requests pushed later can still be read
  // through it. It belongs to this document and has to be read before the restart.
  const requests = await studio.evaluateHandle(() => {
    const requests: string[] = [];
    // The push returns the new length, at least 1, so the replacement answers true as if the
    // browser had agreed. Two saves follow, but the page may ask only once.
    navigator.storage.persist = async () => !!requests.push('bitte behalten');
    return requests;
  });
  for (const sentence of [' Draußen roch es nach Regen.', ' Es blieb dabei.']) {
    await typeAtEnd(studio, sentence);
    expect(await studio.evaluate(() => window.saveLocal?.())).toBe(true);
  }
  expect(await requests.jsonValue()).toHaveLength(1);
  const text = await sheet.innerText();
  await openStudio(studio);
  await expect(sheet).toContainText('Draußen roch es nach Regen.');
  expect(await sheet.innerText()).toBe(text);
});

test('words that were taken back before the last save are not offered as a newer text at the next start', async ({ studio }) => {
  const sheet = studio.locator('#pagesStack .page-editor');
  await typeAtEnd(studio, ' Es bleibt.');
  expect(await studio.evaluate(() => window.saveLocal?.())).toBe(true);
  await studio.keyboard.press('Control+Home');
  await studio.keyboard.type('Es geht. ');
  // The snapshot stores a recovery copy with words that the next lines take back. After the last
  // save this copy differs from the manuscript but is older, so the start must not offer it.
  expect(await studio.evaluate(() => window.TintenkateRecovery!.snapshot())).toBe(true);
  await studio.keyboard.press('Control+z');
  await expect(sheet).not.toContainText('Es geht.');
  expect(await studio.evaluate(() => window.saveLocal?.())).toBe(true);
  await openStudio(studio);
  await expect(sheet).toContainText('Es bleibt.');
  await expect(studio.locator('#tintenkateRecoveryDecision')).toHaveCount(0);
});

test('Ctrl+S and the save button save, show it, and never show it when the store refused', async ({ studio }) => {
  const alerts: string[] = [];
  studio.on('dialog', dialog => {
    alerts.push(dialog.message());
    void dialog.accept();
  });
  const button = studio.locator('#saveBtn');
  await typeAtEnd(studio, ' Auf Wunsch gesichert.');
  await studio.keyboard.press('Control+s');
  await expect(button).toHaveText('✓');
  // The tick is only shown for a while, then the button returns to its usual sign.
  await expect(button).toHaveText('💾');
  await openStudio(studio);
  await expect(studio.locator('#pagesStack .page-editor')).toContainText('Auf Wunsch gesichert.');

  await typeAtEnd(studio, ' Nicht gesichert.');
  await studio.evaluate(() => {
    // From here on every put into IndexedDB throws, whatever the key, until the page is loaded
    // again.
    IDBObjectStore.prototype.put = () => {
      throw new DOMException('voll', 'QuotaExceededError');
    };
  });
  await button.click();
  // Comparing the whole list also proves that the earlier save with Ctrl+S raised no alert and
  // that this failure raised just one.
  await expect.poll(() => alerts).toEqual(['Speichern fehlgeschlagen. Das Dokument bitte vor einem Neustart sichern.']);
  await expect(button).toHaveText('💾');
});

test('a new word goal is kept although nothing was written', async ({ studio }) => {
  // The text stays as it is and only the goal field changes. The number must still arrive in both
  // places, as a string in localStorage and as a number in the library.
  await studio.locator('#goal').evaluate((goal: HTMLInputElement) => {
    goal.value = '12345';
    window.syncCurrentEditorToActiveWork!();
  });
  expect(await studio.evaluate(() => [localStorage.getItem('tintenkate.goal'), window.loadAllWorks!()[0]!.goal])).toEqual(['12345', 12345]);
});

test('a busy tab that is closed keeps the last words, and one whose save has failed asks first', async ({ studio, context }) => {
  await typeAtEnd(studio, ' Noch ein Wort.');
  await studio.evaluate(() => {
    // The timeout lets evaluate return before the loop starts. The loop then blocks the page for
    // 900 ms, so timers that would save in the meantime can't run while the tab is being closed.
    setTimeout(() => {
      const end = performance.now() + 900;
      while (performance.now() < end);
    });
  });
  // With runBeforeUnload, close does not wait until the page is gone, so the close event is
  // awaited as well. It also shows that no question held the tab open.
  await Promise.all([studio.waitForEvent('close'), studio.close({ runBeforeUnload: true })]);
  const page = await context.newPage();
  await openStudio(page);
  await expect(page.locator('#pagesStack .page-editor')).toContainText('Noch ein Wort.');

  await typeAtEnd(page, ' Nie gespeichert.');
  await breakStore(page, { writes: ['tintenkate.manuscriptModel.'] });
  expect(await page.evaluate(() => window.saveLocal!())).toBe(false);
  const [question] = await Promise.all([page.waitForEvent('dialog'), page.close({ runBeforeUnload: true })]);
  expect(question.type()).toBe('beforeunload');
  // Dismissing the question means staying, so the page and its unsaved words must still be there.
  await question.dismiss();
  await expect(page.locator('#pagesStack .page-editor')).toContainText('Nie gespeichert.');
});

test('an author who deletes the website’s data under the open page keeps the whole book, also by chapters', async ({ studio }) => {
  await openShortNovel(studio);
  const book = await savedBlocks(studio);
  const browser = await studio.context().newCDPSession(studio);
  // The data are cleared through the browser's debugging protocol, without the page taking part.
  // Its script goes on running with the book in memory, the only place it is left in.
  await browser.send('Storage.clearDataForOrigin', { origin: 'http://localhost', storageTypes: 'local_storage,indexeddb' });
  await studio.locator('#pagesStack .page-editor').click();
  // Closing has to raise the question, and after it is dismissed the page has time to write
  // everything anew. The blocks are compared once now and once after a restart, which shows that
  // they came from the store.
  const [question] = await Promise.all([studio.waitForEvent('dialog'), studio.close({ runBeforeUnload: true })]);
  await question.dismiss();
  await expect.poll(() => studio.evaluate(() => window.getActiveWorkId!())).toBe('roman');
  expect(await savedBlocks(studio)).toEqual(book);
  await openStudio(studio);
  expect(await studio.evaluate(() => window.TintenkateSession!.workId)).toBe('roman');
  expect(await savedBlocks(studio)).toEqual(book);
});
