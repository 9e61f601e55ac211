import { expect, test } from 'vitest';
import type { PdfTextItem } from './pdf-lines';
import { pdfToHtml } from './pdf-paragraphs';

const item = (str: string, x: number, y: number, size = 10, width = str.length * 5, fontName = 'Serif'): PdfTextItem => ({
  str,
  transform: [size, 0, 0, size, x, y],
  width,
  height: size,
  fontName,
});

test.each([
  ['f ü r das gl ü ck', 'für das glück'],
  ['Jetzt geht’s über den Berg, daß K. kam, z. B. K A T Z E', 'Jetzt geht’s über den Berg, daß K. kam, z. B. K A T Z E'],
])('umlauts that were set apart come to their words, and other letters stay where they are: %s', (line, whole) => {
  expect(pdfToHtml([[item(line, 50, 700)]])).toBe(`<p>${whole}</p>`);
});

test('words, lines and paragraphs come from their places', () => {
  const page = [
    item('Erstes Kapitel', 50, 700, 15),
    // Given out of order, and the raised sign in between belongs to its line.
    item('Zeile endet mit einer Silben-', 50, 652, 10, 300),
    item('Der Anfang', 50, 664, 10, 50),
    item('1', 101, 667, 6, 3),
    item(' ', 104, 664, 10, 2),
    item('der ersten', 106, 664, 10, 244),
    item('trennung und Ost-', 50, 640, 10, 300),
    item('West bleibt, ', 50, 628, 10, 60),
    item('ganz schräg und getr-', 110, 628, 10, 240, 'Serif-Italic'),
    item('ennt', 50, 616, 10, 20, 'Serif-Italic'),
    item('.', 70, 616, 10, 2),
    item('Ein Einzug beginnt den nächsten.', 65, 604, 10, 285),
    item('• Punkt', 50, 592),
    item('Name: ___________', 50, 580),
    item('___________', 50, 568),
    item('Unter der Linie geht der Satz', 50, 556, 10, 300),
  ];
  const next = [item('weiter.', 50, 700), item('Neu', 50, 680)];
  expect(pdfToHtml([page, next])).toBe(
    '<h1>Erstes Kapitel</h1><p>Der Anfang1 der ersten Zeile endet mit einer Silbentrennung und Ost-West bleibt, <i>ganz schräg und getrennt</i>.</p>' +
      '<p>Ein Einzug beginnt den nächsten.</p><p><b>• </b>Punkt</p><p>Name: ___________</p><p>___________</p><p>Unter der Linie geht der Satz weiter.</p><p>Neu</p>',
  );
});

test.each([
  [['die Gene\u2010', 'ralin'], 'die Generalin'],
  [['WOLDE\u00ad\u2010', 'MAR'], 'WOLDEMAR'],
  [['der Hin-', 'und Rückweg'], 'der Hin- und Rückweg'],
  [['von 1914-', '1918 schwieg sie --', 'er auch'], 'von 1914-1918 schwieg sie -- er auch'],
  [['sie kam', '– wie immer – am', '3. Mai zurück'], 'sie kam – wie immer – am 3. Mai zurück'],
  [['1. Brot und Käse', '2. Stiefel', '• Seil', '• Licht'], '1. Brot und Käse|2. Stiefel|<b>• </b>Seil|<b>• </b>Licht'],
])('the end of a full line breaks neither word nor sentence: %j', (lines, paragraphs) => {
  const page = lines.map((text, index) => item(text, 50, 700 - 12 * index, 10, 300));
  expect(pdfToHtml([page])).toBe(`<p>${paragraphs.replaceAll('|', '</p><p>')}</p>`);
});

test('the headings of a guide may be bold and numbered alone; the days of a diary are no chapters', () => {
  const page = ['2. Vorbereitung', '3. Mai', '4. Jänner 1917'].map((text, index) => item(text, 50, 700 - 30 * index, 10, 60, 'Serif-Bold'));
  expect(pdfToHtml([[...page, item('Sie ging.', 50, 600)]])).toMatch(/^<h2>2\. Vorbereitung<\/h2>(?!.*<h)/);
});

