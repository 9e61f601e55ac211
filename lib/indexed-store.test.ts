import { IDBFactory, IDBObjectStore } from 'fake-indexeddb';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import 'fake-indexeddb/auto';
import { dbDelete, dbGet, dbSet, keysStrict, readStrict } from './indexed-store';

const silence = () => vi.spyOn(console, 'error').mockImplementation(() => {});

beforeEach(() => {
  vi.stubGlobal('indexedDB', new IDBFactory());
});
afterEach(() => {
  vi.restoreAllMocks();
  vi.unstubAllGlobals();
});

test('a value comes back as it was stored, a missing key and a deleted one give null', async () => {
  const value = { list: [1, 'ä', null], nested: { yes: true } };
  expect(await dbGet('a')).toBeNull();
  expect(await dbSet('a', value)).toBe(true);
  expect(await dbGet('a')).toEqual(value);
  expect(await dbSet('b', null)).toBe(true);
  expect(await dbGet('b')).toBeNull();
  expect(await keysStrict('a')).toEqual(['a']);
  expect(await dbDelete('a')).toBe(true);
  expect(await dbDelete('a')).toBe(true);
  expect(await readStrict('a')).toBeNull();
});

test('a refused write answers false and leaves the earlier value in place', async () => {
  const logged = silence();
  await dbSet('a', 'alt');
  expect(await dbSet('a', () => 'cannot be stored')).toBe(false);
  expect(logged).toHaveBeenCalledOnce();
  expect(await dbGet('a')).toBe('alt');
});

test('a write that was accepted but then aborted, as with a full disk, is no success', async () => {
  silence();
  await dbSet('a', 'alt');
  const put = IDBObjectStore.prototype.put;
  vi.spyOn(IDBObjectStore.prototype, 'put').mockImplementation(function (this: IDBObjectStore, ...args) {
    const request = put.apply(this, args);
    request.addEventListener('success', () => this.transaction.abort());
    return request;
  });
  expect(await dbSet('a', 'neu')).toBe(false);
  expect(await dbGet('a')).toBe('alt');
});

test('a store that cannot be opened: the strict read fails, the published one looks into the key-value store', async () => {
  const texts: Record<string, string> = { list: '[1,2]', text: 'kein JSON' };
  vi.stubGlobal('localStorage', { getItem: (key: string) => texts[key] ?? null });
  vi.stubGlobal('indexedDB', {
    open() {
      throw new Error('gesperrt');
    },
  });
  await expect(readStrict('list')).rejects.toThrow('gesperrt');
  expect(await Promise.all(['list', 'text', 'nichts'].map(dbGet))).toEqual([[1, 2], 'kein JSON', null]);
});
