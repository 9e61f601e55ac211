// @vitest-environment jsdom
import 'fake-indexeddb/auto';
import { Blob as NodeBlob } from 'node:buffer';
import { IDBFactory, IDBObjectStore } from 'fake-indexeddb';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { keysStrict, readStrict, writeStrict, writeTogether } from '../../lib/store/indexed-store';
import type { SnapshotRecord } from '../published';
import { addVersion, entriesForVersions, loadSnapshots, readWholeVersions, removeVersion } from './archive';

const key = 'tintenkate.snapshots.a';
const version = (title: string, id = title): SnapshotRecord => ({
  id,
  title,
  pages: [`<p>Text ${title}</p>`],
  fullText: `Text ${title}`,
  wordCount: 2,
  chapter: 'Gesamtes Werk',
  timestamp: 1,
  dateStr: '01.01.2026, 10:00',
});
const [one, two, three] = [version('eins'), version('zwei'), version('drei')];
const texts = async () => (await keysStrict(`${key}.`)).length;
const failing = (method: 'get' | 'put') =>
  vi.spyOn(IDBObjectStore.prototype, method).mockImplementation(() => {
    throw new Error('defekt');
  });

beforeEach(() => {
  vi.stubGlobal('indexedDB', new IDBFactory());
  // The store can't clone the Blobs of jsdom.
  vi.stubGlobal('Blob', NodeBlob);
  vi.stubGlobal('requestAnimationFrame', setTimeout);
  localStorage.clear();
  vi.spyOn(console, 'error').mockImplementation(() => {});
});
afterEach(() => vi.restoreAllMocks());

test('versions saved at the same moment are all kept, their texts apart, and a deleted one takes only its own text along', async () => {
  await Promise.all([one, version('zwei', 'eins'), three].map(each => addVersion('a', each)));
  expect(JSON.stringify(await readStrict(key))).not.toContain('Text ');
  const [newest, middle, oldest] = await loadSnapshots('a');
  await removeVersion('a', middle!.id);
  expect((await readWholeVersions('a')).map(({ fullText }) => fullText)).toEqual([newest, oldest].map(each => `Text ${each!.title}`));
  expect(await texts()).toBe(2);
});

test.each([
  ['indexed', () => writeStrict(key, [two, one])],
  ['key-value', () => localStorage.setItem(key, JSON.stringify([two, one]))],
])('an older list in the %s store reads as before, and is moved only once that was confirmed', async (_, storeOld) => {
  await storeOld();
  const refused = failing('put');
  expect(await readWholeVersions('a')).toEqual([two, one]);
  await expect(addVersion('a', three)).rejects.toThrow();
  refused.mockRestore();
  await addVersion('a', three);
  expect(await readWholeVersions('a')).toEqual([three, two, one]);
  expect([await texts(), localStorage.getItem(key)]).toEqual([3, null]);
});

test('a long version comes back sign for sign', async () => {
  const text = `${'🌊ä'.repeat(120_000)}`;
  const long = { ...one, pages: [text, '<p>Ende</p>'], fullText: text };
  await addVersion('a', long);
  expect(await readWholeVersions('a')).toEqual([long]);
});

test('a list that cannot be read is never replaced', async () => {
  await addVersion('a', one);
  const broken = failing('get');
  await expect(addVersion('a', two)).rejects.toThrow();
  await expect(readWholeVersions('a')).rejects.toThrow();
  broken.mockRestore();
  expect(await readWholeVersions('a')).toEqual([one]);
});

test('the versions of a project file take the place of the present ones, and of no other work’s', async () => {
  await addVersion('a', one);
  await addVersion('a1', one);
  await writeTogether(await entriesForVersions('a', [three, two]));
  expect([await readWholeVersions('a'), await texts(), await readWholeVersions('a1')]).toEqual([[three, two], 2, [one]]);
});

test('versions whose list was lost are found again by their texts, also in a project file', async () => {
  await addVersion('a', one);
  await writeTogether([['tintenkate.snapshots.a', null]]);
  const [found] = await readWholeVersions('a');
  expect(found).toMatchObject({ title: 'Wiedergefundene Fassung', pages: one.pages, fullText: one.fullText, wordCount: 2 });
  await addVersion('a', two);
  expect((await readWholeVersions('a')).map(({ fullText }) => fullText)).toEqual([two.fullText, one.fullText]);
});
