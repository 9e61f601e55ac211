/*
 * Runs `WorkListStore` against an IndexedDB in memory and compares what a list hands out with what
 * is stored under its key. Each test has a key of its own, since the database outlives the single
 * test. Failures are forced by a value that can't be cloned and by a `get` that throws.
 */
import 'fake-indexeddb/auto';
import { expect, test, vi } from 'vitest';
import { dbGet, dbSet, keysStrict } from './indexed-store';
import { WorkListStore } from './work-list';

const isText = (value: unknown): value is string => typeof value === 'string';
const listOf = (name: string) => new WorkListStore({ key: workId => `${name}.${workId}`, isItem: isText }).of('w');

test('two changes at once both arrive, and a refused one leaves the stored list alone', async () => {
  const notes = listOf('tintenkate.test');
  await Promise.all([notes.change(list => [...list, 'a']), notes.change(list => [...list, 'b'])]);
  expect(await notes.read()).toEqual(['a', 'b']);

  vi.spyOn(console, 'error').mockImplementation(() => {});
  // IndexedDB can't clone a function, so the write fails after the change has run. The next change
  // shows that a rejected turn doesn't hold up the queue.
  await expect(notes.change(() => [(() => {}) as unknown as string])).rejects.toThrow();
  expect(await dbGet('tintenkate.test.w')).toEqual(['a', 'b']);
  await notes.change(list => [...list, 'c']);
  expect(await notes.read()).toEqual(['a', 'b', 'c']);
});

test('a read that fails is no empty list: nothing is written over what is there', async () => {
  const notes = listOf('tintenkate.test2');
  await dbSet('tintenkate.test2.w', ['a']);
  const get = vi.spyOn(IDBObjectStore.prototype, 'get').mockImplementation(() => {
    throw new Error('Lesefehler');
  });
  await expect(notes.change(() => ['neu'])).rejects.toThrow();
  // The real `get` has to be back before the list can be read again.
  get.mockRestore();
  expect(await notes.read()).toEqual(['a']);
});

test('what is no item of the list is put aside before a change takes its place', async () => {
  const notes = listOf('tintenkate.test3');
  await dbSet('tintenkate.test3.w', ['a', { text: 'von früher' }]);
  await notes.change(list => [...list, 'b']);
  expect(await notes.read()).toEqual(['a', 'b']);
  const [aside] = await keysStrict('tintenkate.test3.w.unlesbar.');
  expect(await dbGet(aside!)).toEqual(['a', { text: 'von früher' }]);
  await notes.change(list => [...list, 'c']);
  // The first change left only texts in the list, so the second finds nothing to put aside.
  expect(await keysStrict('tintenkate.test3.w.unlesbar.')).toEqual([aside]);
});
