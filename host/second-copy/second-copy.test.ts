/*
 * Runs the keeper, SecondCopy and the stores against a temporary folder and simulated browser
 * storage, then wipes or damages parts of them and checks what returns. `start` stands for one run
 * of the program: it reloads the modules, opens the copy and then the journal, and hands back the
 * store functions together with `told` and `failures`, where recoveries and errors collect. The
 * usual path is write, `flush`, damage, `start` again, read. What outlasts a run lies in the
 * stubbed localStorage and indexedDB and in the folder under `home`.
 */
import 'fake-indexeddb/auto';
import { mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { IDBFactory } from 'fake-indexeddb';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { CopyKeeper } from '../../lib/second-copy/catalogue';
import type { Recovery } from '../../lib/second-copy/second-copy';
import { copyKeeper } from './keeper';

/** A key-value store whose entries are its own members, as the window's are. */
function newTexts(entries: Record<string, string> = {}): Record<string, string> {
  // The methods sit on the prototype, so that `{ ...localStorage }` and Object.entries, with which
  // tests below save a state, yield the entries alone.
  const texts: Record<string, string> = Object.create({
    getItem: (key: string) => (Object.hasOwn(texts, key) ? texts[key] : null),
    setItem: (key: string, value: string) => Reflect.set(texts, key, value),
    removeItem: (key: string) => Reflect.deleteProperty(texts, key),
  });
  return Object.assign(texts, entries);
}

/**
 * Puts a new object in place of the old store, so a snapshot taken earlier by spreading stays as
 * it was and can be handed in here as the next state.
 */
const wipeTexts = (entries?: Record<string, string>) => vi.stubGlobal('localStorage', newTexts(entries));
const wipeValues = () => vi.stubGlobal('indexedDB', new IDBFactory());
function wipeBoth() {
  wipeTexts();
  wipeValues();
}

let home: string;
const folder = () => path.join(home, 'kopie');
const files = () => readdirSync(path.join(folder(), 'teile')).map(name => path.join(folder(), 'teile', name));
/**
 * Finds pieces by their content, since their names are digests. This works for texts that stand in
 * a piece as they are, and a search word must be chosen so that it hits no other piece.
 */
const filesWith = (text: string) => files().filter(file => readFileSync(file, 'utf8').includes(text));

// Folder and stores are new for each test, so no copy or journal carries over. Warnings are
// silenced because the keeper logs tidying that fails.
beforeEach(() => {
  home = mkdtempSync(path.join(tmpdir(), 'zweite-kopie-'));
  wipeBoth();
  vi.spyOn(console, 'warn').mockImplementation(() => {});
});
afterEach(() => rmSync(home, { recursive: true }));

/** Starts the program; the one before has ended without a word. No timer runs: the copy is written by `flush` alone. */
async function start(change: (keeper: CopyKeeper) => Partial<CopyKeeper> = () => ({})) {
  // Without the reset the imports below would return the modules of the run before, with its state
  // in memory. The stubbed localStorage and indexedDB stay, as a disk would, while sessionStorage
  // begins empty.
  vi.resetModules();
  vi.stubGlobal('sessionStorage', newTexts());
  const { SecondCopy } = await import('../../lib/second-copy/second-copy');
  const { pack } = await import('../../lib/second-copy/pack');
  const journal = await import('../../lib/store/key-journal');
  const real = copyKeeper(folder());
  // Members from `change` replace the real ones, which is how a test makes one step fail, wait or
  // wipe the stores. `change` gets the real keeper so that it can still pass calls on.
  const keeper = { ...real, ...change(real) };
  const told: Recovery[] = [];
  const failures: unknown[] = [];
  const copy = new SecondCopy({
    keeper,
    pack,
    whenQuiet: async () => {},
    recovered: recovery => told.push(recovery),
    failed: error => failures.push(error),
    clock: { now: Date.now, after: () => () => {} },
  });
  // The journal is opened with what the copy's opening yields, so this order is fixed. When
  // `start` resolves, what the opening had to report is already in `told`.
  await journal.openKeyJournal(await copy.open());
  const stores = { ...(await import('../../lib/store/indexed-store')), ...(await import('../../lib/store/key-value')) };
  // Waits for the journal first, so that the copy is written after the latest key changes have
  // been noted. The outcome of `keysAreSafe` is not looked at here.
  const flush = () => journal.keysAreSafe().then(() => copy.flush());
  return { ...stores, ...journal, keeper, told, failures, flush, inspect: () => copy.inspect() };
}

const library = (...ids: string[]) => JSON.stringify(ids.map(id => ({ id, title: id.repeat(300) })));
const picture = `data:image/png;base64,${'A'.repeat(200_000)}`;
const book = (text: string) => ({ blocks: [{ text }, { src: picture }] });

/** A run that leaves one book, in the stores and in the files. */
async function startWithBook() {
  const run = await start();
  run.writeText('tintenkate.works', library('a'));
  await run.writeStrict('buch', book('eins'));
  await run.writeStrict('notiz', 'Watt');
  await run.flush();
  return run;
}

/**
 * Stands in for a step of the keeper that fails. Tests look for this message again in what is
 * reported.
 */
const refuse = () => Promise.reject(new Error('Kein Platz.'));

test.each([
  ['both stores', wipeBoth],
  ['the indexed store', wipeValues],
  ['the key-value store', () => wipeTexts()],
])('with %s wiped while closed, everything is back but what was deleted', async (_, wipe) => {
  let run = await startWithBook();
  // Values that plain JSON would lose or alter: a Blob of nine million bytes, a Date, a byte array
  // and, below, a Set with NaN, half a surrogate pair and a key made of a control character.
  const research = [{ file: new Blob([new Uint8Array(9_000_000).fill(7)], { type: 'x/y' }), at: new Date(5), bytes: Uint8Array.of(1, 2) }];
  await run.writeStrict('recherche', research);
  await run.writeStrict('seltsam', { '\u0001': ['Date', 1], halb: '\ud83d', liste: new Set([Number.NaN]) });
  run.writeText('weg', 'x');
  await run.flush();
  // Both were flushed before, so the copy has them and must learn of the deletion. Otherwise the
  // recovery would bring them back.
  await run.dbDelete('notiz');
  run.removeKey('weg');
  await run.flush();
  run = await start();
  // The stores are still whole here: a restart without damage must report neither a recovery nor a
  // failure.
  expect([run.told, run.failures]).toEqual([[], []]);
  await run.flush();

  wipe();
  run = await start();
  expect(run.told).toEqual([{ at: expect.any(Number), lost: [] }]);
  expect([localStorage.getItem('tintenkate.works'), localStorage.getItem('weg')]).toEqual([library('a'), null]);
  expect([await run.readStrict('buch'), await run.readStrict('notiz')]).toEqual([book('eins'), null]);
  expect(await run.readStrict('seltsam')).toEqual({ '\u0001': ['Date', 1], halb: '\ud83d', liste: new Set([Number.NaN]) });
  // The Blob is taken out and compared by size and type; the remaining members are compared by
  // value.
  const [{ file, ...rest }] = (await run.readStrict('recherche')) as [(typeof research)[0]];
  expect([file.size, file.type, rest]).toEqual([9_000_000, 'x/y', { at: new Date(5), bytes: Uint8Array.of(1, 2) }]);
  // What came back is in the stores again, so one more start finds nothing to recover.
  expect((await start()).told).toEqual([]);
});

// Just one run precedes the wipe here. In the test above, the same wipe comes after a second start
// and is reported; after a first run the entries must return silently.
test('a first run that ended before the browser had written its key-value store is no cause for alarm', async () => {
  await startWithBook();
  wipeTexts();
  expect([(await start()).told, localStorage.getItem('tintenkate.works')]).toEqual([[], library('a')]);
});

test('a wipe in mid-run loses nothing that was stored, whoever meets it first', async () => {
  const run = await startWithBook();
  // Four ways in which a running program can come upon the empty stores first: a read, a write to
  // either store, or the copy's own round. Each gets its own turn of the loop.
  const meetings = [() => run.readStrict('notiz'), () => run.writeStrict('neu', 1), () => run.writeText('zoom', '2'), run.flush];
  for (const [index, meet] of meetings.entries()) {
    await run.writeStrict('buch', book(`Fassung ${index}`));
    run.writeText('tintenkate.works', library('a', `b${index}`));
    // The journal is awaited but the copy is not flushed, so the latest texts are in no catalogue
    // when the wipe comes. They must return all the same.
    await run.keysAreSafe();
    wipeBoth();
    await meet();
    expect(run.readText('tintenkate.works')).toEqual({ state: 'found', value: library('a', `b${index}`) });
    expect([await run.readStrict('buch'), await run.readStrict('notiz')]).toEqual([book(`Fassung ${index}`), 'Watt']);
    await run.flush();
  }
  // One report for each wipe. `at` is null because nothing up to the last stored word is missing.
  expect(run.told).toEqual(meetings.map(() => ({ at: null, lost: [] })));
  wipeBoth();
  // The loop ends with index 3 and a flush, so "Fassung 3" is what the copy must hold after the
  // final wipe.
  expect(await (await start()).readStrict('buch')).toEqual(book('Fassung 3'));
});

test.each(['putPiece', 'commit'] as const)('a wipe during %s deletes nothing from the copy', async step => {
  await startWithBook();
  let wipes = 1;
  const run = await start(real => ({
    [step](...args: unknown[]) {
      // Wipes before the first call goes through and leaves later calls alone, since the counter
      // is 0 from then on. The real step still runs with its own arguments.
      if (wipes-- > 0) wipeBoth();
      return Reflect.apply(real[step], real, args);
    },
  }));
  await run.writeStrict('buch', book('zwei'));
  await run.flush();
  wipeBoth();
  const next = await start();
  // "notiz" was not touched in this run. Were its absence from the wiped store taken for a
  // deletion, the round under way would drop it from the copy.
  expect([await next.readStrict('buch'), await next.readStrict('notiz')]).toEqual([book('zwei'), 'Watt']);
  expect(localStorage.getItem('tintenkate.works')).toBe(library('a'));
});

// The third fault commits for real and rejects afterwards, so the folder is one round ahead of
// what the program has been told. The next run has to cope with that as well as with a round that
// never arrived.
test.each<[string, (keeper: CopyKeeper) => Partial<CopyKeeper>]>([
  ['before the pieces are written', () => ({ putPiece: refuse })],
  ['before the catalogue is', () => ({ commit: refuse })],
  ['before the store hears of it', real => ({ commit: change => real.commit(change).then(refuse) })],
  ['at its opening', () => ({ open: refuse })],
])('a copy that breaks off %s fails no save, is said once, and the next run completes it', async (_, fault) => {
  await startWithBook();
  let run = await start(fault);
  await run.writeStrict('buch', book('zwei'));
  await run.dbDelete('notiz');
  // The second flush meets the same fault again, yet a single failure may be reported.
  await run.flush();
  await run.flush();
  expect(run.failures).toHaveLength(1);
  // Starts without the fault. The stores were never damaged, so nothing is recovered, and the
  // flush below has to bring the copy up to date before the wipe puts it to the test.
  run = await start();
  expect([run.told, await run.readStrict('buch'), await run.readStrict('notiz')]).toEqual([[], book('zwei'), null]);
  await run.flush();
  wipeBoth();
  run = await start();
  expect([await run.readStrict('buch'), await run.readStrict('notiz')]).toEqual([book('zwei'), null]);
});

test('only what has changed is written, two generations stay, and a damaged file costs one of them', async () => {
  let run = await startWithBook();
  // The spy sits on the same object that SecondCopy received, so it counts the program's own
  // calls.
  const putPiece = vi.spyOn(run.keeper, 'putPiece');
  const stored = (await run.readStrict('buch')) as ReturnType<typeof book>;
  for (const text of ['zwei', 'drei', 'vier']) {
    // The second block is the picture as it was read and does not change. Three new texts
    // therefore cost three pieces, and the picture is not written again.
    await run.writeStrict('buch', { blocks: [{ text }, stored.blocks[1]] });
    await run.flush();
  }
  expect(putPiece).toHaveBeenCalledTimes(3);
  // After three more rounds the slots hold the catalogues for "vier" and "drei". Nothing names the
  // piece with "eins" any longer, so the keeper has removed it.
  expect(filesWith('eins')).toEqual([]);
  // Spoils the newest state of "buch" and the sole state of "notiz". The book can fall back one
  // generation to "drei"; the note has no earlier one and counts as lost.
  for (const file of [...filesWith('vier'), ...filesWith('Watt')]) writeFileSync(file, 'kaputt');
  wipeBoth();
  run = await start();
  expect(run.told).toEqual([{ at: expect.any(Number), older: ['buch'], olderAt: expect.any(Number), lost: ['notiz'] }]);
  expect([await run.readStrict('buch'), await run.readStrict('notiz')]).toEqual([book('drei'), null]);
});

// Slot a holds the newest catalogue in these cases: the first commit writes b and then a, and the
// second goes to the older slot, which is a again. Slot b stays one round behind, still with
// "eins" and the deleted note.
test.each([
  ['its newest catalogue', () => writeFileSync(path.join(folder(), 'verzeichnis-a.json'), '{')],
  ['both catalogues', () => ['a', 'b'].map(slot => writeFileSync(path.join(folder(), `verzeichnis-${slot}.json`), ''))],
  ['its pieces', () => rmSync(path.join(folder(), 'teile'), { recursive: true })],
  ['its folder', () => rmSync(folder(), { recursive: true })],
])('a copy that has lost %s is made whole from the stores, and brings nothing old back', async (_, damage) => {
  let run = await startWithBook();
  await run.writeStrict('buch', book('zwei'));
  await run.dbDelete('notiz');
  await run.flush();
  damage();
  run = await start();
  // The stores are intact, so the old catalogue must not overrule them. One small change and a
  // flush have to be enough to complete the copy.
  run.writeText('zoom', '2');
  await run.flush();
  expect(run.told).toEqual([]);
  wipeBoth();
  run = await start();
  expect([await run.readStrict('buch'), await run.readStrict('notiz')]).toEqual([book('zwei'), null]);
  expect(localStorage.getItem('tintenkate.works')).toBe(library('a'));
});

test('stores that fell back to an earlier state get the later one, not the copy the earlier', async () => {
  let run = await startWithBook();
  // Reads the rows directly, past the guarded functions. IndexedDB returns keys and values in the
  // same key order, so equal indexes belong together when the rows are put back below.
  const all = (ask: 'getAll' | 'getAllKeys') => run.transactUnguarded<unknown[]>('readonly', '', store => store[ask]() as IDBRequest);
  const [keys, values, texts] = [await all('getAllKeys'), await all('getAll'), { ...localStorage }];
  await run.writeStrict('buch', book('zwei'));
  run.writeText('tintenkate.works', library('b'));
  await run.flush();
  wipeValues();
  wipeTexts(texts);
  // The transaction function has to return a request, hence the last of the puts.
  await run.transactUnguarded('readwrite', '', store => keys.map((key, index) => store.put(values[index], key as string)).at(-1)!);
  run = await start();
  expect([await run.readStrict('buch'), localStorage.getItem('tintenkate.works')]).toEqual([book('zwei'), library('b')]);
  // Both stores went back at once, and that makes one report, not two.
  expect(run.told).toHaveLength(1);
});

test('entries that a damaged store has dropped, or shows as they once were, are neither changes nor deletions', async () => {
  let run = await startWithBook();
  const texts = Object.fromEntries(Object.entries(localStorage));
  run.writeText('tintenkate.timeline.a', 'Flut');
  run.writeText('tintenkate.cover.a', 'blau');
  run.writeText('tintenkate.works', library('a', 'b'));
  run.writeText('weg', '1');
  await run.flush();
  run.writeText('tintenkate.cover.a', 'rot');
  run.removeKey('weg');
  // "rot" and the removal of "weg" reach the journal but not the copy, which still has "blau" and
  // "1". A recovery from the copy alone would fail the check below.
  await run.keysAreSafe();
  // Puts the early texts back under the newest stamp. The store then looks current by its stamp,
  // although entries are missing and "tintenkate.works" shows an old list.
  const damage = () => wipeTexts({ ...texts, 'tintenkate.journalStamp': localStorage.getItem('tintenkate.journalStamp')! });
  const isWhole = () => {
    const keys = ['tintenkate.timeline.a', 'tintenkate.cover.a', 'tintenkate.works', 'weg'];
    expect(keys.map(key => localStorage.getItem(key))).toEqual(['Flut', 'rot', library('a', 'b'), null]);
  };
  damage();
  run = await start();
  isWhole();
  expect(run.told).toEqual([{ at: null, lost: [] }]);
  await run.flush();

  // The browser's storage breaks down in mid-run and comes back with what was on the disk.
  wipeTexts(texts);
  // This time the old stamp comes back along with the old texts, and a plain read in the running
  // program is the first to meet it.
  expect(run.readText('tintenkate.timeline.a')).toEqual({ state: 'found', value: 'Flut' });
  isWhole();
  await run.flush();
  // Proves that the damaged state was not copied in the meantime: after the wipe the copy must
  // supply the same four results.
  wipeBoth();
  await start();
  isWhole();
});

test('what could not be put back is never "missing", and comes back when it can', async () => {
  await startWithBook();
  wipeValues();
  let isFull = true;
  const run = await start(real => ({ getPiece: piece => (isFull ? refuse() : real.getPiece(piece)) }));
  expect(run.told).toMatchObject([{ error: { message: 'Kein Platz.' } }]);
  // The read has to reject. A null would look like a book that does not exist, and the caller
  // might store an empty one over it.
  await expect(run.readStrict('buch')).rejects.toThrow('Kein Platz.');
  // Flushes while the values are still absent from the store. They must not enter the copy as
  // deletions.
  await run.flush();
  isFull = false;
  // The same run recovers the book as soon as the pieces can be read, without a restart. The next
  // start shows that "notiz" has returned too, although nobody asked for it here.
  expect(await run.readStrict('buch')).toEqual(book('eins'));
  expect(await (await start()).keysStrict('notiz')).toEqual(['notiz']);
});

test('a single value that is gone or beyond decoding comes back when it is read, and is never copied over the good one', async () => {
  const run = await startWithBook();
  // Not flushed, so the copy still has "eins", and that is the state which can come back below.
  await run.writeStrict('buch', book('zwei'));
  // `delete` returns a request, which is truthy, so both steps run. "notiz" is then gone and
  // "buch" holds null, and the flush that follows must take over neither.
  await run.transactUnguarded('readwrite', '', store => store.delete('notiz') && store.put(null, 'buch'));
  await run.flush();
  expect([await run.readStrict('buch'), await run.readStrict('notiz')]).toEqual([book('eins'), 'Watt']);
  expect(run.told).toHaveLength(2);
});

/**
 * Throws at once, instead of failing later through a request, under the error name that browsers
 * use for exhausted storage.
 */
const isFull = () => {
  throw new DOMException('Encountered full disk while opening backing store for indexedDB.open.', 'QuotaExceededError');
};

test.each([
  ['opened', () => vi.spyOn(indexedDB, 'open').mockImplementation(isFull)],
  ['written', () => vi.spyOn(IDBObjectStore.prototype, 'put').mockImplementation(isFull)],
])('entries that reached the disk while the journal could not be %s are kept, also when the next run finds it so', async (_, fill) => {
  await startWithBook();
  let run = await start();
  const changes = [
    ['tintenkate.timeline.a', 'Flut'],
    ['tintenkate.codex.a', 'Anna'],
  ] as const;
  // Journal and copy both know "alt" before the disk fills up, so a wrong decision later would
  // show as a return to this text.
  for (const [key] of changes) run.writeText(key, 'alt');
  await run.flush();
  const disk = fill();
  for (const [key, text] of changes) {
    run.writeText(key, text);
    // A journal that can't be written is reported as false, not as an exception. The next run
    // starts while the disk is still full, and the second change is made in that run.
    expect(await run.keysAreSafe()).toBe(false);
    run = await start();
  }
  disk.mockRestore();
  await start();
  // The newer text in the key-value store must win over the older one that journal and copy know.
  for (const [key, text] of changes) expect(localStorage.getItem(key)).toBe(text);
});

test('an entry whose page ended while the journal was writing the one before it is kept, and no damage', async () => {
  let run = await startWithBook();
  await run.flush();
  run.writeText('tintenkate.timeline.a', 'Flut');
  // Lets pending promise callbacks run, so that work on the first entry can begin before `open` is
  // replaced.
  await Promise.resolve().then(() => {});
  // The page is gone before the next write.
  const open = vi.spyOn(indexedDB, 'open').mockReturnValue({} as IDBOpenDBRequest);
  run.writeText('tintenkate.works', library('a', 'b'));
  const texts = { ...localStorage };
  // The empty object that `open` now returns never fires an event, so the journal's attempt hangs
  // for good, as if the page had gone. The snapshot above already has both entries.
  await vi.waitFor(() => expect(open).toHaveBeenCalled());
  open.mockRestore();
  wipeTexts(texts);
  // The first start may end before the copy has the entry, too.
  for (let time = 0; time < 2; time++) {
    run = await start();
    // Neither start flushes the copy. The second must come to the same result from the stores and
    // the journal alone, and neither may take the unnoted entry for damage.
    expect([localStorage.getItem('tintenkate.works'), run.told]).toEqual([library('a', 'b'), []]);
    run.writeText('tintenkate.theme', 'sepia');
    await run.keysAreSafe();
  }
});

test('an entry whose page ended before its note gets it at the next start, though nothing else is written there', async () => {
  await startWithBook();
  let run = await start();
  const open = vi.spyOn(indexedDB, 'open').mockReturnValue({} as IDBOpenDBRequest);
  run.writeText('tintenkate.timeline.a', 'Flut');
  await vi.waitFor(() => expect(open).toHaveBeenCalled());
  open.mockRestore();
  run = await start();
  // Nothing is written in this run, so the note can come from the start itself. It is made in the
  // background, hence the waiting.
  await vi.waitFor(async () => expect(await run.readNotes()).toContainEqual(expect.objectContaining({ value: 'Flut' })));
  // Removes the entry past `removeKey`, so it counts as damage and not as a deletion. The new note
  // is what brings it back.
  localStorage.removeItem('tintenkate.timeline.a');
  await start();
  expect(localStorage.getItem('tintenkate.timeline.a')).toBe('Flut');
});

// The last column is what remains of "subplots", "codex" and "comments", in that order. The
// removal of the first reached the journal; the other two were removed while it hung. Without
// "tintenkate.journalLate" these two return as "alt"; without the journal it is "subplots" that
// does.
test.each<[string, (texts: Record<string, string>) => unknown, (string | null)[]]>([
  ['', texts => Object.assign(texts, { 'tintenkate.cover.a': 'alt' }), [null, null, null]],
  [', in a store that an earlier version has left', texts => delete texts['tintenkate.journalLate'], [null, 'alt', 'alt']],
  [', in a store that has lost its journal', wipeValues, ['alt', null, null]],
])('a page that ended before its last notes hides no damage, and what it wrote or removed last stays so%s', async (_, damage, removed) => {
  const key = (name: string) => `tintenkate.${name}.a`;
  const names = ['timeline', 'cover', 'subplots', 'codex', 'comments'];
  await startWithBook();
  let run = await start();
  for (const name of names) run.writeText(key(name), 'alt');
  await run.flush();
  run.writeText(key('cover'), 'neu');
  run.removeKey(key('subplots'));
  // "cover" and the removal of "subplots" are noted now, but not flushed: the copy still has "alt"
  // for both.
  await run.keysAreSafe();
  const open = vi.spyOn(indexedDB, 'open').mockReturnValue({} as IDBOpenDBRequest);
  run.writeText('tintenkate.works', library('a', 'b'));
  run.removeKey(key('codex'));
  await vi.waitFor(() => expect(open).toHaveBeenCalled());
  // Removed after the journal has been seen to hang, whereas "codex" went just before. The two
  // cover different moments of the break.
  run.removeKey(key('comments'));
  const texts = { ...localStorage };
  open.mockRestore();

  // Real damage beside the unfinished notes: this entry vanished without `removeKey` and has to
  // return in all three cases.
  delete texts[key('timeline')];
  damage(texts);
  wipeTexts(texts);
  // The first start may end before the copy has anything of this.
  for (const told of [1, 0]) {
    run = await start();
    expect(run.told).toHaveLength(told);
    run.writeText('tintenkate.theme', 'sepia');
    await run.keysAreSafe();
  }
  await run.flush();
  wipeBoth();
  await start();
  expect(localStorage.getItem('tintenkate.works')).toBe(library('a', 'b'));
  expect(names.map(name => localStorage.getItem(key(name)))).toEqual(['alt', 'neu', ...removed]);
});

test('a value that has changed by itself since it was copied is replaced before anybody works with it', async () => {
  let run = await startWithBook();
  const novel = (text: string) => ({ blocks: [{ text: text.repeat(50_000) }, { src: picture }], updatedAt: Date.now() });
  // The second text differs in one letter per word and was made at about the same moment. The
  // third claims to be a minute newer, which marks it as a real change and not as decay.
  const [sound, flipped, later] = [novel('Watt'), novel('Wadt'), { ...novel('Deich'), updatedAt: Date.now() + 60_000 }];
  // Writes past `writeStrict`, so the program gets no notice of the change. `run` is looked up at
  // each call and therefore means the latest start.
  const behindOurBack = (value: unknown) => run.transactUnguarded('readwrite', '', store => run.putValue(store, 'buch', value));
  await run.writeStrict('buch', sound).then(run.flush);
  run = await start();
  await behindOurBack(flipped);
  expect(await run.readStrict('buch')).toEqual(sound);
  expect(run.told).toEqual([{ at: null, lost: [] }]);

  // An earlier version of the program knows nothing of the copy.
  run = await start();
  await behindOurBack(later);
  // Unlike the flipped text this one has a later `updatedAt`, so it is kept, and after the flush
  // the copy must have it too.
  expect(await run.readStrict('buch')).toEqual(later);
  await run.flush();
  wipeBoth();
  run = await start();
  expect(await run.readStrict('buch')).toEqual(later);
});

test('no save waits for files on their way back, and they take the place of nothing that was written meanwhile', async () => {
  const first = await startWithBook();
  await first.writeStrict('recherche', [new Blob(['Akte'])]).then(first.flush);
  wipeValues();
  let arrive!: () => void;
  const arrival = new Promise<void>(resolve => (arrive = resolve));
  const run = await start(real => ({
    // Holds back the piece of exactly four bytes, the content of the Blob, until `arrive` is
    // called. Other pieces pass at once, so the rest of the recovery goes on.
    getPiece: piece => real.getPiece(piece).then(bytes => (bytes?.length === 'Akte'.length ? arrival.then(() => bytes) : bytes)),
  }));
  const reading = run.readStrict('recherche');
  // Completes while the read above is still waiting. If saving waited for the piece, the test
  // would hang here, because `arrive` is called afterwards.
  await run.writeStrict('recherche', ['neu']).then(run.flush);
  arrive();
  // The late file must not replace the new value, and even the read begun before the write returns
  // what was written meanwhile.
  expect([await reading, await run.readStrict('recherche')]).toEqual([['neu'], ['neu']]);
});

test.each([
  ['', () => {}],
  [', also when only the journal has them', () => wipeTexts()],
])('works begun in a wiped store while the copy was out of reach join the old ones%s', async (_, lose) => {
  await startWithBook();
  wipeBoth();
  // The run sees empty stores and cannot ask the copy, so it begins a list with the book "b" and a
  // new "notiz" while the old ones are still in the folder.
  let run = await start(() => ({ open: refuse }));
  run.writeText('tintenkate.works', library('b'));
  await run.writeStrict('notiz', 'Priel');
  await run.keysAreSafe();
  lose();
  run = await start();
  expect([localStorage.getItem('tintenkate.works'), await run.readStrict('buch')]).toEqual([library('a', 'b'), book('eins')]);
  lose();
  await start();
  expect(localStorage.getItem('tintenkate.works')).toBe(library('a', 'b'));
  // Three more rounds push the catalogue with the old note out of both slots. The keeper spares a
  // piece that a catalogue set aside still names, so "Watt" must be left in one file.
  for (const note of ['Siel', 'Deich', 'Koog']) await run.writeStrict('notiz', note).then(run.flush);
  expect(filesWith('Watt')).toHaveLength(1);
});

test('an older profile put back beside a newer copy brings no old book back, and nothing of it is thrown away', async () => {
  let run = await startWithBook();
  run.writeText('tintenkate.works', library('a', 'neu'));
  await run.flush();
  wipeBoth();
  wipeTexts({ 'tintenkate.works': JSON.stringify([{ id: 'a', updatedAt: 5 }, { id: 'alt' }]), 'tintenkate.codex.alt': 'Anna' });
  // Both puts run, as the first returns a truthy request. The copy knows a different state of
  // "buch" and has never seen "alte Notiz".
  await run.transactUnguarded('readwrite', '', store => store.put(book('null'), 'buch') && store.put('Deich', 'alte Notiz'));
  run = await start();
  expect([await run.readStrict('buch'), await run.readStrict('alte Notiz')]).toEqual([book('eins'), 'Deich']);
  // Books from the copy come first, followed by the one that just the old profile had. "a" appears
  // once although both lists contain it.
  expect(JSON.parse(localStorage.getItem('tintenkate.works')!).map(({ id }: { id: string }) => id)).toEqual(['a', 'neu', 'alt']);
  expect(localStorage.getItem('tintenkate.codex.alt')).toBe('Anna');
  // The state that was replaced is kept under a key with this prefix that ends in the original
  // key, so the old text of the book can still be read.
  const [replaced] = await run.keysStrict('tintenkate.repairBackup.').then(keys => keys.filter(key => key.endsWith('.buch')));
  expect(await run.readStrict(replaced!)).toEqual(book('null'));
});

test('a damaged picture or file costs nothing but itself, and the author is told which it was', async () => {
  let run = await startWithBook();
  const pictures = ['B', 'C'].map(sign => `data:image/png;base64,${sign.repeat(150_000)}`);
  await run.writeStrict('buch', { blocks: [{ text: 'eins' }, ...pictures.map(src => ({ src }))] });
  const files = ['Karte', 'Akte'].map(name => ({ name: `${name}.pdf`, blob: new Blob([name.repeat(5)], { type: 'x/y' }) }));
  await run.writeStrict('recherche', files).then(run.flush);
  // "KarteKarte" occurs in the repeated content but not in the name "Karte.pdf", so the file's
  // bytes are spoiled and the record that describes it stays whole.
  for (const file of [...filesWith('CCCC'), ...filesWith('KarteKarte')]) writeFileSync(file, '');
  wipeBoth();
  run = await start();
  const { blocks } = (await run.readStrict('buch')) as { blocks: unknown[] };
  // The block keeps its place with a short substitute image, so the text and the other picture are
  // unaffected. A file likewise stays in the list, with empty content.
  expect(blocks).toEqual([{ text: 'eins' }, { src: pictures[0] }, { src: expect.stringMatching(/^data:image\/png;base64,.{50,300}$/) }]);
  const research = (await run.readStrict('recherche')) as typeof files;
  expect(await Promise.all(research.map(({ blob }) => blob.text()))).toEqual(['', 'Akte'.repeat(5)]);
  // Pictures are counted by themselves: the damaged one is the third block but "Bild 2".
  expect(run.told.flatMap(({ spoilt = [] }) => spoilt)).toEqual([
    { key: 'buch', what: 'Bild 2' },
    { key: 'recherche', what: 'Datei „Karte.pdf“' },
  ]);
});

test('planning of which the copy has only an earlier state, or none, is never reported as simply back', async () => {
  let run = await startWithBook();
  const text = (word: string) => word.repeat(100);
  for (const word of ['Anna', 'Bert']) {
    run.writeText('tintenkate.codex.a', text(word));
    run.writeText('tintenkate.timeline.a', text(`${word} kommt`));
    await run.flush();
  }
  // "Bert" hits the newest state of both entries, "Anna kommt" the earlier timeline as well. What
  // is left is the earlier codex, so that one is reported as older and the timeline as lost.
  for (const file of [...filesWith('Bert'), ...filesWith('Anna kommt')]) writeFileSync(file, '');
  wipeBoth();
  run = await start();
  expect(localStorage.getItem('tintenkate.codex.a')).toBe(text('Anna'));
  const older = { older: ['tintenkate.codex.a'], olderAt: expect.any(Number) };
  expect(run.told).toEqual([{ at: expect.any(Number), ...older, lost: ['tintenkate.timeline.a'] }]);
});

test('a healthy run writes damaged files of the copy anew, also for books that nobody touches any more', async () => {
  let run = await startWithBook();
  for (const file of files()) writeFileSync(file, '');
  run = await start();
  // No value has changed since the last round, so an ordinary flush would have no cause to write
  // these pieces. The inspection has to find the damage first.
  await run.inspect();
  await run.flush();
  wipeBoth();
  run = await start();
  expect([await run.readStrict('buch'), localStorage.getItem('tintenkate.works')]).toEqual([book('eins'), library('a')]);
  // No `older` and no `lost`: the pieces were renewed from the intact stores before the wipe.
  expect(run.told).toEqual([{ at: expect.any(Number), lost: [] }]);
});

test('without any catalogue an empty store is no first start: the author learns where the files lie', async () => {
  await startWithBook();
  for (const slot of ['a', 'b']) writeFileSync(path.join(folder(), `verzeichnis-${slot}.json`), '');
  wipeBoth();
  const [{ unreadable }] = (await start()).told as [Recovery];
  // The keeper has moved the whole folder, so the pieces lie under the reported path. The place of
  // the copy is empty afterwards, and the next start counts as a first one without a message.
  expect(readdirSync(path.join(unreadable!, 'teile')).length).toBeGreaterThan(0);
  expect((await start()).told).toEqual([]);
});

test('the keeper takes no name that is a path, no bytes under a wrong name and no change from another store', async () => {
  const { keeper } = await startWithBook();
  await expect(keeper.getPiece('../verzeichnis-a.json')).rejects.toThrow('Ungültig');
  // Sixty-four zeros have the form of a piece's name, so it is the comparison with the digest of
  // the bytes that must refuse them.
  await expect(keeper.putPiece('0'.repeat(64), Uint8Array.of(1))).rejects.toThrow('beschädigt');
  // Round 99 is higher than the one held, which leaves the foreign id as the reason for the
  // refusal.
  await expect(keeper.commit({ id: 'fremd', round: 99, entries: [] })).rejects.toThrow('anderen Stand');
});
