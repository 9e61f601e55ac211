import { readFile } from 'node:fs/promises';
import type { Page } from '@playwright/test';
import { workKeys } from '../../lib/store/stored-keys';
import { openWork } from '../support/library';
import { expect, openStudio, serveProgram, test } from '../support/studio';

type Carried = {
  [Name in keyof typeof workKeys]: (typeof workKeys)[Name] extends { project: string } ? Name : never;
}[keyof typeof workKeys];

interface Kind {
  /** What the store holds: text for `localStorage`, else a value. */
  used: unknown;
  odd: unknown;
  /** Answers what the author sees of it: a place in the window, after clicks that lead there, or what the room itself reads. */
  shown: [selector: string, ...clicks: string[]] | (() => unknown);
}

const picture = 'data:image/png;base64,iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mNk+M9QDwADhgGAWjR9awAAAABJRU5ErkJggg==';
const id = 'work_a';
const trap = { toString: 1 };
const drama = '#dramaNavBtn';

const kinds: Record<Carried, Kind> = {
  subplots: {
    used: [{ id: 's', title: 'Die Flut', color: '#112233', phase: 'climax' }],
    odd: [null, { id: 's', title: 'Die Flut', color: trap }],
    shown: ['#subplotsListContainer', drama],
  },
  storycards: { used: [{ id: 'k', title: 'Am Siel', subplotId: 'sp_b' }], odd: 'x', shown: ['#storycardsList', drama] },
  timeline: {
    used: [{ id: 't', title: 'Sturmflut', year: 1962 }],
    odd: [null, { id: 't', title: 'Sturmflut', year: trap }],
    shown: ['#timelineEventsContainer', drama],
  },
  chapterSubplots: {
    used: { 0: ['sp_b'], 1: ['sp_c'] },
    odd: { 0: 'sp_b' },
    shown: ['#subplotMatrixTableWrap', drama, '#openSubplotMatrixBtn'],
  },
  // It only says to which chapters the marks in the matrix belong.
  strandChapters: { used: null, odd: 'x', shown: () => null },
  codex: {
    used: { chars: [{ id: 'f', name: 'Ilse' }], worldEntities: [], relations: [] },
    odd: { chars: [null, { id: 'f', name: 'Ilse', age: trap }] },
    shown: () => window.getCodex!(),
  },
  research: {
    used: [{ id: 'r', type: 'file', title: 'Karte', name: 'karte.txt', mime: 'text/plain', size: 3, addedAt: 1, blob: 'Bild' }],
    odd: [
      { id: 'r', type: 'note', title: 'Notiz', text: 'Watt', addedAt: 1 },
      null,
      { id: 'x', type: 'file', name: null, title: 'Ohne Namen' },
    ],
    shown: ['#rechercheItemsList', '#rechercheToggleBtn'],
  },
  comments: {
    used: [{ id: 'c', text: 'Wirklich?', snippet: '', page: 2, resolved: true, createdAt: 1 }],
    odd: [null, { id: 'c', text: 'Wirklich?', page: trap }],
    shown: ['#commentsListContainer', '#commentsToggleBtn'],
  },
  testReaders: { used: [{ id: 'l', name: 'Jonte', text: 'Gut.' }], odd: {}, shown: ['#testleserDrawer', '#testleserToggleBtn'] },
  parkedText: { used: [{ id: 'p', text: 'Ein Satz zu viel.' }], odd: 'x', shown: ['#kofferraumListContainer', '#kofferraumToggleBtn'] },
  versions: {
    used: [{ id: 'v', title: 'Erste Fassung', pages: ['<p>Früher</p>'], fullText: 'Früher', wordCount: 1, dateStr: '1.2.2026' }],
    odd: {},
    shown: ['#snapshotsListContainer', '#fileMenuBtn', '#menuOpenVersions'],
  },
  chapterMarks: {
    used: { state: { 0: 'done' }, pov: { 1: 'Ilse' } },
    odd: { state: trap },
    shown: ['#chapterListContainer', '#novelNavBtn', '#novelTabBtnStatus'],
  },
  // It follows the caret from the first click on.
  lastPosition: { used: { pageIndex: 0, characterOffset: 3 }, odd: { characterOffset: trap, sectionKey: trap }, shown: () => null },
  initials: { used: 'off', odd: '[1]', shown: () => window.TintenkateKapitelinitialen!.automaticEnabled() },
  epubId: { used: '0b1c', odd: '', shown: () => localStorage.getItem(`tintenkate.epub.uuid.${window.getActiveWorkId!()}`) },
  runningHeads: {
    used: { headerEnabled: true, headerText: 'Am Siel' },
    odd: { headerText: trap, pageNumEnabled: trap },
    shown: () => window.loadHeaderFooterSettings!(),
  },
  bookLayout: { used: { insideMm: 33 }, odd: { insideMm: trap, numberStart: trap }, shown: () => window.TintenkateBookLayout!.load() },
  bookType: {
    used: { fontFamily: 'Georgia', fontSize: 14 },
    odd: { fontFamily: trap, fontSize: trap },
    shown: () => getComputedStyle(window.EditorBridge!.getElement()!).font,
  },
  bookMatter: {
    used: { dedicationEnabled: true, dedicationText: 'Für Ilse' },
    odd: { author: trap },
    shown: () => window.TintenkateBookMatter!.load(),
  },
  ignoredRepetitions: { used: ['boot'], odd: [trap, 'boot'], shown: () => window.TintenkateIgnoredWords!.list('repetition', 'work') },
  ignoredSpellings: { used: ['siel'], odd: {}, shown: () => window.TintenkateIgnoredWords!.list('spelling', 'work') },
  cover: {
    used: { title: 'Siel', author: 'Hanne', defaultCoverDismissed: true },
    odd: { title: 'Siel', author: trap, defaultCoverDismissed: true },
    shown: async () => ({ ...(await window.TintenkateCoverStudio!.getStateSnapshot()), image: null }),
  },
  coverPicture: {
    used: picture,
    odd: {},
    shown: async () => (await window.TintenkateCoverStudio!.getStateSnapshot())?.image,
  },
  coverVariants: {
    used: [{ id: 'a', name: 'Blau', created: 1, state: { title: 'Siel' }, preview: '' }],
    odd: {},
    shown: ['#cpVariantGrid', '#coverNavBtn', '[data-cover-tab=pro]'],
  },
};

