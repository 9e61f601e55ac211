// @vitest-environment jsdom
import 'fake-indexeddb/auto';
import { Blob as CloneableBlob } from 'node:buffer';
import { expect, test, vi } from 'vitest';
import { writeTogether } from '../../lib/store/indexed-store';
import { readProjectRecords } from './bundle';
import { missingText } from './bundle-file';

vi.stubGlobal('Blob', CloneableBlob);
vi.mock('./data-address', () => ({ dataAddress: async (file: Blob) => `data:;base64,${btoa(await file.text())}` }));

const file = (id: string, size: number) => ({
  id,
  type: 'file',
  title: id,
  name: id,
  mime: '',
  size,
  addedAt: 1,
  blob: new Blob(['x'.repeat(size)]),
});
const version = (id: string, length: number) => ({ id, title: id, pages: [`<p>${'x'.repeat(length)}</p>`], fullText: '' });

test('what would make a file too large to be read again is left out by name, the text never', async () => {
  await writeTogether([
    ['tintenkate.research.a', [file('Scan', 30_000), file('Skizze', 3000), { id: 'n', type: 'note', text: 'Watt' }]],
    ['tintenkate.snapshots.a', [version('Neu', 2000), version('Lang', 50_000), version('Alt', 2000)]],
  ]);
  const records = await readProjectRecords('a', ['<p>Text</p>'], 40_000);
  expect(records.snapshots.map(({ title }) => title)).toEqual(['Neu', 'Alt']);
  expect(records.research.map(item => [item.id, 'content' in item])).toEqual([
    ['Scan', false],
    ['Skizze', true],
    ['n', false],
  ]);
  expect(JSON.stringify(records).length).toBeLessThan(40_000);
  expect(missingText({ data: records })).toContain('Es fehlen:\n– Fassung „Lang“\n– Recherche „Scan“\n');
  expect(missingText({ data: await readProjectRecords('a', []) })).toBe('');
  const besideLong = await readProjectRecords('a', ['x'.repeat(50_000)], 40_000);
  expect([besideLong.snapshots.length, besideLong.research.length, besideLong.missing?.length]).toEqual([1, 3, 4]);
});
