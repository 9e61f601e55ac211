/*
 * Reads finished export files back and compares them with fixed byte positions and values, then
 * checks which cover project files are taken or refused. The PNG test opens `images/book.png`
 * relative to the working directory, so the run must start where that path exists.
 */
import { readFileSync } from 'node:fs';
import { crc32 } from 'node:zlib';
import { expect, test } from 'vitest';
import { defaults } from '../design/defaults';
import { fileNamesOf } from './file-names';
import { makeRasterPdf } from './pdf';
import { withResolution } from './png-resolution';
import { fileHead, validateCoverProject } from './project-format';

test('every entry of the PDF’s table leads to its object; readers would repair a wrong one silently, a printer’s software may not', async () => {
  const pdf = makeRasterPdf(new Blob([new Uint8Array([255, 216, 0, 255])]), { width: 3743, height: 2550 }, { totalW: 317, totalH: 216 });
  // Latin-1 turns one byte into one character, so positions in the string are byte offsets, even
  // behind the binary JPEG data.
  const text = Buffer.from(await pdf.arrayBuffer()).toString('latin1');
  const offsets = [...text.matchAll(/(\d{10}) 00000 n \n/g)].map(entry => Number(entry[1]));
  // The header has 15 characters but 19 bytes, because the four signs in its second line take two
  // bytes each in UTF-8. The first object is 49 bytes long, hence 68.
  expect(offsets.slice(0, 3)).toEqual([19, 68, 125]);
  expect(offsets.map(offset => text.slice(offset, offset + 7))).toEqual([1, 2, 3, 4, 5].map(number => `${number} 0 obj`));
  expect(text).toContain('/MediaBox [0 0 898.583 612.283]');
  expect(text.endsWith(`startxref\n${text.indexOf('xref\n0 6')}\n%%EOF`)).toBe(true);
});

test('a PNG says how large it is to be printed, in a part that its readers accept', async () => {
  const png = readFileSync('images/book.png');
  const bytes = Buffer.from(await (await withResolution(new Blob([png]), 300)).arrayBuffer());
  expect(bytes.subarray(37, 41).toString()).toBe('pHYs');
  // 300 / 0.0254 rounds to 11811 dots per metre. The checksum covers type and data, bytes 37 to
  // 49, but not the length before them.
  expect([bytes.readUInt32BE(41), bytes[49], crc32(bytes.subarray(37, 50)) === bytes.readUInt32BE(50)]).toEqual([11811, 1, true]);
  expect(bytes.subarray(54).equals(png.subarray(33))).toBe(true);
});

test('file names hold the title and the measures, and nothing that a file system refuses', () => {
  // The PDF is named by the sheet: 2 × 127 + 15 spine + 2 × 3 bleed = 275. The run ` / ` becomes a
  // single hyphen.
  expect(fileNamesOf({ ...defaults, title: '„Der Weg / nach Süden“', trimWidth: 127, trimHeight: 203.2 })).toEqual({
    png: 'Der-Weg-nach-Süden-127x203,2mm-300dpi.png',
    pdf: 'Der-Weg-nach-Süden-druck-275x209,2mm.pdf',
    project: 'Der-Weg-nach-Süden.tintenkate-cover.json',
  });
});

test.each([
  [{ version: '1' }, {}, 'Keine gültige Tintenkate-Coverprojektdatei.'],
  [{}, { image: undefined }, 'Ungültiges Coverbild.'],
  [{}, { image: 'https://example.org/bild.png' }, 'Ungültiges Coverbild.'],
  [{}, { image: 'images/../../geheim.png' }, 'Ungültiges Coverbild.'],
  [{}, { image: 'data:image/png;base64,AA),url(//example.org/x' }, 'Ungültiges Coverbild.'],
  [{}, { elements: [] }, 'Ungültige Textebenen.'],
  [{}, { ornaments: {} }, 'Ungültige Ornamente.'],
  [{}, { title: 1, dpi: null, bleed: '5' }, 'Ungültiger Zahlenwert: bleed'],
  [{}, { font: [], author: null }, 'Ungültiger Textwert: author'],
])('a file with %j and %j is refused by name', (head, state, message) => {
  // Numbers are checked before texts, and within a kind the order of the defaults decides, so the
  // row with a wrong title, dpi and bleed names bleed.
  expect(() => validateCoverProject({ ...fileHead, ...head, state: { image: '', ...state } })).toThrow(new Error(message));
});

test('of a sound file only the known fields are taken', () => {
  const state = { image: 'images/roman.png', title: 'Siel', ornaments: null };
  expect(validateCoverProject({ ...fileHead, state: { ...state, foreign: 1 } })).toEqual({ ...defaults, ...state });
});
