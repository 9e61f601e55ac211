import { readFile } from 'node:fs/promises';
import type { BrowserContext, Page } from '@playwright/test';
import type { ProjectBundle } from '../../works/published';
import { Desk } from '../support/crash';
import { addWork, openWork, typeAtEnd } from '../support/library';
import { longBook } from '../support/long-book';
import { expect, openStudio, serveProgram, test } from '../support/studio';

const sheet = (page: Page) => page.locator('#pagesStack .page-editor');

/** Answers every message box, and collects what they said. */
function messages(page: Page): string[] {
  const said: string[] = [];
  page.on('dialog', dialog => {
    said.push(dialog.message());
    void dialog.accept();
  });
  return said;
}

/** Fills every area that belongs to a work, files and a large picture included. */
async function fillWork(page: Page) {
  await page.evaluate(async () => {
    const noise = crypto.getRandomValues(new Uint8Array(60_000));
    const picture = `data:image/png;base64,${btoa(Array.from({ length: 4 }, () => String.fromCharCode(...noise)).join(''))}`;
    const text =
      '<h1>Siel</h1><p>Der <b>Nebel</b> <span data-comment-id="c1">kam</span>.</p>' +
      `<p><img src="${picture}" alt="Karte" data-image-layout="left" style="width:40%"></p><ul><li>eins<ul><li>zwei</li></ul></li></ul>`;
    window.ManuscriptCore!.updateFromPages([text], 'import');
    await window.ManuscriptCore!.persistNow();
    await window.loadLocal!();
    const id = window.getActiveWorkId!();
    const records: Record<string, unknown> = {
      codex: {
        chars: [{ id: 'f', name: 'Ilse <Harmsen>' }],
        worldEntities: [{ id: 'o' }],
        relations: [{ from: 'f', to: 'o', label: '"' }],
      },
      subplots: [{ id: 's', title: 'Strang' }],
      chap_subplots: { 0: ['s'] },
      storycards: [{ id: 'k', title: 'Karte' }],
      timeline: [{ id: 't', year: null }],
      testleser: [{ id: 'l', text: 'Gut.' }],
      comments: [{ id: 'c1', text: 'Wirklich?' }],
    };
    for (const [name, value] of Object.entries(records)) localStorage.setItem(`tintenkate.${name}.${id}`, JSON.stringify(value));
    window.TintenkateBookMatter!.save({ dedicationEnabled: true, dedicationText: 'Für Ilse', author: 'Hanne Siel' });
    localStorage.setItem(`tintenkate.autoChapterInitials.${id}`, 'off');
    localStorage.setItem(`tintenkate.headerFooter.${id}`, '{"headerEnabled":true,"headerText":"Am Siel"}');
    await window.dbSet!(`tintenkate.cover.image.${id}`, picture);
    await window.dbSet!(`tintenkate.workCover.${id}.1`, picture);
    window.saveAllWorks!(
      window.loadAllWorks!().map(work => (work.id === id ? { ...work, coverImage: `tintenkate.workCover.${id}.1` } : work)),
    );
    await window.dbSet!(`tintenkate.snapshots.${id}`, [{ id: 'v', title: 'Fassung 1', pages: [text], fullText: 'Der Nebel kam.' }]);
    const file = new Blob([noise], { type: 'application/pdf' });
    await window.dbSet!(`tintenkate.research.${id}`, [
      { id: 'r1', type: 'file', title: 'Akte', name: 'akte.pdf', mime: 'application/pdf', size: file.size, addedAt: 1, blob: file },
      { id: 'r2', type: 'note', title: 'Notiz', text: 'Watt', addedAt: 2 },
    ]);
  });
}

