/*
 * Checks which database files are put aside before a start and which stay, using short text files
 * in a temporary profile instead of a real LevelDB. The first test mixes in foreign files after an
 * orderly end; the table after it runs through cases in which nothing may be moved, because the
 * list is empty or no longer matches.
 */
import { cpSync, existsSync, mkdirSync, mkdtempSync, readdirSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { listStores, partMergedStores } from './merged-stores';

let profile: string;
const file = (name: string) => path.join(profile, 'Default/Local Storage/leveldb', name);
const write = (files: Record<string, string>) => {
  for (const [name, text] of Object.entries(files)) writeFileSync(file(name), text);
};
const isThere = (...names: string[]) => names.map(name => existsSync(file(name)));

beforeEach(() => {
  // The profile is a subfolder because its list is written beside it, as 'browser-bestand.json'.
  // Removing the parent afterwards takes both along.
  profile = path.join(mkdtempSync(path.join(tmpdir(), 'daten-')), 'browser');
  mkdirSync(file(''), { recursive: true });
  write({ CURRENT: 'MANIFEST-000004\n', LOG: '10:00', 'MANIFEST-000004': 'a', '000006.log': 'Nebel' });
});
afterEach(() => rmSync(path.dirname(profile), { recursive: true }));

test('of two data folders that were copied together, the copied one keeps its files and no other’s are read', async () => {
  // The four files of the start are listed and stay unchanged, so the two added next count as
  // foreign and move to 'ersetzt'.
  await listStores(profile);
  write({ 'MANIFEST-000010': 'b', '000012.log': 'Watt' });
  await partMergedStores(profile);
  expect(isThere('000006.log', 'MANIFEST-000010', '000012.log')).toEqual([true, false, false]);
  const aside = readdirSync(path.join(profile, 'ersetzt'), { recursive: true }).map(name => path.basename(String(name)));
  expect(aside).toEqual(expect.arrayContaining(['MANIFEST-000010', '000012.log']));
});

// Each run spoils the proof in its own way. For example, '000006.log' grows from 5 to 14
// characters, or another LOG text gives another hash.
test.each<[string, () => unknown]>([
  ['has crashed', () => partMergedStores(profile).then(() => write({ '000013.log': 'Ebbe' }))],
  ['was cut short at its start', () => write({ LOG: '11:00', 'MANIFEST-000007': 'a', '000013.log': '' })],
  ['was one of an earlier version', () => write({ LOG: '11:00', 'MANIFEST-000004': 'ab', '000013.log': 'Ebbe' })],
  ['has filled one log and begun the next', () => write({ '000006.log': 'Nebel und Ebbe', '000013.log': 'Flut' })],
  [
    'came after a mixture that an earlier version had gone on with',
    () => write({ LOG: '11:00', CURRENT: 'MANIFEST-000007\n', 'MANIFEST-000007': 'c', 'MANIFEST-000010': 'b', '000013.log': 'Ebbe' }),
  ],
  [
    'was followed by an earlier profile from a backup',
    async () => {
      cpSync(profile, `${profile}-gestern`, { recursive: true });
      await partMergedStores(profile);
      write({ LOG: '11:00', '000013.log': 'Ebbe' });
      // The old files would match the old list again, but the list lies outside the copied folder
      // and was emptied at the start.
      cpSync(`${profile}-gestern`, profile, { recursive: true });
    },
  ],
])('what the last run has written stays when it %s', async (_, run) => {
  await listStores(profile);
  await run();
  await partMergedStores(profile);
  expect(isThere('000006.log', '000013.log')).toEqual([true, true]);
});
