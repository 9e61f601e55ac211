import { expect, test } from 'vitest';
import { type ManuscriptBlock, plainMarks, runsText } from '../../core/model/published';
import { nameChapters } from './chapter-names';

const text = 'Der Wind drehte über dem Deich, und niemand öffnete die Tür. '.repeat(30);
const inSentence = text.slice(0, -20);

/** A manuscript line by line: "…" stands for a chapter's text, "/" begins a new page, "#" a heading. Returned are the headings. */
function chaptersIn(manuscript: string): string[] {
  const blocks = manuscript.split('|').map((part, index): ManuscriptBlock => {
    const [, sign, line = ''] = /^(\/|#*)(.*)$/.exec(part.trim())!;
    const all = line.replace('…', text).replace('~', inSentence);
    return {
      id: String(index),
      type: sign === '#' ? 'h1' : sign === '##' ? 'h2' : 'paragraph',
      runs: all ? [{ text: all, marks: { ...plainMarks, bold: true } }] : [],
      ...(sign === '/' && { pageBreakBefore: true }),
    };
  });
  return nameChapters(blocks).flatMap(({ type, runs }) => (type === 'paragraph' ? [] : runsText(runs)));
}

test.each([
  [
    'names',
    'Prolog | … | Kapitel 1 | … | ZWEITES KAPITEL | … | 3. Kapitel: Wer ist Dr. Raabe? | … | Kapitel 4 Die Flut | … | Fünftes Capitel | …',
  ],
  ['names between a preface and thanks', 'Vorwort | … | Kapitel 1 | … | Kapitel 2 | … | Danksagung | …'],
  ['names with their narrators', 'Prolog (Hinnerk) | … | Kapitel 1 (Marie) | … | Zweites Kapitel (Jonas, 1962): Ebbe | …'],
  ['numbers', '1 | … | 2. | … | 3 | …'],
  ['numbers below a title page', '#Nebel | ##Roman | /1 | … | 2 | … | 3 | …'],
  ['numbers in words', 'Eins | … | Zwei | … | DREI. | …'],
  ['numbers above a long appendix', `${[1, 2, 3, 4, 5, 6].map(number => `${number} | …`).join('|')} | … | … | … | …`],
  ['parts', 'Erster Teil | Kapitel 1 | … | Zweiter Teil: Die Flut | Kapitel 2 | … | /Dritter Teil | /Kapitel 3 | …'],
  ['a forgotten heading', '#Kapitel 1 | … | … | #Kapitel 2 | … | … | Kapitel 3 | … | #Kapitel 4 | … | … | #Kapitel 5 | … | …'],
  [
    'typed ones between a preface and thanks',
    '#Vorwort | x | #Figuren | x | Kapitel 1 | … | Kapitel 2 | … | #Dank | x | #Karte | x | #Quellen | x',
  ],
  [
    'typed ones before others that have headings',
    `Kapitel 1 | … | … | … | ${['#Ebbe', '#Flut', '#Sturm'].map(name => `${name} ${'| … '.repeat(5)}`).join('|')}`,
  ],
  ['a second book below one that has headings', '#Kapitel 1 | … | #Kapitel 2 | … | Kapitel 1 | … | Kapitel 2 | …'],
  ['Roman numerals', 'I | … | II. | … | III | … | IV | …'],
  ['numbers of which one is missing, and one is there twice', '1 | … | 2 | … | 4 | … | 4 | … | 5 | …'],
  ['numbers in two parts', '#Erster Teil | 1 | … | 2 | … | #Zweiter Teil | 3 | … | 4 | …'],
  ['names below the title and in parts', '#Nebel | Kapitel 1 | … | #Zweiter Teil | Kapitel 2 | … | Kapitel 3 | …'],
  ['numbers above titles with headings', '1 | #Ankunft | … | 2 | #Abfahrt | … | 3 | #Heimkehr | …'],
  ['names above titles with headings', 'Kapitel 1 | #Ankunft | … | Kapitel 2 | #Abfahrt | …'],
  ['numbers that begin anew in each part', 'Erster Teil | 1 | … | 2 | … | Zweiter Teil | 1 | … | 2 | …'],
  ['short chapters on pages of their own', '/Kapitel 1 | Nebel. | /Kapitel 2 | Regen. | /Kapitel 3 | Schnee.'],
  ['chapters that wait for their text', 'Kapitel 1 | … | Kapitel 2 | … | Kapitel 3 | Kapitel 4 | Kapitel 5'],
  ['chapters that wait before one that is written', 'Kapitel 1 | … | Kapitel 2 | Kapitel 3 | Kapitel 4 | … | Kapitel 5'],
  ['an outline', 'Kapitel 1 | Anna kommt mit der letzten Fähre auf die Insel. | Kapitel 2 | Sie findet den Brief. | Kapitel 3 | …'],
])('a typed manuscript has its chapters: %s', (_, manuscript) => {
  const names = manuscript.split('|').map(part => part.trim().replace(/^[/#]+/, ''));
  expect(chaptersIn(manuscript)).toEqual(names.filter(name => name && !/…|^x$|\p{Ll}\.$/u.test(name)));
});

test.each([
  ['a sentence with brackets', 'Kapitel 7 (das letzte) hatte sie nie gelesen. | … | Kapitel 8 (das vorletzte) auch nicht | …', []],
  ['a sentence and a year', 'Kapitel 7 hatte sie nie gelesen. | Kapitel 8 auch nicht | … | 1914 | … | 1915 | … | 1916 | …', []],
  [
    'a table of contents',
    'Prolog | Kapitel 1: Nebel 7 | | Kapitel 2: Flut 19 | Prolog | … | Kapitel 1 | … | Kapitel 2 | …',
    ['Prolog', 'Kapitel 1', 'Kapitel 2'],
  ],
  ['one of numbers and names', '1 | Nebel | | 2 | Flut | | 3 | Ebbe | | /1 | … | 2 | … | 3 | …', ['1', '2', '3']],
  ['one in which few names tell', 'Prolog | Nebel | Epilog | Prolog | … | #Nebel | … | Epilog | …', ['Prolog', 'Nebel', 'Epilog']],
  ['one above headings', 'Prolog | Nebel | Epilog | #Prolog | … | #Nebel | … | #Epilog | …', ['Prolog', 'Nebel', 'Epilog']],
  [
    'one below headings',
    '#Kapitel 1 | … | #Kapitel 2 | … | #Kapitel 3 | … | Kapitel 1 | Kapitel 2 | Kapitel 3',
    ['Kapitel 1', 'Kapitel 2', 'Kapitel 3'],
  ],
  [
    'one above other names',
    'Kapitel 1: Nebel | Kapitel 2: Flut | Kapitel 3: Ebbe | #Nebel | … | #Flut | … | #Ebbe | …',
    ['Nebel', 'Flut', 'Ebbe'],
  ],
  [
    'one without the prologue',
    'Kapitel 1 | Kapitel 2 | Kapitel 3 | Prolog | … | Kapitel 1 | … | Kapitel 2 | … | Kapitel 3 | …',
    ['Prolog', 'Kapitel 1', 'Kapitel 2', 'Kapitel 3'],
  ],
  ['names below titles', '#Nebel | Kapitel 1 | … | #Flut | Kapitel 2 | … | #Ebbe | Kapitel 3 | …', ['Nebel', 'Flut', 'Ebbe']],
  ['one at the end', 'Kapitel 1 | … | Kapitel 2 | … | Inhalt | Kapitel 1 | Kapitel 2', ['Kapitel 1', 'Kapitel 2']],
  ['a table', 'Kapitel 1 | … | 1 | Anna | 2 | Karl | 3 | Käthe | … | Kapitel 2 | …', ['Kapitel 1', 'Kapitel 2']],
  [
    'an overview above typed chapters',
    `Kapitel 1 | Anna kommt auf die Insel. | Kapitel 2 | Sie findet den Brief. | Kapitel 1 | … | Kapitel 2 | …`,
    ['Kapitel 1', 'Kapitel 2'],
  ],
  [
    'an overview in the introduction',
    `#Einleitung | … | Kapitel 1: Ebbe | ~ | Kapitel 2: Flut | ~ | #Kapitel 1: Ebbe ${'| … '.repeat(9)} | #Kapitel 2: Flut ${'| … '.repeat(9)}`,
    ['Einleitung', 'Kapitel 1: Ebbe', 'Kapitel 2: Flut'],
  ],
  [
    'notes on chapters without numbers',
    `#Ebbe ${'| … '.repeat(9)} | #Flut ${'| … '.repeat(9)} | #Anmerkungen | Kapitel 1 | ~ | Kapitel 2 | ~`,
    ['Ebbe', 'Flut', 'Anmerkungen'],
  ],
  ['a volume of a series', 'Nebel | Band 1 | Kapitel 1 | … | Kapitel 2 | … | Band 1: Nebel | Band 2: Flut', ['Kapitel 1', 'Kapitel 2']],
  [
    'parts of a lesson',
    '#Lektion 1 | Teil 1 | ##Hören | … | Teil 2 | ##Lesen | … | #Lektion 2 | …',
    ['Lektion 1', 'Hören', 'Lesen', 'Lektion 2'],
  ],
  ['sections of the first of many stories', '1 | … | 2 | … | 3 | … | … | … | … | … | …', []],
  ['a prologue above chapters that nothing tells', `Prolog | ${'… | '.repeat(60)} Epilog | …`, []],
  ['an epilogue below real headings', `#Nebel | ${'… | '.repeat(60)} #Flut | … | Epilog | …`, ['Nebel', 'Flut', 'Epilog']],
  ['the prologue of another book', `Kapitel 1 | ${'… | '.repeat(60)} Kapitel 2 | … | Prolog | …`, ['Kapitel 1', 'Kapitel 2', 'Prolog']],
  ['sections', '1 | … | 2 | … | 3 | … | 1 | … | 2 | …', []],
  [
    'sections of one chapter',
    '#Nebel | … | #Flut | 1 | … | 2 | … | 3 | … | #Ebbe | … | #Sturm | … | #Regen | …',
    ['Nebel', 'Flut', 'Ebbe', 'Sturm', 'Regen'],
  ],
  [
    'sections of the longest of three stories',
    `#Nebel ${'| … '.repeat(3)} | #Flut | 1 | … | … | 2 | … | … | 3 | … | … | #Ebbe | …`,
    ['Nebel', 'Flut', 'Ebbe'],
  ],
  ['poems, riddles, pages of a picture book', '1 | Nebel stieg auf. | 2 | Der Mond ging unter. | 3 | Ende.', []],
  ['page numbers above page breaks', '… | 1 | /… | 2 | /… | 3 | /…', []],
  ['page numbers', '~ | 1 | … | ~ | 2 | … | ~ | 3 | … | 4 | … | ~ | 5 | …', []],
])('what names or counts no chapter stays text: %s', (_, manuscript, chapters) => {
  expect(chaptersIn(manuscript)).toEqual(chapters);
});

/** Pages that begin with these bold names. */
const pages = (names: readonly string[], texts: readonly string[]) =>
  texts.flatMap((each, index): ManuscriptBlock[] => [
    {
      id: `${index}`,
      type: 'paragraph',
      pageBreakBefore: true,
      runs: [{ text: names[index % names.length]!, marks: { ...plainMarks, bold: true } }],
    },
    ...each
      .split('|')
      .map((line, turn): ManuscriptBlock => ({ id: `${index}.${turn}`, type: 'paragraph', runs: [{ text: line, marks: plainMarks }] })),
  ]);

test('titles atop pages are those of chapters, the short ones too; imprints, verses, poems and what stands beside real headings are none', () => {
  const named = (blocks: ManuscriptBlock[]) => nameChapters(blocks).filter(({ type }) => type === 'h1').length;
  expect(named(pages(['Anna', '1945.'], [text, text, 'Es regnete.', text]))).toBe(4);
  expect(named([...pages(['© 2026 Anna Grau'], ['Alle Rechte vorbehalten.']), ...pages(['Anna', 'Karl'], [text, text, text])])).toBe(3);
  expect(named(pages(['Ebbe', 'Flut'], [text, ...Array(5).fill(text.slice(0, 900))]))).toBe(0);
  const [part] = pages(['Zweiter Teil'], ['']);
  const chapters = pages(['Ebbe', 'Flut'], Array(4).fill(text));
  expect(named(chapters.flatMap(block => (block.id === '2' ? [part!, { ...block, pageBreakBefore: undefined }] : block)))).toBe(5);
  expect(named(chapters.map(block => ({ ...block, align: 'center', runs: [{ text: runsText(block.runs), marks: plainMarks }] })))).toBe(0);
  expect(named([...chapters, { ...part!, type: 'h1' }])).toBe(1);
});
