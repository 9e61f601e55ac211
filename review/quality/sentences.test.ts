/*
 * Checks how German text is divided, both with the platform's segmenter and without it. The rows
 * cover abbreviations, line breaks and clipped words.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { germanSentences } from './sentences';

afterEach(() => vi.unstubAllGlobals());

test.each([
  ['Er sah Prof. Dr. Weber. Das kostet ca. 20 Euro.', ['Er sah Prof. Dr. Weber.', 'Das kostet ca. 20 Euro.']],
  ['Es gab Pizza. Alle aßen.', ['Es gab Pizza.', 'Alle aßen.']],
  ['Kapitel 1\r\n\nSie rief Dr.\nWeber.', ['Kapitel 1', 'Sie rief Dr. Weber.']],
  [
    'Dat is laat. ’n Mann keem. „’t ward düster.“ ’s ist ca. ’ne Stunde, die z. B. ’n Kind ... ’n Greis läuft.',
    ['Dat is laat.', '’n Mann keem.', '„’t ward düster.“', '’s ist ca. ’ne Stunde, die z. B. ’n Kind ... ’n Greis läuft.'],
  ],
  [' \n ', []],
])('%j is divided into its sentences', (text, sentences) => {
  expect(germanSentences(text)).toEqual(sentences);
});

// With an empty `Intl`, `new Intl.Segmenter` throws, and the fallback splits at blanks after a
// full stop, exclamation or question mark.
test('without a segmenter there are still sentences', () => {
  vi.stubGlobal('Intl', {});
  expect(germanSentences('Er kam. Sie ging!  Warum?')).toEqual(['Er kam.', 'Sie ging!', 'Warum?']);
});