/** Everything that the stores hold of the open work, files as a sum of their bytes. */
const storedRecords = (page: Page) =>
  page.evaluate(async () => {
    const id = window.getActiveWorkId!();
    const names = ['codex', 'subplots', 'chap_subplots', 'storycards', 'timeline', 'testleser', 'comments'];
    const research = (await window.dbGet!(`tintenkate.research.${id}`)) as { blob?: Blob }[];
    const model = (await window.dbGet!(`tintenkate.manuscriptModel.${id}`)) as { blocks: object[] };
    const digest = async (blob: Blob) => [...new Uint8Array(await crypto.subtle.digest('SHA-1', await blob.arrayBuffer()))].join();
    const { title, genre, goal, pageSize, orientation, coverImage } = window.loadAllWorks!().find(work => work.id === id)!;
    return {
      work: { title: title.replace(' (Wiederhergestellt)', ''), genre, goal, pageSize, orientation },
      planning: names.map(name => JSON.parse(localStorage.getItem(`tintenkate.${name}.${id}`)!)),
      research: await Promise.all(research.map(async item => ({ ...item, blob: item.blob && [item.blob.type, await digest(item.blob)] }))),
      settings: [`bookmatter.${id}.v1`, `autoChapterInitials.${id}`, `headerFooter.${id}`].map(key =>
        localStorage.getItem(`tintenkate.${key}`),
      ),
      covers: [await window.dbGet!(`tintenkate.cover.image.${id}`), await window.dbGet!(coverImage!)],
      versions: (await window.buildFullBackupBundle!()).data.snapshots,
      blocks: model.blocks,
    };
  });

async function downloadProject(page: Page) {
  await page.evaluate(() => window.openBackupSyncDirect!());
  const [download] = await Promise.all([page.waitForEvent('download'), page.locator('#btnDownloadFullBackup').click()]);
  await page.locator('#closeBackupModalBtn').click();
  return { name: download.suggestedFilename(), content: await readFile(await download.path()) };
}

async function chooseProject(page: Page, content: Buffer | string) {
  await page.evaluate(() => window.openBackupSyncDirect!('restore'));
  const [chooser] = await Promise.all([page.waitForEvent('filechooser'), page.locator('#backupRestoreDropzone').click()]);
  await chooser.setFiles({ name: 'x.tintenkate', mimeType: 'application/json', buffer: Buffer.from(content) });
}

async function restartAfter(page: Page, button: string) {
  await Promise.all([page.waitForEvent('load'), page.locator(button).click()]);
  await openStudio(page);
}

/** Imports a universe of one series with these places in it. */
async function takeUniverse(page: Page, assignments: object) {
  const universes = [{ id: 'u', name: 'Die Marsch', series: [{ id: 'r', name: 'Deichbücher' }] }];
  const buffer = Buffer.from(JSON.stringify({ version: 1, universes, assignments }));
  await page.evaluate(() => document.getElementById('openUniverseBtn')!.click());
  await page.setInputFiles('#uv-import', { name: 'u.json', mimeType: 'application/json', buffer });
  await expect(page.locator('#uv-status')).toContainText('importiert');
  await page.keyboard.press('Escape');
}

async function volumeOf(page: Page, workId: string) {
  await page.evaluate(() => document.getElementById('openUniverseBtn')!.click());
  const volume = await page.locator(`[data-uv-work="${workId}"] [data-field="position"]`).inputValue();
  await page.keyboard.press('Escape');
  return volume;
}

async function renameOpenWork(page: Page, title: string) {
  await page.locator('#worksNavBtn').click();
  await page.locator('.work-library-hero summary').click();
  await page.locator('[data-action=rename]:visible').click();
  await page.locator('#renameWorkTitleInput').fill(title);
  await page.locator('#renameWorkConfirmBtn').click();
}

async function emptyStudio(context: BrowserContext) {
  const fresh = await context.browser()!.newContext();
  await serveProgram(fresh);
  const page = await fresh.newPage();
  await openStudio(page);
  return page;
}

