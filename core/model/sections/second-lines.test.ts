import { expect, test } from 'vitest';
import { secondLines } from './second-lines';

/** A book line by line: "#" to "###" begin a heading, "---" is a page break, "+" a line of an imported title page. What comes back are the second lines. */
function secondIn(book: string): string[] {
  const lines = book.split('|').map(line => line.trim());
  const headingOf = (line: string) => {
    const [, signs, text] = /^(#+)(.*)$/.exec(line) ?? [];
    return signs ? { level: signs.length, text: text!, isTitleLine: line.endsWith('+') } : null;
  };
  return [...secondLines(lines, headingOf, line => (line === '---' ? 'break' : line ? 'text' : 'blank'))].map(line =>
    line.replace(/^#+ | \+$/g, ''),
  );
}

test.each([
  ['a number and a name', '# Kapitel 1 | # Ankunft | Text | # Kapitel 2 | # Abfahrt | Text', ['Ankunft', 'Abfahrt']],
  ['the name on a lower level', '# 3. | ## Der Deich | Text | # 4. | ## Die Flut | Text', ['Der Deich', 'Die Flut']],
  ['the name on a higher level', '### – 1 – | # Der Deich | Text | ### – 2 – | # Die Flut | Text', ['Der Deich', 'Die Flut']],
  [
    'a number in words, and an empty line',
    '## Erstes Kapitel | | ## Im Watt | Text | ## ZWEITES KAPITEL | ## Im Siel',
    ['Im Watt', 'Im Siel'],
  ],
  ['names that begin with a number', '# Kapitel 1 | # 3. Mai 1945 | Text | # Kapitel 2 | # 1946 | Text', ['3. Mai 1945', '1946']],
  [
    'chapters with subheadings',
    '# 1 | # Ankunft | ## Mittags | x | ## Abends | x | # 2 | # Abfahrt | ## Nachts | x',
    ['Ankunft', 'Abfahrt'],
  ],
  ['parts of the text below the name', '# Kapitel 1 | ## Ankunft | Text | ### Am Abend | Text | ## Am Morgen | Text', ['Ankunft']],
  [
    'an interlude and thanks',
    '# 1 | # A | x | # 2 | # B | x | # Ein Brief | x | # 3 | # C | x | # 4 | # D | x | # Dank | x',
    ['A', 'B', 'C', 'D'],
  ],
  ['an appendix of several parts', '# 1 | # A | x | # 2 | # B | x | # Anhang | # Karten | x | # Personen | x', ['A', 'B']],
  [
    'a prologue in such a book',
    '# Prolog | # Im Eis | x | # 1. Kapitel | # Ankunft | x | # Epilog | # Im Mai | x',
    ['Im Eis', 'Ankunft', 'Im Mai'],
  ],
  ['a subtitle', '# Nebel | ## Ein Küstenroman | ### Lena Voss | ## Ankunft | Text | ## Abfahrt', ['Ein Küstenroman', 'Lena Voss']],
  ['an imported title page', 'Almut Reiß | | # Deich + | | ## 1447–1867 + | Kiel | # Einleitung | Text', ['Deich', '1447–1867']],
  ['the same overleaf, above a text without chapters', 'Deich | --- | Almut Reiß | # Deich + | --- | Text', ['Deich']],
  [
    'the subtitles of parts',
    '# Erster Teil | ## Das Dorf | ## A | x | # Zweiter Teil | ## Die Stadt | ## B | x',
    ['Das Dorf', 'Die Stadt'],
  ],
  ['the same on pages of their own', '# Erster Teil | ## Das Dorf | --- | ## Ankunft | Text | ## Abfahrt | Text', ['Das Dorf']],
])('two headings that are one title stay together: %s', (_, book, second) => {
  expect(secondIn(book)).toEqual(second);
});

test.each([
  ['chapters without names', '# Prolog | # 1 | # 2 | Text | # Kapitel 3 | # Kapitel 4: Flut | # Epilog | Text'],
  ['the first chapter below the title', '# Nebel | ## Ankunft | Text | ## Abfahrt | Text'],
  ['an imprint below the title', '# Nebel | ## Impressum | --- | ## Ankunft | Text'],
  ['the first number below the title', '# Nebel | ## 1 | Text | ## 2 | Text'],
  ['a chapter of a part', '# Erster Teil | ## Erstes Kapitel | Text | # Zweiter Teil | ## Ankunft | Text'],
  ['a year above several chapters', '# 1945 | ## Ankunft | Text | ## Abfahrt | Text | # 1946 | ## Flut | x | ## Ebbe | x'],
  ['the same on one level', '# I | # Ankunft | x | # Abfahrt | x | # II | # Heimkehr | x | # Flut | x'],
  ['years in an outline', '# 1945 | # 1946 | # 1947 | Text'],
  ['the first of several chapters with parts', '# Italien | ## Rom | ### Erster Tag | Text | ## Neapel | Text'],
  ['a poem', '# Meer | ## Ebbe | das Licht | und der Schuh | --- | # Land | ## Flut | Text'],
  ['a chapter that got its title from a copy of the title page', '# Ankunft | Text | # Nebel + | Text'],
  ['a page break or a picture between them', '# Kapitel 1 | --- | # Ankunft | Text | # Kapitel 2 | Bild | # Abfahrt | Text'],
])('a heading with a place of its own keeps it: %s', (_, book) => {
  expect(secondIn(book)).toEqual([]);
});
