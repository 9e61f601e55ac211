// @vitest-environment jsdom
import 'fake-indexeddb/auto';
import { IDBFactory } from 'fake-indexeddb';
import { beforeEach, expect, test, vi } from 'vitest';
import { dbSet } from '../../lib/store/indexed-store';
import { idForNew } from './id-for-new';

beforeEach(() => {
  globalThis.indexedDB = new IDBFactory();
  localStorage.clear();
  const startContent = { work: { id: 'work_1' }, data: { pages: ['<p>Willkommen</p>'] } };
  vi.stubGlobal('fetch', async () => new Response(JSON.stringify(startContent)));
});

const id = 'work_1700000000000_a1b2c3';
const nothing = () => {};

test.each<[string, string, () => unknown, string]>([
  ['a work that this machine has never had keeps its id', id, nothing, id],
  ['also after a first attempt that was refused', id, () => dbSet(`tintenkate.journal.tintenkate.timeline.${id}`, { value: null }), id],
  ['one in the library does not', id, () => localStorage.setItem('tintenkate.works', JSON.stringify([{ id }])), 'work_7'],
  ['nor one of which a manuscript is left', id, () => dbSet(`tintenkate.manuscriptModel.${id}`, { blocks: [] }), 'work_7'],
  ['nor one of which only the vault is left', id, () => dbSet(`tintenkate.vault.${id}`, []), 'work_7'],
  ['nor one with a setting of its own', id, () => localStorage.setItem(`tintenkate.bookmatter.${id}.v1`, '{}'), 'work_7'],
  [
    'nor one whose deletion is still noted',
    id,
    () => dbSet(`tintenkate.secondCopy.changed.work_data_${id}`, { isRemoval: true }),
    'work_7',
  ],
  ['nor the welcome work', 'work_1', nothing, 'work_7'],
  ['nor a work without an id', 'default', nothing, 'work_7'],
  ['nor what would lead into other keys', 'work_1.v1', nothing, 'work_7'],
])('%s', async (_, given, prepare, expected) => {
  await prepare();
  expect(await idForNew(given, 7)).toBe(expected);
});
