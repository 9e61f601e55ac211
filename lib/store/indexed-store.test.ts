import { IDBFactory, IDBObjectStore } from 'fake-indexeddb';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import 'fake-indexeddb/auto';
import { dbDelete, dbGet, dbSet, keysStrict, readStrict, transact, writeTogether } from './indexed-store';
import { LongText } from './long-text';
import { putInPictures, takeOutPictures } from './stored-pictures';

const silence = () => vi.spyOn(console, 'error').mockImplementation(() => {});

beforeEach(() => {
  vi.stubGlobal('indexedDB', new IDBFactory());
});
afterEach(() => {
  vi.restoreAllMocks();
  vi.unstubAllGlobals();
});

test('a write that is aborted while its requests wait is refused with the reason, and throws nowhere else', async () => {
  const aborted = transact('readwrite', 'Abgebrochen', store => {
    store.put('a', 'eins').onsuccess = () => store.transaction.abort();
    store.put('b', 'zwei');
    return store.put('c', 'drei');
  });
  await expect(aborted).rejects.toThrow('Abgebrochen');
  expect(await dbGet('eins')).toBe(null);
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

test('values that belong together are stored all or none', async () => {
  await writeTogether([
    ['a', 1],
    ['b', 2],
  ]);
  const refused = writeTogether([
    ['a', 'neu'],
    ['b', null],
    ['c', () => 'cannot be stored'],
  ]);
  await expect(refused).rejects.toThrow();
  expect([await dbGet('a'), await dbGet('b')]).toEqual([1, 2]);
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

test('a text that its photos make too long is read in parts, and written back without writing them anew', () => {
  const photos = ['A', 'B'].map(sign => `data:image/png;base64,${sign.repeat(120_000)}`);
  const text = `<p>eins</p>${photos.map(src => `<img src="${src}">`).join('<p>zwei</p>')}`;
  const { value, pictures } = takeOutPictures('a', { pages: [text, '<p>kurz</p>'] });
  const read = putInPictures('a', value, pictures, 200_000) as { pages: [LongText, string] };
  expect([read.pages[0] instanceof LongText, String(read.pages[0]) === text, read.pages[1]]).toEqual([true, true, '<p>kurz</p>']);
  expect(takeOutPictures('a', read)).toEqual({ value, pictures });
});

test('large pictures are written once, whatever else is saved around them, and go with what held them', async () => {
  const picture = (sign: string) => `data:image/png;base64,${sign.repeat(120_000)}`;
  const book = (text: string, ...pictures: string[]) => ({
    text,
    blocks: pictures.map(src => ({ type: 'image', src })),
    page: `<p>${text}</p>${pictures.map(src => `<img src="${src}" alt="x">`).join('')}<p>Ende</p>`,
  });
  const put = vi.spyOn(IDBObjectStore.prototype, 'put');
  const written = () => put.mock.calls.splice(0).reduce((sum, [value]) => sum + JSON.stringify(value).length, 0);

  await dbSet('a', book('eins', picture('A'), picture('B')));
  expect(written()).toBeLessThan(250_000);
  await dbSet('a', book('zwei', picture('A'), picture('B')));
  expect(written()).toBeLessThan(1000);
  expect(await dbGet('a')).toEqual(book('zwei', picture('A'), picture('B')));
  expect(await readStrict('a')).toEqual(book('zwei', picture('A'), picture('B')));
  expect(await keysStrict()).toEqual(['a']);
  const reopened = (await readStrict('a')) as ReturnType<typeof book>;
  await dbSet('a', { ...reopened, text: 'neu' });
  expect(written()).toBeLessThan(1000);

  // The sheet gives its blocks one by one; only the changed one is a new object.
  const sheet = [picture('A'), picture('B')].map(src => ({ html: `<img src="${src}">` }));
  await dbSet('a', [new LongText(sheet)]);
  put.mockClear();
  await dbSet('a', [new LongText([{ html: '<p>neu</p>' }, ...sheet])]);
  expect(written()).toBeLessThan(1000);
  expect(await readStrict('a')).toEqual([`<p>neu</p>${sheet.map(block => block.html).join('')}`]);

  await dbSet('a', book('drei', picture('B')));
  expect(await readStrict('a')).toEqual(book('drei', picture('B')));
  // A copy elsewhere has its own pictures, so that neither depends on the other.
  await dbSet('b', await readStrict('a'));
  await dbDelete('a');
  expect(await readStrict('b')).toEqual(book('drei', picture('B')));
  await dbDelete('b');
  const left = await transact('readonly', '', store => store.count());
  expect(left).toBe(0);
});