test('a whole work goes out as a file and comes back on an empty machine, equal in every record', async ({ studio, context }) => {
  messages(studio);
  await addWork(studio, { id: 'work_siel', title: 'Licht / Siel', goal: 70000, pageSize: '6x9' });
  await studio.evaluate(() => window.openWorkById!('work_siel'));
  await fillWork(studio);
  const file = await downloadProject(studio);
  expect(file.name).toBe('Licht _ Siel_Backup.tintenkate');

  const other = await emptyStudio(context);
  const said = messages(other);
  await takeUniverse(other, { work_siel: { universeId: 'u', seriesId: 'r', position: 2 } });
  await chooseProject(other, file.content);
  await expect(other.locator('#backupPreviewBox')).toContainText('6 Wörter · 1 Figur · 1 Schauplatz · 1 Timeline-Event · 2 Notizen');
  await restartAfter(other, '#btnConfirmRestoreNew');
  expect(said).toEqual(['✓ Projekt „Licht / Siel (Wiederhergestellt)“ wurde vollständig wiederhergestellt!']);
  await expect(sheet(other)).toContainText('Der Nebel kam.');
  expect(await storedRecords(other)).toEqual(await storedRecords(studio));
  await expect(other.locator('#tkAutoChapterInitialsSwitch')).toContainText('Aus');
  expect(await other.evaluate(() => window.TintenkateBookMatter!.load().dedicationText)).toBe('Für Ilse');
  expect(await other.evaluate(() => window.loadAllWorks!().length)).toBe(2);
  expect(await volumeOf(other, 'work_siel')).toBe('2');
  await takeUniverse(other, { work_siel: { universeId: 'u', seriesId: 'r', position: 3 } });
  expect(await volumeOf(other, 'work_siel')).toBe('3');

  // The copy's name is one for the library: the book bears its own, also after the next restore, until the author gives it another.
  const printed = () =>
    other.evaluate(async () => [(await window.TintenkateCoverStudio!.getMetadata()).title, window.getWorkTitleAndAuthor!().title]);
  expect(await printed()).toEqual(['Licht / Siel', 'Licht / Siel']);
  for (const [name, title] of [
    ['Ebbe', 'Ebbe'],
    ['Licht / Siel (Wiederhergestellt)', 'Licht / Siel'],
  ] as const) {
    await renameOpenWork(other, name);
    expect(await printed()).toEqual([title, title]);
  }
  const again = await downloadProject(other);
  expect(again.name).toBe('Licht _ Siel _Wiederhergestellt__Backup.tintenkate');
  for (const button of ['#btnConfirmRestoreNew', '#btnConfirmRestoreOverwrite']) {
    await chooseProject(other, again.content);
    await restartAfter(other, button);
    expect(await printed()).toEqual(['Licht / Siel', 'Licht / Siel']);
  }
  const works = await other.evaluate(() => window.loadAllWorks!().map(({ id, title }) => [id, title]));
  expect(works.map(([, title]) => title).sort()).toEqual([
    'Licht / Siel (Wiederhergestellt)',
    'Licht / Siel (Wiederhergestellt)',
    'Willkommen',
  ]);
  expect(new Set(works.map(([id]) => id)).size).toBe(3);
  await other.context().close();
});

