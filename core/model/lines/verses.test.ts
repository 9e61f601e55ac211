/*
 * Checks which paragraphs begin at the margin when each is judged only by its neighbours. Every
 * row gives a list of paragraphs and the indexes expected to begin there, and one reader function
 * turns the list into the relative look-up that `beginsAtMargin` asks for. A last test covers the
 * measuring of short lines.
 */
import { expect, test } from 'vitest';
import { beginsAtMargin, isVerses } from './verses';

const text = 'Als die Kinder klein waren, gab es das jeden Freitag, und heute wünschen sie es sich zum Geburtstag.';
const stanza = 'Nebel liegt auf der Marsch,\nund die Kuh schaut zu.';
const list = '200 g Mehl\n1 Ei';
/**
 * The first line is short and the second has far more than 70 characters, so this counts as having
 * lines, though `isVerses` would refuse it.
 */
const entry = `12. Mai\n${text}`;

test.each([
  ['ingredients below text, not the steps', [text, list, text], [1]],
  ['with what stands beside them', [text, 'Für 4 Personen', list, 'Zubereitung:', '1. Rühren.\n2. Backen.', text], [1, 2, 3, 4]],
  [
    'a poem with its title and last line',
    [text, '', 'Nebel', '', stanza, '', '»Komm!«\n»Gar schöne Spiele«', '', 'Nur du.', '', text],
    [2, 4, 6, 8],
  ],
  ['a stanza with a long line, too', [stanza, '', `Und morgen\n${text}`], [0, 2]],
  ['not a stanza right below another', ['', stanza, `Und morgen\n${text}`, stanza], [1]],
  ['nor a dialogue in the midst of text', [text, '»Kommst du?«\n»Nein.«', 'Er ging.', text], []],
  [
    'nor the entries of a diary, whatever stands around them',
    [text, '11. Mai\nRegen.', text, entry, text, '***', entry, 'Jonas schreibt:\nHallo', text, '13. Mai\nNichts', 'Tee', entry, text],
    [],
  ],
  ['but all of them below empty lines', [text, '', '11. Mai\nRegen.', '', entry, text, '', '13. Mai\nNichts', ''], [2, 4, 7]],
  ['a poem right below its title', ['', 'Nebel', stanza, '', stanza, '', text], [1, 2, 4]],
  ['nor some speeches of a play, where others are longer', ['ANNA', 'Nun!\nWer ist da?', 'KARL (leise)', 'Ich', 'ANNA', entry], [0, 1]],
  ['the date below a list is that of its text', [text, list, '', 'Mo, 3.5.', text], [1]],
  ['nor the text around a poem', [text, 'Sie las vor:', '', stanza, '', 'Er schwieg.', text], [3]],
  ['nor lines that are paragraphs', ['3 Eier', '1 Prise Salz', list, '____', '____'], [2]],
  ['nor beyond a page break', [stanza, undefined, 'Kiel', text], [0]],
])('lists and stanzas begin at the margin: %s', (_, paragraphs, expected) => {
  // Places before the first or after the last paragraph give undefined, the same answer as for a
  // page break.
  const read = (index: number) => beginsAtMargin(offset => paragraphs[index + offset]);
  expect(paragraphs.flatMap((_, index) => (read(index) ? index : []))).toEqual(expected);
});

test('words that were made ready to be divided are no longer for that', () => {
  // Each repeat has 7 characters with its soft hyphen, so 77 in all, but 66 without it, which is
  // within the limit of 70.
  expect(isVerses(`${'Ne\u00adbel '.repeat(11)}<br>und du`)).toBe(true);
});
