// @vitest-environment jsdom
import { expect, test, vi } from 'vitest';
import { readHtml } from '../document/read-html';
import { buildSchema } from '../document/schema';
import { inBookQuotes } from './quotes';

/** Text that a model has written, as it goes on at the end of a book. */
function written(book: string, text: string): string {
  const doc = readHtml(buildSchema(), `<p>${book}</p>`);
  return inBookQuotes(text, doc.resolve(doc.content.size - 1));
}

test.each([
  ['„Ja?“ ', `"Nein", sagte sie.\n"Er rief: 'Geht's?'"`, '„Nein“, sagte sie.\n„Er rief: ‚Geht’s?‘“'],
  ['»Ja?«</p><p>', `"Nein", sagte sie. "'s ist Hans' Hut."`, '»Nein«, sagte sie. »’s ist Hans’ Hut.«'],
  ['»Ja?«</p><p>', '„Nein“, sagte sie. „Nie", sagte er. „Doch”', '»Nein«, sagte sie. »Nie«, sagte er. »Doch«'],
  ['„Ja?“ ', '*"Nein"* Im Sommer \'68', '*„Nein“* Im Sommer ’68'],
  ['„Ja?“ ', `"Komm 'rein", sagte sie. "Ach 'was!" 'Nie!'`, '„Komm ’rein“, sagte sie. „Ach ’was!“ ‚Nie!‘'],
  ['„Ja?“ ', `Seit '45, im Sommer '24 kam Hans' Brief. 'Nie!'`, 'Seit ’45, im Sommer ’24 kam Hans’ Brief. ‚Nie!‘'],
  [
    '„Ja?“ ',
    `Er rief:"Halt!"\n"Achtung:", rief sie. "Auf dem Schild steht 'Vorsicht:'"`,
    'Er rief:„Halt!“\n„Achtung:“, rief sie. „Auf dem Schild steht ‚Vorsicht:‘“',
  ],
  ['Sie ging. ', '"Nein"', '„Nein“'],
  ['„Los! Auf dem Schild steht:', '", rief sie.', '“, rief sie.'],
  ['„Ja, ', 'sagte sie", und ging.', 'sagte sie“, und ging.'],
])('in a book with %s a model that writes %s has written %s', (book, text, expected) => {
  expect(written(book, text)).toBe(expected);
});

test('a text for the cover takes the quotes of the manuscript in place of straight ones', () => {
  vi.stubGlobal('ManuscriptCore', { getState: () => ({ blocks: [{ runs: [{ text: '»Ja?«' }] }] }) });
  expect(inBookQuotes('"Ein Fest" – „Die Woche“')).toBe('»Ein Fest« – „Die Woche“');
  vi.unstubAllGlobals();
});
