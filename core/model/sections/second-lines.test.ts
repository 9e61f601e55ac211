import { expect, test } from 'vitest';
import { kindOfText, secondLines } from './second-lines';

/** A book line by line: "#" to "###" begin a heading, "---" is a page break, "+" a line of an imported title page. What comes back are the second lines. */
function secondIn(book: string): string[] {
  const lines = book.split('|').map(line => line.trim());
  const headingOf = (line: string) => {
    const [, signs, text] = /^(#+)(.*)$/.exec(line) ?? [];
    return signs ? { level: signs.length, text: text!, isTitleLine: line.endsWith('+') } : null;
  };
  const found = secondLines(lines, headingOf, line =>
    line === '---' ? 'break' : line ? kindOfText(line === 'Text' || line === 'x' ? 'Text.' : line) : 'blank',
  );
  return [...found].map(line => line.replace(/^#+ | \+$/g, ''));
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
  ['a subtitle', '# Nebel | ## Ein Küstenroman | ## Ankunft | Text', ['Ein Küstenroman']],
  ['a subtitle in two lines, and a break', '# Nebel | ## Eine Chronik | ### Roman | --- | # Kapitel 1 | Text', ['Eine Chronik', 'Roman']],
  ['a subtitle above the author', '# Nebel | ## Roman | | Lena Voss | --- | Für Paul | --- | # Ankunft | Text', ['Roman']],
  [
    'the same in two lines, above a part',
    '# Nebel | ## Eine Chronik | ### Roman | von Lena Voss | # Das Dorf | ## Ankunft | Text',
    ['Eine Chronik', 'Roman'],
  ],
  [
    'a family’s chronicle with two subtitles',
    '# Die Petersens | ## Chronik einer Familie | ## 1720 bis heute | zusammengestellt von Hans Petersen | # Vorwort | Text',
    ['Chronik einer Familie', '1720 bis heute'],
  ],
  ['a title below the author', 'Lena Voss | # Nebel | Roman | Verlag am Deich | --- | # Ankunft | Text', ['Nebel']],
  ['a book of stories by two authors', '# Deichgeschichten | ## Erzählungen | Anna Berg | Karl Raabe | # Ebbe | Text', ['Erzählungen']],
  ['an imported title page', 'Almut Reiß | | # Deich + | | ## 1447–1867 + | Kiel | # Einleitung | Text', ['Deich', '1447–1867']],
  ['the same overleaf, above a text without chapters', 'Deich | --- | Almut Reiß | # Deich + | --- | Text', ['Deich']],
  [
    'the subtitles of parts',
    '# Erster Teil | ## Das Dorf | ## A | x | # Zweiter Teil | ## Die Stadt | ## B | x',
    ['Das Dorf', 'Die Stadt'],
  ],
])('two headings that are one title stay together: %s', (_, book, second) => {
  expect(secondIn(book)).toEqual(second);
});

test.each([
  ['chapters without names', '# Prolog | # 1 | # 2 | Text | # Kapitel 3 | # Kapitel 4: Flut | # Epilog | Text'],
  ['the first chapter below the title', '# Nebel | ## Ankunft | Text | ## Abfahrt | Text'],
  ['the first number below the title', '# Nebel | ## 1 | Text | ## 2 | Text'],
  ['a chapter of a part', '# Erster Teil | ## Erstes Kapitel | Text | # Zweiter Teil | ## Ankunft | Text'],
  ['a part below an unwritten chapter', '## Kapitel 9 | # Das Ende | ## Kapitel 10 | Text'],
  ['a year above several chapters', '# 1945 | ## Ankunft | Text | ## Abfahrt | Text | # 1946 | ## Flut | x | # 1947 | ## Ebbe | x'],
  ['the same on one level', '# I | # Ankunft | x | # Abfahrt | x | # II | # Heimkehr | x | # Flut | x'],
  ['years in an outline', '# 1945 | # 1946 | # 1947 | Text'],
  ['chapters without numbers', '# Prolog | # Ankunft | Text | # Abfahrt | Text'],
  ['an outline', '# Nebel | ## Ankunft | ## Abfahrt | ## Heimkehr'],
  ['an outline in which one chapter is written', '# Nebel | ## Ankunft | ## Abfahrt | Text | ## Flut | ## Ebbe | ## Heimkehr'],
  ['scenes of an outline', '# Kapitel 1 | ## Ankunft | ## Streit | ## Flut | # Kapitel 2 | ## Abfahrt | ## Ebbe'],
  ['parts with one planned chapter each', '# Das Dorf | ## Ankunft | # Die Stadt | ## Abfahrt'],
  ['a chapter below a name', 'Lena Voss | # Ankunft | Text | # Abfahrt | Text'],
  ['a title below a dedication', 'Für Paul | # Nebel | --- | # Ankunft | Text'],
  ['a story below the title of the book', 'Am Deich | Erzählungen | # Am Deich | ### 1 | Text | ### 2 | Text'],
  ['the first poem below its author', 'Lena Voss | # Ebbe | das Licht | und der Schuh | --- | # Flut | das Licht | und der Schuh'],
  ['the first poem, recipe or chapter below title and author', '# Meer | Lena Voss | ## Ebbe | 4 Tomaten | Salz | ## Flut | Text'],
  ['an outline below title and author', '# Nebel | Lena Voss | ## Ankunft | ## Abfahrt | ## Heimkehr'],
  ['a diary in a collection', '# Am Deich | ## Tagebuch einer Reise | Anna Berg | --- | Text | ## Ebbe | Karl Raabe | --- | Text'],
  ['a chapter of dates', '# Die Petersens | Hans Petersen | ## Chronik | 1720 Peter kommt | 1745 Heirat | # Nachwort | Text'],
  ['a dedication in two lines', '# Nebel | ## In Erinnerung an | Paul Berg | --- | # Ankunft | Text'],
  ['a title overleaf', 'Lena Voss | --- | # Nebel | --- | # Ankunft | Text'],
  ['a recipe', '# Suppen | ## Tomatensuppe | 4 Tomaten | Salz | --- | # Braten | ## Gulasch | Text'],
  ['a poem', '# Meer | ## Ebbe | das Licht | und der Schuh | --- | # Land | ## Flut | Text'],
  ['a story on a page of its own', '# Am Deich | ## Der Brief | --- | Text | # Der Fluss | Text'],
  ['the persons of a play', '# Nebel | ## Personen | Anna Berg | Karl Raabe | --- | # Erster Akt | Text'],
  ['a dedication', '# Nebel | ## Widmung | Paul Berg | --- | # Ankunft | Text'],
  ['stories of several authors', '# Am Deich | ## Der Brief | Anna Berg | --- | Text | ## Ebbe | Karl Raabe | --- | Text | # Dank | Text'],
  ['a chapter that got its title from a copy of the title page', '# Ankunft | Text | # Nebel + | Text'],
  ['a page break or a picture between them', '# Kapitel 1 | --- | # Ankunft | Text | # Kapitel 2 | Bild | # Abfahrt | Text'],
])('a heading with a place of its own keeps it: %s', (_, book) => {
  expect(secondIn(book)).toEqual([]);
});