test('a page of verse keeps its lines and stanzas where other pages show how wide the text is', () => {
  const prose = Array.from({ length: 9 }, (_, index) =>
    item('Der Wind ging über den Deich und über das Meer.', 50, 700 - 12 * index, 10, 300),
  );
  const verse = ['Über allen Gipfeln', 'ist Ruh', '', 'in allen Wipfeln', 'spürest du'].map((line, index) =>
    item(line, 50, 700 - 12 * index),
  );
  const text = `<p>${Array(9).fill('Der Wind ging über den Deich und über das Meer.').join(' ')}</p>`;
  expect(pdfToHtml([prose, verse, prose])).toBe(
    `${text}<p>Über allen Gipfeln</p><p>ist Ruh</p><p></p><p>in allen Wipfeln</p><p>spürest du</p>${text}`,
  );
});

test('the text of an item may stand to the right of its sign', () => {
  const page = [
    item('1. Brot und', 50, 700, 10, 300),
    item('Käse', 64, 688),
    item('2. Seil und', 50, 676, 10, 300),
    item('Licht', 64, 664),
  ];
  expect(pdfToHtml([page])).toBe('<p>1. Brot und Käse</p><p>2. Seil und Licht</p>');
});

test.each(['9', '9/173', '– 9 / 173 –'])('page numbers and running heads don’t interrupt the text or a word: %s', number => {
  const pages = Array.from({ length: 6 }, (_, index) => [
    item('Der lange Weg', 90, 760),
    item(`ne ${index} hat`, 50, 700, 10, 300),
    item('zwei Zeilen und Stei-', 50, 688, 10, 300),
    item(number.replace('9', String(index + 9)), 200, 40),
  ]);
  expect(pdfToHtml(pages)).toBe(`<p>${pages.map((_, index) => `ne ${index} hat zwei Zeilen und Stei`).join('')}-</p>`);
});

const head = (str: string, size = 10, y = 760, fontName?: string) => item(str, 90, y, size, 5 * str.length, fontName);
const eachPage = <T>(text: (page: number) => T) => Array.from({ length: 6 }, (_, page) => text(page));

test.each([
  ['heads of uneven size in a scanned book', eachPage(page => head('Ebbe', [11.8, 10, 9.4][page % 3])), ''],
  ['heads with the page’s number', eachPage(page => head(`Ebbe ${page + 7}`)), ''],
  ['heads after the chapter’s name', [head('Ebbe', 16), ...eachPage(() => head('Ebbe'))], '<h1>Ebbe</h1>'],
  ['heads of a chapter that is named by its number', [head('2', 16), ...eachPage(() => head('2'))], '<h1>2</h1>'],
  ['heads of the same size as a name in bold', [head('2. Ebbe', 10, 760, 'Bold'), ...eachPage(() => head('2. Ebbe'))], '<h2>2. Ebbe</h2>'],
  ['heads of the same size as a name above the text', [head('Ebbe', 10, 700), ...eachPage(() => head('Ebbe'))], '<p>Ebbe</p>'],
  [
    'chapters of a single page',
    eachPage(page => head(`Kapitel ${page + 1}`, 16)).slice(3),
    '<h1>Kapitel 4</h1><h1>Kapitel 5</h1><h1>Kapitel 6</h1>',
  ],
  [
    'days that keep step with the pages until one has two',
    [1, 2, 3, 0, 4, 5, 6].map(day => (day ? head(`Tag ${day}`, 16) : item('…', 50, 760, 10, 300))),
    [1, 2, 3, 4, 5, 6].map(day => `<h1>Tag ${day}</h1>`).join(''),
  ],
  ['bold page numbers that begin anew', Array.from({ length: 24 }, (_, page) => head(`${(page % 12) + 1}`, 10, 760, 'Bold')), ''],
  [
    'short chapters without heads',
    [1, 2, 3].flatMap(chapter => [head(`Kapitel ${chapter}`, 16), item('…', 50, 760, 10, 300)]),
    '<h1>Kapitel 1</h1><h1>Kapitel 2</h1><h1>Kapitel 3</h1>',
  ],
])('of the first lines of pages only running heads go: %s', (_, firstLines, kept) => {
  const pages = firstLines.map(first => {
    const below = first.transform[5]! - 60;
    return [first, item('…', 50, below, 10, 300), item('…', 50, below - 12, 10, 300)];
  });
  expect(pdfToHtml(pages).replace(/<p>…( …)*<\/p>/g, '')).toBe(kept);
});

