import { expect, test } from 'vitest';
import { beginsAtMargin, isVerses } from './verses';

const text = '<p>Als die Kinder klein waren, gab es das jeden Freitag, und heute wünschen sie es sich zum Geburtstag.</p>';
const stanza = 'Nebel liegt auf der Marsch,<br>und die Kuh schaut zu.';

test.each([
  ['ingredients below text', '200 g Mehl<br><em>1 Ei</em>', text, true],
  ['on the sheet', 'Zutaten:\n200 g Mehl\n1 Ei', 'Für vier', true],
  ['a stanza below an empty line', stanza, '<p><br></p>', true],
  ['also one in which somebody speaks', '»Komm, geh mit mir!<br>Gar schöne Spiele«', '', true],
  ['not one right below another', stanza, stanza, false],
  ['nor a dialogue in the midst of text', '»Kommst du?«<br>»Nein.«', text, false],
  ['nor text with a break', `Kiel, im Mai<br>${text}`, '', false],
  ['nor a single line', '200 g Mehl<br>', text, false],
])('only lines that are told from those above begin at the margin: %s', (_, paragraph, above, expected) => {
  expect(beginsAtMargin(paragraph, above)).toBe(expected);
});

test('words that were made ready to be divided are no longer for that', () => {
  expect(isVerses(`${'Ne\u00adbel '.repeat(11)}<br>und du`)).toBe(true);
});
