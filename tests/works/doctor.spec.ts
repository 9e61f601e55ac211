import { readFileSync } from 'node:fs';
import path from 'node:path';
import type { Page } from '@playwright/test';
import type { ManuscriptModel } from '../../core/model/published';
import { expectAccessible } from '../support/axe';
import { breakStore } from '../support/broken-store';
import { Desktop } from '../support/desktop';
import { openWork } from '../support/library';
import { expect, openStudio, test } from '../support/studio';

const chapter = Array.from({ length: 20 }, (_, index) => `<p>Absatz ${index} <em>erzählt</em> vom Siel.</p>`).join('');
const id = 'work_1';

/** A closed work whose chapter stands in it three times, with planning, a version and a cover. */
async function storeTripled(page: Page) {
  const first = await page.evaluate(() => window.getActiveWorkId!());
  await openWork(page, id, `${`<h2>Eins</h2>${chapter}`.repeat(3)}<p>Einmalig.</p>`);
  await page.evaluate(
    async ([id, first]) => {
      await window.openWorkById!(first!);
      window.saveAllWorks!(window.loadAllWorks!().map(work => (work.id === id ? { ...work, title: 'Buch: <i>2/3' } : work)));
      localStorage.setItem(`tintenkate.codex.${id}`, '{"chars":[{"id":"c","name":"Ilse"}]}');
      await window.dbSet!(`tintenkate.snapshots.${id}`, [{ id: 'v', textId: 't' }]);
      await window.dbSet!(`tintenkate.snapshots.${id}.t`, { fullText: 'Früher', pages: ['<p>Früher</p>'] });
      await window.dbSet!(`tintenkate.workCover.${id}.5`, 'data:image/png;base64,AAAA');
    },
    [id, first],
  );
}

const stored = (page: Page, key: string) => page.evaluate(key => window.dbGet!(key), key);
const blockCount = async (page: Page) =>
  ((await stored(page, `tintenkate.manuscriptModel.${id}`)) as ManuscriptModel | null)?.blocks.length;

async function openDoctor(page: Page) {
  await page.click('#fileMenuBtn');
  await page.click('#menuStorageDoctor');
}

/** Clicks an action in a browser without a file picker, answers its questions in turn, and gives the files that it offered. */
async function act(page: Page, action: string, answers: boolean[], lastLine: string) {
  await page.evaluate(() => Object.assign(window, { showSaveFilePicker: undefined }));
  const files: Promise<{ name: string; text: string }>[] = [];
  let offered = 0;
  page.on('download', file => files.push(file.path().then(at => ({ name: file.suggestedFilename(), text: readFileSync(at, 'utf8') }))));
  page.on('dialog', dialog => {
    if (dialog.message().includes('Download')) offered++;
    return answers.shift() ? dialog.accept() : dialog.dismiss();
  });
  await page.click(`[data-act=${action}]:is([data-id="${id}"], [data-id=""])`);
  await expect(page.locator('#ktdLog > :last-child')).toContainText(lastLine);
  await page.locator('#ktdBody .ktd-box').first().waitFor();
  await expect.poll(() => files.length).toBe(offered);
  page.removeAllListeners('download').removeAllListeners('dialog');
  return Promise.all(files);
}

