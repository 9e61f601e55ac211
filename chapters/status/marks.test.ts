/*
 * Runs the marks against a fake `localStorage`: a plain object that the tests also read and change
 * directly. Marks of the open work lie in keys by position, and each work has a record besides.
 * The tests switch works, cut writes off midway and reorder chapters, then compare keys and marks.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { followActiveWork, type MarkKind, readMarks, setMark } from './marks';

let entries: Record<string, string>;
/** After this many more writes nothing reaches the store, as after a crash. */
let writesLeft: number;

beforeEach(() => {
  writesLeft = Number.POSITIVE_INFINITY;
  // The methods sit on the prototype, so `Object.entries` lists stored keys only.
  entries = Object.create({
    getItem: (key: string) => entries[key] ?? null,
    // Removals use up the same allowance as writes; once it is spent, both do nothing.
    setItem: (key: string, value: string) => writesLeft-- > 0 && Object.assign(entries, { [key]: value }),
    removeItem: (key: string) => writesLeft-- > 0 && delete entries[key],
  });
  vi.stubGlobal('localStorage', entries);
});
afterEach(() => vi.unstubAllGlobals());

/**
 * Sets the id directly, so even with no writes left the other work counts as open.
 */
function open(workId: string) {
  entries['tintenkate.activeWorkId'] = workId;
  followActiveWork();
}

/** Five chapters, or those with these letters. */
const book = (letters = 'abcde') => [...letters].map(letter => ({ id: letter, bodyId: '', title: letter.toUpperCase() }));
const mark = (workId: string, kind: MarkKind, position: number, value: string) => setMark(workId, kind, book(), position, value);

/**
 * Shows the mark keys without their 11 characters `tintenkate.`; the records don't match the
 * pattern.
 */
const inKeys = () => Object.entries(entries).flatMap(([key, value]) => (/\.(state|pov)\./.test(key) ? `${key.slice(11)}=${value}` : []));

test('marks from before there were records go to the open work, and no other book shows them', () => {
  Object.assign(entries, { 'tintenkate.state.2': 'done', 'tintenkate.pov.0': 'Ilse' });
  open('a');
  entries['tintenkate.pov.1'] = 'Jonte';
  open('b');
  expect(inKeys()).toEqual([]);
  mark('b', 'state', 2, 'idea');
  expect(inKeys()).toEqual(['state.2=idea']);
  open('a');
  expect(inKeys().sort()).toEqual(['pov.0=Ilse', 'pov.1=Jonte', 'state.2=done']);
});

test.each([0, 1, 2, 3, 4, 5])('a crash after %i writes of a switch mixes up nothing, whichever work opens next', writes => {
  open('b');
  mark('b', 'pov', 0, 'Marit');
  mark('b', 'state', 4, 'idea');
  open('a');
  mark('a', 'pov', 0, 'Ilse');
  mark('a', 'state', 1, 'done');
  writesLeft = writes;
  open('b');
  writesLeft = Number.POSITIVE_INFINITY;
  const wanted = { a: { state: { 1: 'done' }, pov: { 0: 'Ilse' } }, b: { state: { 4: 'idea' }, pov: { 0: 'Marit' } } };
  // Odd counts reopen the work that was left first, even ones the work that was being opened.
  for (const workId of writes % 2 ? (['a', 'b'] as const) : (['b', 'a'] as const)) {
    open(workId);
    expect(readMarks(book())).toEqual(wanted[workId]);
    // Each work has two marks, so a third key would be left over from the other.
    expect(inKeys()).toHaveLength(2);
  }
});

test('a restored record goes before the keys, and a deleted one does not come back', () => {
  open('a');
  mark('a', 'state', 0, 'done');
  // Only `1: 'review'` is usable: `x` is no position, 7 no text, and `pov` an empty list.
  entries['tintenkate.chapterMarks.a'] = JSON.stringify({ state: { 1: 'review', x: 'done', 2: 7 }, pov: [] });
  open('a');
  expect(inKeys()).toEqual(['state.1=review']);
  delete entries['tintenkate.chapterMarks.a'];
  open('b');
  expect(entries['tintenkate.chapterMarks.a']).toBeUndefined();
  expect(inKeys()).toEqual([]);
});

test('marks follow their chapters into the keys, across a restart and a change by an earlier version', () => {
  open('a');
  mark('a', 'state', 1, 'review');
  mark('a', 'pov', 3, 'Ilse');
  expect(readMarks(book('bxacd'))).toEqual({ state: { 0: 'review' }, pov: { 4: 'Ilse' } });
  expect(inKeys().sort()).toEqual(['pov.4=Ilse', 'state.0=review']);
  // Written past `setMark`, so the next read takes marks by position: `review` stays at 0, where x
  // now stands instead of b.
  entries['tintenkate.state.2'] = 'done';
  open('a');
  expect(readMarks(book('xbacd')).state).toEqual({ 0: 'review', 2: 'done' });
  // The `done` of a moves from 2 to 0; x is gone, and its `review` waits at 4, behind the four
  // chapters.
  expect(readMarks(book('abcd')).state).toEqual({ 0: 'done', 4: 'review' });
});