test('restoring over the open work keeps what was there in the vault, and its old text does not come back', async ({ studio }) => {
  const said = messages(studio);
  await fillWork(studio);
  await typeAtEnd(studio, ' Alter Stand.');
  const project = JSON.parse((await downloadProject(studio)).content.toString());
  const { research } = await storedRecords(studio);
  await typeAtEnd(studio, ' Neuer Stand.');
  // As earlier versions wrote it: JSON made nothing of the files.
  for (const item of project.data.research) if (item.content) Object.assign(item, { content: undefined, blob: {} });
  await chooseProject(studio, JSON.stringify(project));
  await restartAfter(studio, '#btnConfirmRestoreOverwrite');
  expect(said.find(question => question.startsWith('Möchtest du „Willkommen“ wirklich mit dem Backup von „Willkommen“'))).toMatch(
    /Jetzt: 10 Wörter\nIm Backup vom \d+\.\d+\.\d{4}, [\d:]+: 8 Wörter/,
  );
  await expect(sheet(studio)).toContainText('Alter Stand.');
  await expect(sheet(studio)).not.toContainText('Neuer Stand.');
  expect((await storedRecords(studio)).research).toEqual(research);
  // The welcome work is the author's own now: the next start leaves it alone.
  await openStudio(studio);
  await expect(sheet(studio)).toContainText('Alter Stand.');

  await studio.evaluate(() => window.openBackupSyncDirect!('vault'));
  await restartAfter(studio, '#autoBackupVaultList button');
  await expect(sheet(studio)).toContainText('Alter Stand. Neuer Stand.');
  expect(said.filter(message => message.startsWith('✓ Projekt'))).toHaveLength(2);
});

/** Restores a project over the open work, as the author's click does, and waits for the new window. */
async function restoreOver(page: Page, project: ProjectBundle) {
  await Promise.all([page.waitForEvent('load'), page.evaluate(project => void window.applyRestoreDirect!(project), project)]);
  await openStudio(page);
}

const coverOf = (page: Page) =>
  page.evaluate(async () => {
    const { coverImage } = window.loadAllWorks!().find(({ id }) => id === window.getActiveWorkId!())!;
    return coverImage ? window.dbGet!(coverImage) : null;
  });

test('a project put over a book has its own cover, and costs neither versions nor the text that it replaced', async ({ studio }) => {
  const said = messages(studio);
  const [red, blue] = ['red', 'blue'].map(name => `data:image/png;base64,${btoa(name)}`);
  const chooseCover = (picture: string) =>
    studio.evaluate(async picture => {
      const [id, now] = [window.getActiveWorkId!(), Date.now()];
      await window.dbSet!(`tintenkate.workCover.${id}.${now}`, picture);
      const cover = { coverImage: `tintenkate.workCover.${id}.${now}` };
      window.saveAllWorks!(window.loadAllWorks!().map(work => (work.id === id ? { ...work, ...cover } : work)));
    }, picture);
  await openWork(studio, 'work_siel', '<p>Der Nebel kam.</p>');
  const early = await studio.evaluate(() => window.buildFullBackupBundle!());
  await typeAtEnd(studio, ' Und blieb.');
  await chooseCover(red!);
  await studio.evaluate(async () => {
    const version = { id: 'v', title: 'Fassung 1', pages: ['<p>Nebel</p>'], fullText: 'Nebel', timestamp: 1, dateStr: '1.1.2026' };
    await window.dbSet!('tintenkate.snapshots.work_siel', [version]);
  });

  await restoreOver(studio, early);
  await expect(sheet(studio)).toHaveText('Der Nebel kam.');
  expect(await coverOf(studio)).toBe(red);
  const versions = () => studio.evaluate(async () => (await window.buildFullBackupBundle!()).data.snapshots.map(({ title }) => title));
  expect(await versions()).toEqual(['Fassung 1']);

  // Who looks for the right text in the vault must not lose the latest one over it, nor over the copies of the next days.
  await studio.evaluate(() => window.saveAllWorks!(window.loadAllWorks!().map(work => ({ ...work, title: 'Mondblut' }))));
  for (let time = 0; time < 5; time++) await restoreOver(studio, early);
  expect(await coverOf(studio)).toBe(red);
  await studio.evaluate(() => window.openBackupSyncDirect!('vault'));
  for (let copy = 1; copy <= 9; copy++) {
    const before = said.length;
    await studio.locator('#btnCreateAutoBackupNow').click();
    await expect.poll(() => said.length).toBeGreaterThan(before);
  }
  await expect(studio.locator('#autoBackupVaultList')).toContainText('5 Wörter gesichert vor dem Wiederherstellen');
  await expect(studio.locator('#autoBackupVaultList .tk-row')).toHaveCount(12);

  const other = { ...early, work: { ...early.work, id: 'work_x', title: 'Ebbe' } };
  await restoreOver(studio, { ...other, work: { ...other.work, coverImage: blue } });
  expect(await coverOf(studio)).toBe(blue);
  await studio.evaluate(() => window.openBackupSyncDirect!('vault'));
  await restartAfter(studio, '#autoBackupVaultList .tk-row:first-child button');
  expect(await coverOf(studio)).toBe(red);
  await restoreOver(studio, { ...other, work: { ...other.work, coverImage: undefined } });
  expect(await coverOf(studio)).toBe(null);
});

