// @vitest-environment jsdom
import { IDBFactory } from 'fake-indexeddb';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import 'fake-indexeddb/auto';
import { dbSet, keysStrict, readStrict } from '../../../lib/store/indexed-store';
import type { ManuscriptBlock, ManuscriptModel } from '../records';
import { detectCopies } from './detect-copies';
import { installStartRepair } from './start-repair';

/**
 * Texts repeat after `length` blocks while ids run on, so copies differ in nothing but their ids,
 * which the comparison passes over.
 */
const book = (length: number, copies: number): ManuscriptBlock[] =>
  Array.from({ length: length * copies }, (_, index) => ({
    id: `b${index}`,
    type: 'paragraph',
    runs: [{ text: `Satz ${index % length}`, marks: {} }],
  }));
const model = (blocks: ManuscriptBlock[]): ManuscriptModel => ({
  version: 1,
  workId: 'w',
  revision: 7,
  updatedAt: 5,
  reason: 'edit',
  blocks,
});
const stored = async () => (await readStrict('tintenkate.manuscriptModel.w')) as ManuscriptModel;

/** Starts the window anew; `answer` is what the author says. */
async function start(answer: () => boolean) {
  const confirm = vi.spyOn(window, 'confirm').mockImplementation(answer);
  const alert = vi.spyOn(window, 'alert').mockImplementation(() => {});
  // The spies may already carry calls from an earlier start in the same test; only those of this
  // start are to be returned.
  confirm.mockClear();
  alert.mockClear();
  // Cleared so that the promise awaited below belongs to this start and not to the one before.
  window.TintenkateRepairReady = undefined;
  installStartRepair();
  await window.TintenkateRepairReady;
  expect(window.TintenkateRepairBusy).toBe(false);
  return { questions: confirm.mock.calls.map(([text]) => String(text)), notices: alert.mock.calls.map(([text]) => String(text)) };
}

beforeEach(() => {
  vi.stubGlobal('indexedDB', new IDBFactory());
  localStorage.clear();
  vi.spyOn(console, 'error').mockImplementation(() => {});
});
afterEach(() => {
  vi.restoreAllMocks();
  vi.unstubAllGlobals();
});

// Halving explains the results. 80 blocks go to 40 and 20, which is below 32, so the factor is 4.
// 120 go to 60, but then block 0 says "Satz 0" and block 30 "Satz 10", so it stops at factor 2. 60
// blocks fail at that same comparison and stay one book. In the last case blocks 5 and 25 share
// their text but not their marks.
test.each([
  ['four copies', book(20, 4), { length: 20, factor: 4 }],
  ['six copies are two of three', book(20, 6), { length: 60, factor: 2 }],
  ['too short to judge', book(15, 2), { length: 30, factor: 1 }],
  ['three copies', book(20, 3), { length: 60, factor: 1 }],
  [
    'one bold word apart',
    book(20, 2).map((block, index) => (index === 25 ? { ...block, runs: [{ text: 'Satz 5', marks: { bold: true as const } }] } : block)),
    { length: 40, factor: 1 },
  ],
] as const)('copies are found exactly: %s', async (_, blocks, expected) => {
  expect(await detectCopies(blocks)).toEqual(expected);
});

test('a multiplied book is cut to one copy after a complete backup', async () => {
  await dbSet('tintenkate.manuscriptModel.w', model(book(20, 4)));
  await dbSet('work_data_w', { id: 'w', pages: ['alt'], genre: 'Roman' });
  localStorage.setItem('tintenkate.works', JSON.stringify([{ id: 'w', title: 'Mein Buch', wordCount: 9 }]));
  const { questions } = await start(() => {
    // The library changes while the question is open.
    const works = JSON.parse(localStorage.getItem('tintenkate.works')!);
    // The added work must survive, so the repair may not write back a list that it read before
    // asking.
    localStorage.setItem('tintenkate.works', JSON.stringify([...works, { id: 'neu', title: 'Neues Werk' }]));
    return true;
  });
  expect(questions).toHaveLength(1);
  expect(questions[0]).toMatch(/„Mein Buch“.*4 identischen Kopien.*vorher: 80.*Nachher: 20/s);
  // One above the 7 that was stored, so the shortened book counts as the newer revision.
  expect(await stored()).toMatchObject({ revision: 8, reason: 'duplicate-book-repair' });
  expect((await stored()).blocks).toEqual(book(20, 4).slice(0, 20));
  // The pages are made anew from the remaining blocks, while other members such as the genre stay.
  expect(await readStrict('work_data_w')).toMatchObject({ genre: 'Roman', pages: [expect.stringContaining('Satz 19')] });
  const works = JSON.parse(localStorage.getItem('tintenkate.works')!);
  expect(works).toEqual([expect.objectContaining({ id: 'w', pages: expect.any(Array) }), { id: 'neu', title: 'Neues Werk' }]);
  // The old count belonged to the multiplied book and must not remain.
  expect(works[0].wordCount).toBeUndefined();
  const [backup] = await keysStrict('tintenkate.repairBackup.');
  // The backup holds the model with all 80 blocks, as it was before the cut.
  expect(await readStrict(backup!)).toMatchObject({ factor: 4, entries: { 'tintenkate.manuscriptModel.w': model(book(20, 4)) } });
  expect(await start(() => true)).toEqual({ questions: [], notices: [] });
});

test('a declined proposal changes nothing and is made again at the next start', async () => {
  await dbSet('tintenkate.manuscriptModel.w', model(book(20, 2)));
  expect((await start(() => false)).questions).toHaveLength(1);
  expect(await stored()).toEqual(model(book(20, 2)));
  // A refusal must not be remembered as a finished scan, or this second question would not come.
  expect((await start(() => false)).questions).toHaveLength(1);
});

test('a book that was written meanwhile is left alone', async () => {
  await dbSet('tintenkate.manuscriptModel.w', model(book(20, 2)));
  const written = { ...model(book(20, 2)), revision: 9 };
  let write: Promise<boolean> | undefined;
  const { notices } = await start(() => {
    // Started but not awaited while the question is open, so the stored book changes between the
    // scan and the repair's own write. Revision 9 must win over the cut copy.
    write = dbSet('tintenkate.manuscriptModel.w', written);
    return true;
  });
  await write;
  expect(notices[0]).toContain('Daten haben sich verändert');
  expect(await stored()).toEqual(written);
  // Without the mark, a later start can look at the book again.
  expect(localStorage.getItem('tintenkate.repairScanDone.v1')).toBeNull();
});

test('the first start of all creates no store', async () => {
  await start(() => true);
  // Merely opening a database would create it, so the repair has to find out that there is none
  // without opening one.
  expect(await indexedDB.databases()).toEqual([]);
  expect(localStorage.getItem('tintenkate.repairScanDone.v1')).toBeNull();
});
