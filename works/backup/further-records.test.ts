// @vitest-environment jsdom
import 'fake-indexeddb/auto';
import { Blob as CloneableBlob } from 'node:buffer';
import { expect, test, vi } from 'vitest';
import { writeTogether } from '../../lib/store/indexed-store';
import { furtherEntries, isSound, readFurther } from './further-records';

vi.stubGlobal('Blob', CloneableBlob);
vi.mock('./data-address', async original => ({
  ...(await original<object>()),
  dataAddress: async (file: Blob) => `data:;base64,${btoa(await file.text())}`,
}));

const line = (project: string, store: 'key-value' | 'indexed', family?: true) =>
  ({ name: project, holds: project, project, store, family, key: (id: string) => `${project}.${id}` }) as Parameters<typeof isSound>[0];
const lines = [line('text', 'key-value'), line('json', 'key-value'), line('none', 'key-value'), line('parts', 'indexed', true)];

test('a room that names a member gets its record back under the new id, whatever form it has', async () => {
  localStorage.setItem('text.a', '{"halb');
  localStorage.setItem('json.a', '{"x":[1,"zwei"]}');
  await writeTogether([
    ['parts.a.1', [{ file: new Blob(['Ton'], { type: 'audio/wav' }) }]],
    ['parts.ab.1', 'eines anderen Werks'],
    ['parts.b.alt', 'wird ersetzt'],
  ]);
  const file = JSON.parse(JSON.stringify(await readFurther('a', lines)));
  expect(lines.every(each => isSound(each, file[each.project]))).toBe(true);
  const { small, bulky } = await furtherEntries('b', file, lines);
  expect(Object.fromEntries(small)).toEqual({ 'text.b': '{"halb', 'json.b': '{"x":[1,"zwei"]}', 'none.b': null });
  expect([...bulky.keys()]).toEqual(['parts.b.alt', 'parts.b.1']);
  expect(bulky.get('parts.b.alt')).toBe(null);
  const [{ file: sound }] = bulky.get('parts.b.1') as [{ file: Blob }];
  expect([sound.type, await sound.text()]).toEqual(['audio/wav', 'Ton']);
});

test('an older file leaves the records alone, and no file writes under the key of another work', async () => {
  expect(await furtherEntries('b', {}, lines)).toEqual({ bulky: new Map(), small: new Map() });
  expect(isSound(lines[3]!, { x: 'für das Werk bx' })).toBe(false);
});