test('half-written words are named before a restore or an opened project ends them', async ({ studio }) => {
  const said: string[] = [];
  studio.on('dialog', dialog => {
    said.push(dialog.message());
    void dialog.dismiss();
  });
  const project = await studio.evaluate(() => window.buildFullBackupBundle!());
  await studio.locator('#kofferraumToggleBtn').click();
  const field = studio.locator('#kofferraumManualInput');
  await field.fill('Ein halber Satz');
  for (const asNewWork of [false, true]) {
    const restored = await studio.evaluate(([project, asNewWork]) => window.applyRestoreDirect!(project, asNewWork), [
      project,
      asNewWork,
    ] as const);
    expect([restored, said.at(-1)]).toEqual([false, expect.stringContaining('• Angefangener Text im Kofferraum')]);
  }
  await expect(field).toHaveValue('Ein halber Satz');
  expect(await studio.evaluate(() => window.saveLocal!())).toBe(true);
});

test('a novel that is put over a later text opens where the author stopped in it, an older file at its start', async ({ studio }) => {
  messages(studio);
  await openWork(studio, 'lang', longBook());
  await studio.evaluate(() => window.TintenkateChapterMode!.enter(2));
  await typeAtEnd(studio, ' Bis hier.');
  const { content } = await downloadProject(studio);
  await studio.evaluate(() => window.TintenkateChapterMode!.enter(1));
  await typeAtEnd(studio, ' Neuer Stand.');
  await chooseProject(studio, content);
  await restartAfter(studio, '#btnConfirmRestoreOverwrite');
  await expect(sheet(studio)).toContainText('Bis hier.');
  await expect(studio.locator('#lastWritingPositionMarker')).toBeVisible();
  expect(await studio.evaluate(() => window.ManuscriptCore!.getPlainText().includes('Neuer Stand.'))).toBe(false);
  await studio.keyboard.type(' Weiter.');
  await expect(sheet(studio)).toContainText('Bis hier. Weiter.');

  const project = JSON.parse(content.toString());
  delete project.data.lastPosition;
  await chooseProject(studio, JSON.stringify(project));
  await restartAfter(studio, '#btnConfirmRestoreOverwrite');
  await expect(sheet(studio)).toContainText('Kapitel 1');
  await expect(studio.locator('#lastWritingPositionMarker')).toHaveCount(0);
});

