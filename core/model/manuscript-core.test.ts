// @vitest-environment jsdom
import { IDBFactory, IDBObjectStore } from 'fake-indexeddb';
import { afterEach, beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import 'fake-indexeddb/auto';
import { dbSet, keysStrict, readStrict } from '../../lib/store/indexed-store';
import { createManuscriptCore } from './manuscript-core';
import type { ManuscriptModel } from './records';

/**
 * Reads past the core straight from the store, so a test sees what was really written and not just
 * what is in memory.
 */
const stored = async (workId: string) => (await readStrict(`tintenkate.manuscriptModel.${workId}`)) as ManuscriptModel;
const texts = (model: ManuscriptModel | null) => model?.blocks.map(block => block.runs?.map(run => run.text).join(''));

beforeEach(() => {
  // A new factory for each test keeps records of one test out of the next, as many of them use the
  // same work id 'a'.
  vi.stubGlobal('indexedDB', new IDBFactory());
  localStorage.clear();
  vi.spyOn(console, 'error').mockImplementation(() => {});
  vi.spyOn(console, 'warn').mockImplementation(() => {});
  vi.spyOn(console, 'info').mockImplementation(() => {});
});
afterEach(() => {
  vi.restoreAllMocks();
  vi.unstubAllGlobals();
  vi.useRealTimers();
  // This is assigned directly and not stubbed, so `unstubAllGlobals` would leave it set and later
  // tests would run in chapter mode.
  window.TintenkateChapterMode = undefined;
});

/** A write that still waits when its test ends would land in the store of a later one. */
function newCore() {
  const core = createManuscriptCore();
  onTestFinished(async () => void (await core.persistNow()));
  return core;
}

/**
 * Makes every put throw until the returned spy is restored. Tests restore it midway to show the
 * recovery; otherwise `afterEach` does so.
 */
function failingPuts() {
  return vi.spyOn(IDBObjectStore.prototype, 'put').mockImplementation(() => {
    throw new DOMException('voll', 'QuotaExceededError');
  });
}

test('a written book is read back as it was, and a failed write is made up for by the next one', async () => {
  const core = newCore();
  // With no work loaded there is nothing to write, which is answered with false and not with an
  // error.
  expect(await core.persistNow()).toBe(false);
  await core.loadForWork('a', ['<h2>Eins</h2><p>Der Anfang.</p>']);
  core.updateFromHtml('<h2>Eins</h2><p>Der Anfang.</p><p>Mehr.</p>', 'continuous-editor-save');
  const broken = failingPuts();
  expect(await core.persistNow()).toBe(false);
  broken.mockRestore();
  // No edit lies between the two calls, so the revision whose write failed must still count as
  // unwritten.
  expect(await core.persistNow()).toBe(true);
  expect(texts(await stored('a'))).toEqual(['Eins', 'Der Anfang.', 'Mehr.']);

  const next = newCore();
  // The stored record wins over the pages passed in, which serve only a work that has no record
  // yet.
  const { migrated, state } = await next.loadForWork('a', ['<p>ignored</p>']);
  expect(migrated).toBe(false);
  expect(state.blocks).toEqual(core.getState()!.blocks);
});

test('each request writes the text of its own moment, in order, and the same revision only once', async () => {
  const core = newCore();
  await core.loadForWork('a', []);
  // The spy is set after loading, so that a put made by the load isn't counted.
  const put = vi.spyOn(IDBObjectStore.prototype, 'put');
  core.updateFromHtml('<p>eins</p>');
  // Nothing is awaited before the next edit. The first write must therefore hold on to 'eins'
  // although the state is already 'zwei' when the promises settle.
  const writes = [core.persistNow(), core.persistNow()];
  core.updateFromHtml('<p>zwei</p>');
  writes.push(core.persistNow());
  expect(await Promise.all(writes)).toEqual([true, true, true]);
  // Three requests give two puts: the second request found the revision of the first and shares
  // its result.
  expect(put.mock.calls.map(([value]) => texts(value as ManuscriptModel))).toEqual([['eins'], ['zwei']]);
});

test('a work that comes back with a low revision number is still written', async () => {
  const core = newCore();
  await core.loadForWork('a', ['<p>alt</p>']);
  // These edits raise the revision well above the 1 that is put back below, so the new text gets a
  // number lower than one already written. Comparing numbers alone would skip it.
  for (let index = 0; index < 5; index++) core.updateFromHtml(`<p>${index}</p>`);
  await core.persistNow();
  // Another module puts an earlier state of the work back.
  await dbSet('tintenkate.manuscriptModel.a', { ...(await stored('a')), revision: 1 });
  await core.loadForWork('a');
  core.updateFromHtml('<p>neu</p>');
  expect(await core.persistNow()).toBe(true);
  expect(texts(await stored('a'))).toEqual(['neu']);
});

test('a store that cannot be read is no empty book: nothing is switched and nothing written', async () => {
  const core = newCore();
  await core.loadForWork('a', ['<p>A</p>']);
  await core.loadForWork('b', ['<p>B</p>']);
  const before = core.getState();
  const get = vi.spyOn(IDBObjectStore.prototype, 'get').mockImplementation(() => {
    throw new Error('defekt');
  });
  await expect(core.loadForWork('a', ['<p>falsch</p>'])).rejects.toThrow('defekt');
  get.mockRestore();
  // The same object, not just an equal one: the failed load must not touch the state of work b.
  expect(core.getState()).toBe(before);
  expect(texts(await stored('a'))).toEqual(['A']);
});

test('no work is left before its text is safe, and a failed migration leaves everything as it was', async () => {
  const core = newCore();
  await core.loadForWork('a', ['<p>A</p>']);
  const unsaved = core.updateFromHtml('<p>A neu</p>');
  const broken = failingPuts();
  // Here it is the text of work a that can't be written, so the switch stops before b is looked
  // at.
  await expect(core.loadForWork('b', [])).rejects.toThrow('Vorheriges Manuskript konnte nicht sicher gespeichert werden.');
  broken.mockRestore();
  expect(core.getState()).toBe(unsaved);
  // Work a is saved first, so that the next failure comes from writing b and not from the unsaved
  // text of a, as the different message shows.
  await core.persistNow();
  failingPuts();
  await expect(core.loadForWork('b', ['<p>B</p>'])).rejects.toThrow('aktualisierte Manuskript');
  expect(core.getState()).toBe(unsaved);
});

test('old blank-page labels become blank pages, once a copy is safe', async () => {
  // Only the first paragraph consists of the label alone. The second has further words and must
  // stay a paragraph, or its text would be lost.
  const label = '<p>▱ Absichtlich eingefügte Leerseite</p><p>Absichtlich eingefügte Leerseite und Text</p>';
  await newCore().loadForWork('a', [label]);
  const events: unknown[] = [];
  window.addEventListener('tintenkate:legacy-blank-pages-converted', event => events.push((event as CustomEvent).detail), { once: true });

  const broken = failingPuts();
  // The copy can't be written here, so the book opens with its labels unconverted instead of being
  // refused.
  const unsafe = await newCore().loadForWork('a');
  expect(unsafe.state.blocks.map(block => block.type)).toEqual(['paragraph', 'paragraph']);
  broken.mockRestore();

  const { state, legacyBlankConverted } = await newCore().loadForWork('a');
  expect(legacyBlankConverted).toBe(1);
  expect(state.blocks.map(block => block.type)).toEqual(['blank-page', 'paragraph']);
  expect(events).toEqual([{ count: 1, workId: 'a' }]);
  // The copy holds the model from before the conversion, still at revision 1.
  expect(await readStrict('tintenkate.legacyBlankBackup.a')).toMatchObject({ count: 1, model: { revision: 1 } });
  expect((await stored('a')).blocks[0]!.type).toBe('blank-page');
});

test('of a damaged book everything opens that can be read, once the damaged record is put aside', async () => {
  const run = (text: unknown, marks: unknown = {}) => ({ text, marks });
  // Of these six, the first and last are sound. The null and the block with runs 5 are dropped,
  // and the two between are repaired from what is readable, which makes 4 damaged blocks and 4
  // that remain.
  const blocks = [
    { id: '1', type: 'h2', runs: [run('Eins')] },
    null,
    { id: '3', type: 'paragraph', runs: [run('Ganz '), run('ohne', null), run(7), null] },
    { id: '4', runs: 'Nur Text' },
    { id: '5', type: 'paragraph', runs: 5 },
    { id: '6', type: 'paragraph', runs: [run('Schluss', { bold: true })] },
  ];
  const damaged = { version: 1, workId: 'a', revision: 3, updatedAt: 1, reason: 'edit', blocks };
  await dbSet('tintenkate.manuscriptModel.a', damaged);

  const broken = failingPuts();
  // As long as the damaged record can't be copied, loading fails and leaves it untouched, and the
  // older pages are not taken in its place.
  await expect(newCore().loadForWork('a', ['<p>älter</p>'])).rejects.toThrow('beschädigt');
  broken.mockRestore();
  expect(await stored('a')).toEqual(damaged);

  const { state, damagedBlocks } = await newCore().loadForWork('a', ['<p>älter</p>']);
  expect([texts(state), damagedBlocks]).toEqual([['Eins', 'Ganz ohne', 'Nur Text', 'Schluss'], 4]);
  expect(state.blocks.at(-1)).toEqual(blocks.at(-1));
  const [copy] = await keysStrict('tintenkate.recovery.beforeRestore.a.');
  expect(await readStrict(copy!)).toMatchObject({ model: damaged });
  // The repaired book was written back, so a new core finds no damage in it.
  expect((await newCore().loadForWork('a')).damagedBlocks).toBeUndefined();

  // Without a single readable block the load is refused, rather than opening an empty book or the
  // older pages.
  await dbSet('tintenkate.manuscriptModel.a', { ...damaged, blocks: [null] });
  await expect(newCore().loadForWork('a', ['<p>älter</p>'])).rejects.toThrow('beschädigt');
});

test('many changes are written once, after the last one', async () => {
  const core = newCore();
  await core.loadForWork('a', []);
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  const put = vi.spyOn(IDBObjectStore.prototype, 'put');
  for (const text of ['e', 'ei', 'ein']) {
    core.updateFromHtml(`<p>${text}</p>`);
    // One millisecond short of the 180 the core waits after an edit. Each edit must start the wait
    // anew, or the first timer would fire during the second round.
    vi.advanceTimersByTime(179);
  }
  vi.advanceTimersByTime(1);
  vi.useRealTimers();
  // Waits for the write the timer began; it must not add a second put for the same revision.
  await core.persistNow();
  expect(put).toHaveBeenCalledOnce();
});

test('saving from the sheet keeps every untouched paragraph and its id', async () => {
  const core = newCore();
  await core.loadForWork('a', ['<h2>Eins</h2><p style="letter-spacing:1px">A <b style="color:#ff0000">rot</b></p><p>B</p><p></p><p>C</p>']);
  const before = core.getState()!.blocks;
  // The same paragraphs as an editor would give them back: other tags for bold, the colour as rgb,
  // no letter spacing and a line break in the empty one. None of this may count as a change.
  const parts = [
    '<h2>Eins</h2>',
    '<p>A <strong><span style="color: rgb(255, 0, 0)">rot</span></strong></p>',
    '<p>B</p>',
    '<p><br></p>',
    '<p>C</p>',
  ].map(html => ({ html }));
  expect(core.updateFromBlocks(parts).blocks).toBe(before);
  // 'B!' stands where B was, and B itself moves to the end. The old id must go with the unchanged
  // text and not with the place, so `edited[5]` is `before[2]` and 'B!' gets an id of its own.
  const edited = core.updateFromBlocks([parts[0]!, parts[1]!, { html: '<p>B!</p>' }, parts[3]!, parts[4]!, parts[2]!]).blocks;
  expect(texts(core.getState())).toEqual(['Eins', 'A rot', 'B!', '', 'C', 'B']);
  expect([edited[0], edited[1], edited[3], edited[4], edited[5]]).toEqual([before[0], before[1], before[3], before[4], before[2]]);
  expect(new Set(edited.map(block => block.id)).size).toBe(6);
  // A chapter that was duplicated consists of the same parts twice.
  const doubled = core.updateFromBlocks([...parts, ...parts]).blocks;
  // Five parts twice make ten blocks; the second copy can't reuse the ids of the first.
  expect(new Set(doubled.map(block => block.id)).size).toBe(10);
  expect(core.updateFromBlocks([...parts, ...parts]).blocks).toBe(doubled);
});

test('a book of an earlier version is not changed by looking at it, and its dangerous links lead nowhere', async () => {
  const run = (text: string, marks = {}) => [{ text, marks }];
  const blocks = [
    { id: '1', type: 'paragraph', runs: run('\n') },
    { id: '2', type: 'paragraph', runs: run('Text', { href: 'javascript:alert(1)' }), align: 'start' },
    { id: '3', type: 'paragraph', runs: run('\n') },
  ];
  await dbSet('tintenkate.manuscriptModel.a', { version: 1, workId: 'a', revision: 3, updatedAt: 1, reason: 'edit', blocks });
  const core = newCore();
  const { state } = await core.loadForWork('a');
  expect(core.toContinuousHtml()).not.toContain('javascript');
  // Getting the same state object back means that no revision was made and nothing has to be
  // written.
  expect(core.updateFromBlocks(['<p><br></p>', '<p>Text</p>', '<p><br></p>'].map(html => ({ html })))).toBe(state);
  const more = core.updateFromBlocks(['<p>Neu</p>', '<p><br></p>', '<p>Text</p>', '<p><br></p>'].map(html => ({ html })));
  // The two empty paragraphs look alike, yet each keeps its id after one is added above, so they
  // must be matched in order.
  expect(more.blocks.slice(1).map(block => block.id)).toEqual(['1', '2', '3']);
});

test('while one section is mounted the whole book is never replaced', async () => {
  const core = newCore();
  await core.loadForWork('a', ['<p>Buch</p>']);
  const syncHtml = vi.fn(() => core.getState()!);
  // Only the two functions that the core calls on these paths are given, hence the cast.
  window.TintenkateChapterMode = { isActive: () => true, syncHtml } as unknown as typeof window.TintenkateChapterMode;
  expect(core.updateFromHtml('<p>Abschnitt</p>')).toBe(core.getState());
  expect(syncHtml).toHaveBeenCalledWith('<p>Abschnitt</p>');
  expect(() => core.updateFromPages(['<p>x</p>'])).toThrow('Gesamtbuch-Operation');
  expect(() => core.updateFromBlocks([{ html: '<p>x</p>' }])).toThrow('Gesamtbuch-Operation');
  expect(texts(core.getState())).toEqual(['Buch']);
});
