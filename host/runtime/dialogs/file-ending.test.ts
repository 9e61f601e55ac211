import { mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { expect, test } from 'vitest';
import { withEnding } from './file-ending';

const project = [
  { name: 'Projekt', extensions: ['tintenkate'] },
  { name: 'JSON', extensions: ['json'] },
];

test.each([
  ['Mondblut', 'Mondblut.tintenkate'],
  ['Mondblut 28.12.2026', 'Mondblut 28.12.2026.tintenkate'],
  ['Mein Buch 2.0', 'Mein Buch 2.0.tintenkate'],
  ['Mein Buch.docx', 'Mein Buch.docx.tintenkate'],
  ['Mondblut.Tintenkate', 'Mondblut.Tintenkate'],
  ['Mondblut.json', 'Mondblut.json'],
])('a project saved as “%s” is found again as one', async (typed, file) => {
  expect(await withEnding(typed, { filters: project }, async () => false)).toBe(file);
});

test('a name without offered kinds stays, and no file is replaced unasked under its new ending', async () => {
  const folder = mkdtempSync(path.join(tmpdir(), 'endung-'));
  try {
    const typed = path.join(folder, 'Buch 2.0');
    writeFileSync(`${typed}.tintenkate`, 'alt');
    const save = (mayReplace: boolean, filters = project) => withEnding(typed, { filters }, async () => mayReplace);
    expect([await save(false), await save(true), await save(false, [])]).toEqual([null, `${typed}.tintenkate`, typed]);
  } finally {
    rmSync(folder, { recursive: true });
  }
});