test('a damaged file and a refused write each end in a sentence, and everything is as it was', async ({ studio }) => {
  const said = messages(studio);
  await fillWork(studio);
  await typeAtEnd(studio, ' Bleibt.');
  const { content } = await downloadProject(studio);
  await studio.evaluate(() => window.saveLocal!());
  const before = await storedRecords(studio);
  const stores = () =>
    studio.evaluate(() =>
      Object.entries(localStorage)
        .filter(([key]) => /\.(activeWorkId|goal|pages|codex|comments)/.test(key))
        .sort(),
    );
  const entries = await stores();

  await chooseProject(studio, content.subarray(0, 5000));
  await expect.poll(() => said.at(-1)).toMatch(/^Fehler beim Lesen der Datei: Die Datei ist unvollständig/);
  await chooseProject(studio, '{"work":1}');
  await expect.poll(() => said.at(-1)).toBe('Ungültiges Backup-Format. Bitte wähle eine echte .tintenkate-Datei.');

  const project = JSON.parse(content.toString());
  const damaged = { ...project, data: { ...project.data, pages: [1] } };
  const declined = await studio.evaluate(async project => {
    const asked: string[] = [];
    const { confirm } = window;
    window.confirm = question => !asked.push(question!);
    const restored = await window.applyRestoreDirect!({ ...project, data: { ...project.data, timeline: 'kaputt' } });
    window.confirm = confirm;
    return [restored, ...asked];
  }, project);
  expect(declined).toEqual([false, expect.stringMatching(/^Nicht lesbar in dieser Projektdatei: Zeitleiste\./)]);
  const large = { ...project, data: { ...project.data, storycards: [{ id: 'x', text: 'x'.repeat(6_000_000) }] } };
  for (const [what, fault, sentence] of [
    [damaged, '', /beschädigt: Das Manuskript/],
    [large, '', /Der Speicher ist voll/],
    [project, 'tintenkate.manuscriptModel.', /Datenträger/],
    [project, 'tintenkate.vault.', /als neues Projekt/i],
  ] as const) {
    const restored = await studio.evaluate(
      async ([project, fault]) => {
        const { put } = IDBObjectStore.prototype;
        IDBObjectStore.prototype.put = function (value, key) {
          if (fault && String(key).startsWith(fault)) throw new DOMException('Der Datenträger antwortet nicht.', 'UnknownError');
          return put.call(this, value, key);
        };
        const restored = await window.applyRestoreDirect!(project, false);
        IDBObjectStore.prototype.put = put;
        return restored;
      },
      [what, fault] as const,
    );
    expect(restored).toBe(false);
    expect(said.at(-1)).toMatch(/^Das Projekt wurde nicht wiederhergestellt, und es wurde nichts verändert\./);
    expect(said.at(-1)).toMatch(sentence);
    expect(await storedRecords(studio)).toEqual(before);
    expect(await stores()).toEqual(entries);
  }
  await studio.locator('#closeBackupModalBtn').click();
  await typeAtEnd(studio, ' Und geht weiter.');
  expect(await studio.evaluate(() => window.saveLocal!())).toBe(true);
});

test('the vault keeps the eight latest copies, and says nothing is kept when the store refuses', async ({ studio }) => {
  const said = messages(studio);
  await studio.evaluate(() => window.openBackupSyncDirect!('vault'));
  const keep = studio.locator('#btnCreateAutoBackupNow');
  for (let copy = 1; copy <= 9; copy++) {
    await keep.click();
    await expect.poll(() => said.length).toBe(copy);
  }
  await expect(studio.locator('#autoBackupVaultList .tk-row')).toHaveCount(8);
  const files = () =>
    studio.evaluate(async () => {
      const request = indexedDB.open('TintenkateDB');
      await new Promise(resolve => request.addEventListener('success', resolve));
      const keys = request.result.transaction('manuscripts').objectStore('manuscripts').getAllKeys();
      await new Promise(resolve => keys.addEventListener('success', resolve));
      request.result.close();
      return keys.result.filter(key => /^tintenkate\.vault\..*\.vault_/.test(String(key))).length;
    });
  expect(await files()).toBe(8);
  await studio.evaluate(() => {
    IDBObjectStore.prototype.put = () => {
      throw new DOMException('Voll', 'QuotaExceededError');
    };
  });
  await keep.click();
  await expect.poll(() => said.at(-1)).toMatch(/^Die Sicherung wurde nicht abgelegt: /);
});