test('repetitions go only after the unchanged work is in a file', async ({ studio }) => {
  await storeTripled(studio);
  await openDoctor(studio);
  await expect(studio.locator('#ktdBody .warn')).toContainText('Buch: <i>2/3Dubletten: 202 von 304 Wörtern (66 %) in 1 Abschnitt');
  await expect(studio.locator('.ktd-box:has-text("gerade geöffnet") button:enabled')).toHaveText(['💾 Sichern (Datei)']);

  await act(studio, 'clean', [true, false], '❌ Sicherung nicht bestätigt');
  await breakStore(studio, { writes: ['work_data_'] });
  await act(studio, 'clean', [true, true], '❌ Der Datenträger antwortet nicht.');
  await breakStore(studio, { reads: ['tintenkate.snapshots.'] });
  await act(studio, 'clean', [true], '❌ Der Datenträger antwortet nicht.');
  await expect(studio.locator('#ktdBody')).toContainText('Analyse nicht möglich');
  await breakStore(studio, {});
  expect(await blockCount(studio)).toBe(64);
  await expect(studio.locator('#ktdReload')).toBeHidden();

  await studio.keyboard.press('Escape');
  await openDoctor(studio);
  const [file] = await act(studio, 'clean', [true, true], '✓ Bereinigt: 42 Absätze / 202 Wörter entfernt.');
  expect(file!.name).toBe('Buch_ _i_2_3_ORIGINAL_vor_Bereinigung.tintenkate');
  expect(file!.text.match(/Absatz 7 <em>/g)).toHaveLength(3);
  await expect(studio.locator('#ktdReload')).toBeVisible();
  await studio.evaluate(id => window.openWorkById!(id), id);
  await expect(studio.locator('#pagesStack .page-editor > *')).toHaveCount(22);
  await expect(studio.locator('#pagesStack .page-editor')).toContainText('Einmalig.');
});

test('an archived work leaves the store, its rest follows on request, and its file brings it back', async ({ studio }) => {
  await storeTripled(studio);
  const staying = ['tintenkate.ignore.spelling.global.v1', 'tintenkate.cover.palettes.v1', 'fremd'];
  await studio.evaluate(keys => keys.map(key => localStorage.setItem(key, '[]')), staying);
  // No panel can read this, so it is in no project file.
  await studio.evaluate(id => localStorage.setItem(`tintenkate.comments.${id}`, '"Unlesbar, aber da"'), id);
  await openDoctor(studio);
  await act(studio, 'archive', [true, true, true, false], 'Nicht entfernt – Werk bleibt im Speicher.');
  expect(await blockCount(studio)).toBe(64);
  const files = await act(studio, 'archive', [true, true, true, true], 'aus dem Speicher entfernt.');
  expect(files.map(({ name }) => name.slice(12))).toEqual(['_ORIGINAL.tintenkate', '_bereinigt.tintenkate']);
  expect(await blockCount(studio)).toBeUndefined();
  expect(await stored(studio, `tintenkate.workCover.${id}.5`)).toContain('AAAA');

  const [rest] = await act(studio, 'leftovers', [true, true], '✓ Reste entfernt');
  expect(rest!.text).toContain('base64,AAAA');
  expect(rest!.text).toContain('Unlesbar, aber da');
  expect(await stored(studio, `tintenkate.workCover.${id}.5`)).toBeNull();
  const keys = await studio.evaluate(() => Object.keys(localStorage));
  expect(keys).toEqual(expect.arrayContaining(staying));
  expect(keys.filter(key => key.endsWith(id))).toEqual([]);

  studio.on('dialog', dialog => dialog.accept());
  const reloaded = studio.waitForEvent('load');
  await studio.evaluate(text => void window.applyRestoreDirect!(JSON.parse(text), true), files[1]!.text);
  await reloaded;
  await expect(studio.locator('#pagesStack .page-editor em')).toHaveCount(20);
  const { data } = await studio.evaluate(() => window.buildFullBackupBundle!());
  expect(data).toMatchObject({ codex: { chars: [{ name: 'Ilse' }] }, snapshots: [{ fullText: 'Früher' }] });
});

test('a newer emergency copy stops what would take its place, and a damaged book hides no other', async ({ studio }) => {
  await storeTripled(studio);
  await studio.evaluate(async id => {
    const copy = { version: 2, workId: id, capturedAt: Date.now() + 1000, pages: ['<p>Noch neuer.</p>'] };
    await window.dbSet!(`tintenkate.recovery.v2.${id}`, copy);
    await window.dbSet!('tintenkate.manuscriptModel.work_2', { version: 1, workId: 'work_2', revision: 1, blocks: [null] });
  }, id);
  await openDoctor(studio);
  await expect(studio.locator('.ktd-box', { hasText: 'work_2' })).toContainText('„Werk ohne Titel“Kein Manuskript lesbar.');
  for (const action of ['clean', 'archive']) await act(studio, action, [], '❌ Von diesem Werk gibt es einen neueren Notfallstand.');
  await act(studio, 'backup', [true], '⚠️ Es gibt einen neueren Notfallstand');
  expect(await blockCount(studio)).toBe(64);
});