/** Puts these records into the stores of the open work, which has to be loaded anew then; null removes them. */
async function fill(page: Page, recordOf: (kind: Kind) => unknown) {
  const entries = Object.entries(kinds).map(([name, kind]) => {
    const { key, store } = workKeys[name as Carried];
    return { key: key(id), isSmall: store === 'key-value', value: recordOf(kind) };
  });
  await page.evaluate(async entries => {
    const withFile = (item: { blob?: string } | null) =>
      item?.blob ? { ...item, blob: new Blob([item.blob], { type: 'text/plain' }) } : item;
    for (const { key, isSmall, value } of entries) {
      if (!isSmall) await window.dbSet!(key, Array.isArray(value) ? value.map(withFile) : value);
      else if (value === null) localStorage.removeItem(key);
      else localStorage.setItem(key, typeof value === 'string' ? value : JSON.stringify(value));
    }
  }, entries);
}

/** What stands in a place of the window, with everything that is chosen or pressed there. */
const readPlace = (place: Element) => [
  // biome-ignore lint/performance/useDomNodeTextContent: the author does not see what is hidden
  (place as HTMLElement).innerText,
  ...[...place.querySelectorAll('select')].map(({ value }) => value),
  ...[...place.querySelectorAll('[aria-pressed]')].map(({ ariaPressed }) => ariaPressed),
];