test('saving to a file serves the open work alone, and tries no second way behind a write that failed', async ({ studio }) => {
  await addWork(studio, { id: 'work_b', title: 'Nebel' });
  let downloads = 0;
  studio.on('download', () => downloads++);
  await studio.evaluate(() => {
    const asked: string[] = [];
    Object.assign(window, {
      asked,
      desktopAPI: {
        showSaveDialog: async ({ defaultPath }: { defaultPath: string }) => {
          if (asked.push(defaultPath) > 2) throw new Error('Hier gibt es keine Dateidialoge.');
          return asked.length === 1 ? null : '/x.tintenkate';
        },
        writeFile: async () => {
          throw new Error('Der Datenträger ist schreibgeschützt.');
        },
      },
      showSaveFilePicker: undefined,
    });
  });
  const asked = () => studio.evaluate(() => (window as unknown as { asked: string[] }).asked);
  await studio.evaluate(() => window.saveWorkAsFile!('work_b'));
  expect(await asked()).toEqual([]);
  await studio.evaluate(() => window.saveWorkAsFile!());
  expect([await asked(), downloads]).toEqual([['Willkommen.tintenkate'], 0]);
  await studio.evaluate(() => window.saveWorkAsFile!());
  await expect(studio.locator('#uAlertMessage')).toHaveText('Es wurde keine Datei geschrieben. Der Datenträger ist schreibgeschützt.');
  await studio.locator('#uAlertOkBtn').click();
  expect(downloads).toBe(0);
  const [download] = await Promise.all([studio.waitForEvent('download'), studio.evaluate(() => window.saveWorkAsFile!())]);
  expect(download.suggestedFilename()).toBe('Willkommen.tintenkate');
});

test('every quarter of an hour the vault takes a copy by itself, but only of something new', async ({ studio }) => {
  await studio.clock.install();
  await openStudio(studio);
  const copies = () =>
    studio.evaluate(async () => ((await window.dbGet!(`tintenkate.vault.${window.getActiveWorkId!()}`)) as [] | null)?.length ?? 0);
  const wait = async () => {
    await studio.clock.runFor('15:01');
    await studio.clock.runFor(2000);
  };
  await typeAtEnd(studio, ' Neu.');
  await wait();
  await expect.poll(copies).toBe(1);
  await wait();
  expect(await copies()).toBe(1);
  await typeAtEnd(studio, ' Noch neuer.');
  await wait();
  await expect.poll(copies).toBe(2);
});

for (const moment of ['while a project is being restored', 'right after the message'])
  test(`a power cut ${moment} never leaves half of it`, async () => {
    const desk = new Desk();
    try {
      let page = await desk.open();
      const project = await page.evaluate(() => window.buildFullBackupBundle!());
      project.data.pages = ['<h1>Siel</h1><p>Aus der Datei.</p>'];
      project.data.timeline = [{ id: 't', title: 'Flut' } as never];
      const crashed = new Promise<void>(resolve => {
        page.on('dialog', () => void desk.crash().then(resolve));
      });
      if (moment.startsWith('while')) {
        await page.evaluate(() => {
          // The text is stored, what goes with it not yet.
          const { setItem } = Storage.prototype;
          Storage.prototype.setItem = function (key, value) {
            if (window.isStored && key.startsWith('tintenkate.codex.')) alert('Jetzt fällt der Strom aus.');
            setItem.call(this, key, value);
          };
          const { put } = IDBObjectStore.prototype;
          IDBObjectStore.prototype.put = function (value, key) {
            if (String(key).startsWith('work_data_')) this.transaction.addEventListener('complete', () => (window.isStored = true));
            return put.call(this, value, key);
          };
        });
      }
      void page.evaluate(project => window.applyRestoreDirect!(project), project).catch(() => {});
      await crashed;
      page = await desk.open();
      await expect(sheet(page)).toHaveText('SielAus der Datei.');
      expect(await page.evaluate(() => localStorage.getItem(`tintenkate.timeline.${window.getActiveWorkId!()}`))).toContain('Flut');
    } finally {
      await desk.clear();
    }
  });

declare global {
  interface Window {
    isStored?: boolean;
  }
}
