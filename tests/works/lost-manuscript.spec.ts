/*
 * These tests damage or remove stored manuscripts behind the page's back and check what the next
 * start makes of it. They follow one path: open a work, type, save, spoil the database, start
 * again, then read the alarm and the sheet. What can still be opened depends on what is left: the
 * readable paragraphs, a copy, or nothing, in which case the work has to stay closed. Deleting the
 * IndexedDB database leaves localStorage as it is.
 */
import type { Page } from '@playwright/test';
import { inventBook } from '../../lib/measure';
import { openWork, typeAtEnd } from '../support/library';
import { expect, openStudio, test } from '../support/studio';

const sheet = (page: Page) => page.locator('#pagesStack .page-editor');
const alarm = (page: Page) => page.locator('#uAlertMessage');

const save = (page: Page) => page.evaluate(() => window.smartSave!(false));

/** What the browser does to a database that it finds damaged. */
const dropDatabase = (page: Page) =>
  page.evaluate(() => new Promise(resolve => indexedDB.deleteDatabase('TintenkateDB').addEventListener('success', resolve)));

test('small books whose manuscripts the browser has dropped open from their copies, each with an alarm', async ({ studio }) => {
  const welcome = await studio.evaluate(() => window.getActiveWorkId!());
  await typeAtEnd(studio, ' Mein erster Satz.');
  await openWork(studio, 'work_siel', '<h1>Siel</h1><p>Der Nebel kam.</p>');
  await typeAtEnd(studio, ' Und blieb.');
  await save(studio);
  await dropDatabase(studio);
  await openStudio(studio);
  // The alarm counts the words of the lost text: Siel, Der, Nebel, kam, Und and blieb make 6.
  await expect(alarm(studio)).toContainText('„Das lange Buch“ (zuletzt 6 Wörter) fehlt im Speicher. Geöffnet ist die Notfallkopie vom');
  await studio.locator('#uAlertOkBtn').click();
  await expect(sheet(studio)).toContainText('Der Nebel kam. Und blieb.');

  // The first start reported only the work it opened. The loss of the other one is announced when
  // that one is opened in turn.
  expect(await studio.evaluate(id => window.openWorkById!(id), welcome)).toBe(true);
  await expect(alarm(studio)).toContainText('„Willkommen“');
  await expect(sheet(studio)).toContainText('Mein erster Satz.');
});

test('a manuscript that the browser can no longer decode counts as lost, not as new', async ({ studio }) => {
  // With its photo it is too long for the small copy.
  await openWork(studio, 'work_siel', `<img src="data:image/png;base64,${'A'.repeat(200_000)}"><p>Der Nebel kam.</p>`);
  await typeAtEnd(studio, ' Und blieb.');
  await save(studio);
  await studio.evaluate(async () => {
    const request = indexedDB.open('TintenkateDB');
    await new Promise(resolve => request.addEventListener('success', resolve));
    const transaction = request.result.transaction('manuscripts', 'readwrite');
    // The key stays in the store but holds null, which differs from a key that was never written.
    // Taking this for a new work would open an empty sheet.
    transaction.objectStore('manuscripts').put(null, 'tintenkate.manuscriptModel.work_siel');
    // A put is only lasting when its transaction completes, so the reload has to wait for that.
    await new Promise(resolve => transaction.addEventListener('complete', resolve));
  });
  await studio.reload();
  await expect(alarm(studio)).toContainText('fehlt im Speicher');
  await expect(sheet(studio)).toContainText('Und blieb.');
});

test('a damaged manuscript opens as far as it can be read, else from its copies', async ({ studio }) => {
  await openWork(studio, 'work_siel', '<h1>Siel</h1><p>Der Nebel kam.</p><p>Niemand sah ihn.</p>');
  await typeAtEnd(studio, ' Er blieb.');
  await save(studio);
  // Only the given field is replaced and the rest of the stored manuscript written back as it was,
  // so the page meets an otherwise valid record.
  const damage = (change: { blocks: unknown }) =>
    studio.evaluate(async change => {
      const key = 'tintenkate.manuscriptModel.work_siel';
      await window.dbSet!(key, { ...((await window.dbGet!(key)) as object), ...change });
    }, change);
  const { blocks } = (await studio.evaluate(() => window.dbGet!('tintenkate.manuscriptModel.work_siel'))) as { blocks: unknown[] };
  // Block 0 is the heading and block 1 the sentence "Der Nebel kam.". The method with returns a
  // changed copy, and the sheet is expected to lack just this sentence.
  await damage({ blocks: blocks.with(1, null) });
  await studio.reload();
  await expect(alarm(studio)).toContainText('In „Das lange Buch“ war ein Absatz im Speicher beschädigt.');
  await studio.locator('#uAlertOkBtn').click();
  await expect(sheet(studio)).toHaveText('SielNiemand sah ihn. Er blieb.');

  await typeAtEnd(studio, ' Bis zum Morgen.');
  await save(studio);
  // Now blocks is not even a list, so no paragraph can be rescued and a copy must serve. The
  // sentence typed after the first repair shows that the copy is a recent one.
  await damage({ blocks: 'kaputt' });
  await studio.reload();
  await expect(alarm(studio)).toContainText('fehlt im Speicher. Geöffnet ist');
  await expect(sheet(studio)).toContainText('Bis zum Morgen.');
});

test('a novel of which nothing is left is never opened as a new book, and its entry keeps its words', async ({ studio }) => {
  await openWork(studio, 'work_roman', inventBook(250_000));
  await save(studio);
  const words = () => studio.evaluate(() => window.loadAllWorks!().find(work => work.id === 'work_roman')!.wordCount);
  const before = await words();
  expect(before).toBeGreaterThan(20_000);
  await dropDatabase(studio);
  // The second start matters as much as the first: had the first one stored an empty manuscript or
  // a word count of 0, the second would open the novel as a blank book.
  for (let start = 0; start < 2; start++) {
    await studio.reload();
    await expect(alarm(studio)).toContainText('deshalb wird das Werk nicht geöffnet');
    await studio.locator('#uAlertOkBtn').click();
    await expect(studio.locator('#pagesStack [contenteditable="true"]')).toHaveCount(0);
    expect([await words(), await studio.evaluate(() => window.dbGet!('tintenkate.manuscriptModel.work_roman'))]).toEqual([before, null]);
  }
  // Refusing the novel must not block the page; another work can still be opened.
  await openWork(studio, 'work_neu', '<p>Von vorn.</p>');
});

test('a manuscript that was set back to an earlier save gets the later text offered', async ({ studio }) => {
  await openWork(studio, 'work_siel', '<p>Der Nebel kam.</p>');
  // This model is fetched before the typing and put back after the database is dropped. The stored
  // manuscript is then older than the text that was saved last, and only a copy can know "Und
  // blieb.".
  const earlier = await studio.evaluate(() => window.dbGet!('tintenkate.manuscriptModel.work_siel'));
  await typeAtEnd(studio, ' Und blieb.');
  await save(studio);
  await dropDatabase(studio);
  await studio.evaluate(model => window.dbSet!('tintenkate.manuscriptModel.work_siel', model), earlier);
  await openStudio(studio);
  await studio.locator('#tintenkateRecoveryDecision .tk-primary').click();
  await expect(sheet(studio)).toContainText('Und blieb.');
});