test('a work that an unreadable library has lost comes back under its title', async ({ studio }) => {
  await storeTripled(studio);
  await studio.evaluate(() => {
    localStorage.setItem('tintenkate.works.unlesbar.5', localStorage.getItem('tintenkate.works')!.slice(0, -9));
    window.saveAllWorks!(window.loadAllWorks!().filter(work => work.id === window.getActiveWorkId!()));
  });
  await openDoctor(studio);
  await expect(studio.locator('#ktdBody .warn h3')).toHaveText(`Nicht in der Bibliothek (${id}) · verwaist`);
  await expect(studio.locator('[data-act=leftovers]')).toHaveCount(0);
  await act(studio, 'return', [], '✓ „Buch: <i>2/3“ steht wieder in deiner Bibliothek.');
  await openStudio(studio);
  expect(await studio.evaluate(id => window.openWorkById!(id), id)).toBe(true);
  await expect(studio.locator('#pagesStack .page-editor')).toContainText('Einmalig.');
  expect(await studio.evaluate(() => window.loadAllWorks!().map(work => work.coverImage))).toContain(`tintenkate.workCover.${id}.5`);
});

test('it shows the room that files take, and leaves alone a work of which only copies know the latest text', async ({ studio }) => {
  await storeTripled(studio);
  await studio.evaluate(async id => {
    const file = (megabytes: number) => new Blob([new Uint8Array(megabytes * 2 ** 20)]);
    await window.dbSet!(`tintenkate.snapshots.${id}.t`, { fullText: file(1), pages: [file(1)] });
    await window.dbSet!(`tintenkate.research.${id}`, [{ id: 'r', type: 'file', blob: file(3) }]);
    await window.dbDelete!(`tintenkate.manuscriptModel.${id}`);
  }, id);
  await openDoctor(studio);
  const work = studio.locator('.ktd-box', { has: studio.locator('h3', { hasText: 'Buch: <i>2/3' }) });
  await expect(work).toContainText(/Kein Manuskript lesbar\..*Fassungen: 1 \(ca\. 2,0 MB\).*Außerdem: Recherche ca\. 3,0 MB/);
  await expect(work.locator('button:enabled')).toHaveText(['💾 Sichern (Datei)', '🕓 Fassungen entfernen']);
  await expectAccessible(studio, '.ktd-overlay');
});

test('in the desktop window a cancelled file changes nothing, and what is removed does not come back from the disk', async () => {
  const desktop = await Desktop.open();
  try {
    desktop.startProgram();
    const page = await desktop.page();
    await page.waitForFunction(() => window.TintenkateSession?.phase === 'live' && !window.TintenkateSession.lockedBy);
    await storeTripled(page);
    await openDoctor(page);
    const removeVersions = async () => {
      await page.click(`[data-act=snaps][data-id=${id}]`);
      await expect(page.locator('#ktdClose')).toBeDisabled();
      await page.locator('#nativeBox button').last().click();
    };
    desktop.willChoose(null);
    await removeVersions();
    await expect(page.locator('#ktdLog')).toContainText('❌ Speichern abgebrochen – es wurde nichts verändert.');
    expect(await stored(page, `tintenkate.snapshots.${id}`)).toHaveLength(1);

    const file = path.join(desktop.folder, 'heim/Fassungen.tintenkate');
    desktop.willChoose(file);
    await removeVersions();
    await expect(page.locator('#ktdLog')).toContainText('✓ Fassungen entfernt');
    expect(JSON.parse(readFileSync(file, 'utf8')).data.snapshots).toHaveLength(1);
    const reloaded = page.waitForEvent('load');
    await page.click('#ktdReloadBtn');
    await reloaded;
    await page.waitForFunction(() => window.TintenkateSession?.phase === 'live');
    for (const tail of ['', '.t']) expect(await stored(page, `tintenkate.snapshots.${id}${tail}`)).toBeNull();
  } finally {
    await desktop.close();
  }
});
