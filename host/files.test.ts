import {
  existsSync,
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  rmSync,
  statSync,
  symlinkSync,
  truncateSync,
  writeFileSync,
} from 'node:fs';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { replaceFile, validDialogOptions, writable } from './files';
import { fontLibrary } from './fonts';

let folder: string;
beforeEach(() => (folder = mkdtempSync(path.join(tmpdir(), 'dateien-'))));
afterEach(() => rmSync(folder, { recursive: true }));

test('a native dialog hears only what it may be told', () => {
  expect(validDialogOptions(['title'])).toEqual({});
  expect(
    validDialogOptions({
      title: 'x'.repeat(151),
      defaultPath: 'y'.repeat(3000),
      properties: ['openDirectory'],
      filters: [
        { name: '', extensions: ['docx', '*', 'tar.gz', 'a b', 'x'.repeat(16), 7] },
        { extensions: 'pdf' },
        null,
        ...Array(30).fill({ name: 'Text' }),
      ],
    }),
  ).toEqual({
    title: 'x'.repeat(150),
    filters: [
      { name: 'Dateien', extensions: ['docx', '*'] },
      { name: 'Dateien', extensions: [] },
      { name: 'Dateien', extensions: [] },
      ...Array(17).fill({ name: 'Text', extensions: [] }),
    ],
  });
  expect(() => writable({ length: 3 })).toThrow('Ungültiger Dateidatentyp');
  expect(() => writable(new Uint8Array(300 * 1024 * 1024 + 1))).toThrow('Datei übersteigt Sicherheitslimit von 300 MB');
});

test('a write that breaks off leaves the earlier book and no rubbish', async () => {
  const book = path.join(folder, 'Buch.pdf');
  writeFileSync(book, 'die alte Fassung', { mode: 0o600 });
  async function* breaksOff() {
    yield Buffer.from('halb');
    throw new Error('Drucker fort');
  }
  await expect(replaceFile(book, breaksOff())).rejects.toThrow('Drucker fort');
  expect(readFileSync(book, 'utf8')).toBe('die alte Fassung');
  await replaceFile(book, 'die neue Fassung ä');
  expect(readFileSync(book, 'utf8')).toBe('die neue Fassung ä');
  if (process.platform !== 'win32') expect(statSync(book).mode & 0o777).toBe(0o600); // a private file stays private

  if (process.platform !== 'win32') {
    const elsewhere = path.join(mkdtempSync(path.join(tmpdir(), 'cloud-')), 'Buch.pdf');
    writeFileSync(elsewhere, '');
    symlinkSync(elsewhere, path.join(folder, 'Verweis.pdf'));
    await replaceFile(path.join(folder, 'Verweis.pdf'), 'in der Cloud');
    expect(readFileSync(elsewhere, 'utf8')).toBe('in der Cloud');
    rmSync(path.dirname(elsewhere), { recursive: true });
    rmSync(path.join(folder, 'Verweis.pdf'));
  }

  mkdirSync(path.join(folder, 'Ordner/voll'), { recursive: true });
  await expect(replaceFile(path.join(folder, 'Ordner'), 'x')).rejects.toThrow();
  expect(readdirSync(folder).sort()).toEqual(['Buch.pdf', 'Ordner']);
});

test('the font library lists and reads plain TrueType files of its two folders and nothing else', async () => {
  const folders = { projekt: path.join(folder, 'programm'), eigene: path.join(folder, 'eigene') };
  mkdirSync(folders.projekt);
  for (const name of ['Zeder.ttf', 'Ähre.TTF', 'leer.ttf', 'riesig.ttf', 'schrift.ttf.txt', 'schrift.otf'])
    writeFileSync(path.join(folders.projekt, name), 'T');
  truncateSync(path.join(folders.projekt, 'leer.ttf'), 0);
  truncateSync(path.join(folders.projekt, 'riesig.ttf'), 15 * 1024 * 1024 + 1);
  symlinkSync('/etc/hostname', path.join(folders.projekt, 'link.ttf'));
  const opened: string[] = [];
  const fonts = fontLibrary(folders, async name => void opened.push(name));

  expect(await fonts.openFolder()).toBe(true);
  expect([opened, existsSync(folders.eigene)]).toEqual([[folders.eigene], true]);
  writeFileSync(path.join(folders.eigene, 'Zeder.ttf'), 'eigene');
  expect((await fonts.list()).map(font => `${font.source}/${font.filename}`)).toEqual([
    'projekt/Ähre.TTF',
    'projekt/leer.ttf',
    'projekt/riesig.ttf',
    'projekt/Zeder.ttf',
    'eigene/Zeder.ttf',
  ]);
  expect(await fonts.read('eigene', 'Zeder.ttf')).toBe(Buffer.from('eigene').toString('base64'));
  for (const name of ['leer.ttf', 'riesig.ttf', 'link.ttf'])
    await expect(fonts.read('projekt', name)).rejects.toThrow('nicht zulässig oder zu groß');
  for (const [source, name] of [
    ['programm', 'Zeder.ttf'],
    ['projekt', '../eigene/Zeder.ttf'],
    ['projekt', 'c:Zeder.ttf'],
    ['projekt', `${'x'.repeat(181)}.ttf`],
    ['__proto__', 'Zeder.ttf'],
  ])
    await expect(fonts.read(source, name)).rejects.toThrow('Ungültiger Name oder Ort der Schriftdatei.');
});