async function everythingSeen(page: Page) {
  const seen: Record<string, unknown> = {};
  for (const [name, { shown }] of Object.entries(kinds)) {
    if (typeof shown === 'function') seen[name] = await page.evaluate(shown);
    else {
      const [selector, ...clicks] = shown;
      for (const click of clicks) await page.click(click);
      await expect(page.locator(selector)).toBeVisible();
      await expect(page.locator(selector)).not.toBeEmpty();
      seen[name] = await page.locator(selector).evaluate(readPlace);
      await page.keyboard.press('Escape');
    }
  }
  await page.click('#coverBackBtn');
  return seen;
}

async function restoreBy(page: Page, act: () => Promise<unknown>) {
  await Promise.all([page.waitForEvent('load'), act()]);
  await openStudio(page);
  await page.evaluate(title => {
    window.saveAllWorks!(window.loadAllWorks!().map(work => (work.id === window.getActiveWorkId!() ? { ...work, title } : work)));
  }, 'Das lange Buch');
}

async function projectFile(page: Page) {
  await page.evaluate(() => window.openBackupSyncDirect!());
  const [download] = await Promise.all([page.waitForEvent('download'), page.click('#btnDownloadFullBackup')]);
  return JSON.parse(await readFile(await download.path(), 'utf8'));
}

/** What the storage doctor writes of the work while that is closed. */
const doctorsFile = (page: Page, first: string) =>
  page.evaluate(
    async ([id, first]) => {
      await window.openWorkById!(first!);
      const doctor = window.SpeicherDoktor!;
      const parts = await doctor.withDb(async db => {
        const entry = { id: id!, title: id!, meta: null };
        return doctor.bundleParts(await doctor.buildBundle(db, id!, entry, await doctor.loadBlocks(db, id!)));
      });
      await window.openWorkById!(id!);
      return JSON.parse(parts.join(''));
    },
    [id, first],
  );

for (const state of ['untouched', 'used', 'odd'] as const)
  test(`${state} records of every kind look the same after a restore from a file, the vault and the doctor`, async ({
    studio,
    context,
  }) => {
    expect(Object.keys(kinds).sort()).toEqual(
      Object.keys(workKeys)
        .filter(name => 'project' in workKeys[name as Carried])
        .sort(),
    );
    const said: string[] = [];
    const listen = (page: Page) =>
      page.on('dialog', dialog => {
        said.push(dialog.message());
        return dialog.accept();
      });
    listen(studio);
    const first = await studio.evaluate(() => window.getActiveWorkId!());
    await openWork(studio, id, '<h2>Eins</h2><p>Der Nebel kam.</p><h2>Zwei</h2><p>Das Boot lag still.</p>');
    if (state !== 'untouched') {
      await fill(studio, kind => kind[state]);
      await openStudio(studio);
    }
    const before = await everythingSeen(studio);

    const project = await projectFile(studio);
    await studio.click('#closeBackupModalBtn');
    // Each restore puts the caret into the sheet again.
    const expected = { ...project.data, lastPosition: expect.anything() };
    expect((await doctorsFile(studio, first)).data).toEqual(expected);
    const fresh = await context.browser()!.newContext();
    await serveProgram(fresh);
    const other = await fresh.newPage();
    listen(other);
    await openStudio(other);
    const restore = () => other.evaluate(project => void window.applyRestoreDirect!(project, true), project);
    await restoreBy(other, restore);
    expect(await everythingSeen(other)).toEqual(before);
    await fresh.close();

    await studio.evaluate(() => window.openBackupSyncDirect!('vault'));
    await studio.click('#btnCreateAutoBackupNow');
    await expect(studio.locator('#autoBackupVaultList .tk-row')).toHaveCount(1);
    await fill(studio, () => null);
    await restoreBy(studio, () => studio.click('#autoBackupVaultList button'));
    expect((await projectFile(studio)).data).toEqual(expected);
    expect(
      said.filter(
        message => !/^✓ (Vollständiges Backup|Notfall|Sicherung im Tresor)|^Möchtest du|vollständig wiederhergestellt!$/.test(message),
      ),
    ).toEqual([]);
  });