test.each([
  ['a page', []],
  ['the text below running heads', [head('Ebbe', 10, 780)]],
  ['the text below her name as running head', [head('LENE', 10, 770)]],
])('a speaker’s name or a refrain that begins or ends %s is no running head', (_, heads) => {
  const lines = ['LENE', 'Ich fahre.', 'JORIS', 'Bleib.', 'LENE', 'Nein.', 'LENE'];
  const pages = eachPage(() => [...heads, ...lines.map((text, index) => item(text, 50, 740 - 12 * index, 10, 300))]);
  expect(pdfToHtml(pages)).toBe(`<p>${pages.map(() => lines.join(' ')).join(' ')}</p>`);
});

test('a chapter’s initial begins its first word, and a manuscript that is set wide keeps its paragraphs', () => {
  const wide = [
    item('E', 50, 657, 36, 22),
    item('in Anfang, der neben der Initiale steht', 75, 676, 10, 275),
    item('und eine zweite Zeile neben ihr hat, dann', 75, 656, 10, 275),
    item('H', 50, 636, 10, 8),
    item('2', 58, 633, 6, 3),
    item('O und x', 61, 636, 10, 40),
    item('2', 101, 641, 6, 3),
    item('Neuer Absatz nach einem Abstand, der bis', 50, 606, 10, 300),
    item('zum Rand reicht und dann endet.', 50, 586, 10, 200),
  ];
  expect(pdfToHtml([wide])).toBe(
    '<p>Ein Anfang, der neben der Initiale steht und eine zweite Zeile neben ihr hat, dann H2O und x2</p>' +
      '<p>Neuer Absatz nach einem Abstand, der bis zum Rand reicht und dann endet.</p>',
  );
});

test.each([
  ['with the numbers of scenes in both margins', ['1', '2', '2A', '3', '4']],
  ['without numbers', ['', '', '', '', '']],
])('directions and speeches of a film script come as paragraphs, and a song in it as lines: %s', (_, numbers) => {
  const scene = (number: string, index: number) => {
    const top = 1200 - 160 * index;
    return [
      item(number, 50, top),
      item('KÜCHE – NACHT', 100, top),
      item(number, 500, top),
      item('Regen an der Scheibe. Hanne sitzt vor einem Becher', 100, top - 24),
      item('Tee. Auf dem Tisch liegt ein Brief, noch ungeöffnet.', 100, top - 36),
      item('HANNE', 220, top - 60),
      item('Ich fahre. Ich weiß nur', 160, top - 72),
      item('noch nicht, wohin, weil', 160, top - 84),
      item('niemand geschrieben hat,', 160, top - 96),
      item('wo er wohnt.', 160, top - 108),
      item('Übers Meer,', 160, top - 120),
      item('übers Meer', 160, top - 132),
    ];
  };
  const text = (number: string) =>
    `<p>${`${number} KÜCHE – NACHT ${number}`.trim()}</p>` +
    '<p></p><p>Regen an der Scheibe. Hanne sitzt vor einem Becher Tee. Auf dem Tisch liegt ein Brief, noch ungeöffnet.</p>' +
    '<p></p><p>HANNE</p><p>Ich fahre. Ich weiß nur noch nicht, wohin, weil niemand geschrieben hat, wo er wohnt.</p><p>Übers Meer,</p><p>übers Meer</p>';
  expect(pdfToHtml([[item('Vierte Fassung', 100, 80)], numbers.flatMap(scene)])).toBe(
    `<p>Vierte Fassung</p>${numbers.map(text).join('<p></p>')}`,
  );
});

test('a novel whose chapters have the names of their narrators is no film script: its paragraphs go on overleaf', () => {
  const pages = ['Regen', 'Nebel', 'Sturm', 'Hagel', 'Sonne'].map(word => [
    ...Array.from({ length: 20 }, (_, index) => item(index ? 'immerfort' : word, 50, 700 - 12 * index, 10, 450)),
    item('und Wind.', 50, 460),
    item('LENA', 250, 420),
    item('Ich sah', 86, 390, 10, 414),
    item(`am ${word}tag`, 50, 378, 10, 450),
  ]);
  expect(pdfToHtml(pages).match(/Ich sah am (Regen|Nebel|Sturm|Hagel)tag \p{L}+ immerfort/gu)).toHaveLength(4);
});
