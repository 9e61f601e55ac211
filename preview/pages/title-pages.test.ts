// @vitest-environment jsdom
import { expect, test } from 'vitest';
import { placeContents } from './title-pages';

const long = `<p>${'Die Flut kam in jenem Herbst früher als sonst. '.repeat(16)}</p>`;
const centred = (line: string) => `<p style="text-align: center">${line}</p>`;
const title = centred('Nebel') + centred('Roman');
const importedTitle = `${centred('Lena Voss')}<h1 data-tk-title-line="1">Nebel</h1><h2 data-tk-title-line="1">Roman</h2>`;
const motto = '<p><em>Wer die Flut zählt, dem zählt die Flut die Tage.</em></p><p><em>Sprichwort</em></p>';
const poem = centred('Nebel liegt auf der Marsch,<br>und die Kuh schaut zu.<br>'.repeat(8));
const chapter = `<h2>Eins</h2>${long}`;

function blocksOf(pages: readonly string[]): HTMLElement[] {
  const book = document.createElement('div');
  book.innerHTML = pages.join('<div data-manual-page-break="1"></div>');
  const blocks = [...book.children] as HTMLElement[];
  for (const [index, block] of blocks.entries()) block.dataset.tk2DocIndex = String(index);
  return blocks;
}

test.each([
  ['title, motto and map', [title, motto, '<img>', chapter], 3],
  ['an imported title, motto and map', [importedTitle, motto, '<img>', chapter], 3],
  ['an imported title above a prologue', [importedTitle, long, chapter], 1],
  ['a prologue behind a motto is text', [motto, long, chapter], 1],
  ['also in italics', [long.replace('<p>', '<p><em>').replace('</p>', '</em></p>'), chapter], 0],
  ['and in short paragraphs', [title, '<p><em>»Hörst du das?« fragte sie, und er nickte.</em></p>'.repeat(16), chapter], 1],
  ['a long list of persons', [title, `<p>Personen</p>${'<p>Malwine von Palikow, Generalin</p>'.repeat(20)}`, chapter], 2],
  ['a dedication in a sentence', [title, '<p>Für meine Mutter, die immer an mich geglaubt hat.</p>', chapter], 2],
  ['one right above the chapter', [`<p>Für Paul</p>${chapter}`], 1],
  ['one above a chapter with an empty line below its title', [`<p>Für Paul</p><h2>Eins</h2><p></p>${long}`], 1],
  ['a title below its author that the work does not bear', ['<p>Lena Voss</p><h1>Nebel</h1><p>Roman</p>', chapter], 1],
  ['one with a subtitle', ['<h1>Nebel</h1><h2>Roman</h2><p>Lena Voss</p>', chapter], 1],
  ['the name of the first part is none', ['<h1>Erster Teil</h1><h2>Das Dorf</h2>', chapter], 0],
  ['a part behind the title page is text', [title, '<h1>Das Dorf</h1><h2>1945</h2>', chapter], 1],
  ['a warning of ten lines', [title, `<p>${'Dieses Buch erzählt von Gewalt. '.repeat(16)}</p>`, chapter], 2],
  ['a motto above poems', [title, motto, poem, poem, `<h2>Nachwort</h2>${long}`], 2],
  ['many short pages are poems', [title, ...Array(12).fill(centred('Nebel') + centred('und du')), chapter], 1],
  ['and those of a picture book are text', [title, '<img><p>Da kam der Bär.</p>', '<img><p>Er war klein.</p>'], 1],
])('pages that the author has set by hand before the first chapter: %s', (_, pages, count) => {
  const blocks = blocksOf(pages);
  const breaks = blocks.flatMap((block, index) => (block.dataset.manualPageBreak ? index : []));
  expect(placeContents(blocks, 'Ebbe')).toBe(count && (breaks[count - 1] ?? 0) + 1);
});

const part = (kind: string, text: string) => `<section data-v48-kind="${kind}" data-v48-matter="front">${text}</section>`;
const contents = part('toc', '<p>Nebel<b data-v48-toc-index="0"></b></p><p>Eins<b data-v48-toc-index="1"></b></p>');
const parts = part('imprint', '© Lena') + contents;
const numbered = importedTitle.replace('<h1', '<h1 data-v48-toc-heading="0"');

test.each([
  ['behind a title page, and so does the imprint', [parts + title, chapter], 'Nebel, Roman, © Lena, NebelEins'],
  ['behind one that asks', [contents + centred('Was nun, Papa?'), chapter], 'Was nun, Papa?, NebelEins'],
  ['behind one in plain lines', [contents + '<p>Lena Voss</p><p>EBBE</p>', chapter], 'Lena Voss, EBBE, NebelEins'],
  ['without the title that stands before them', [contents + numbered, chapter], 'Lena Voss, Nebel, Roman, Eins'],
  ['behind a motto', [contents + motto, chapter], 'Wer die Flut zählt, dem zählt die Flut die Tage., Sprichwort, NebelEins'],
  ['above a preface', [contents + long, chapter], 'NebelEins'],
  ['above poems', [contents + poem, poem, poem, `<h2>Nachwort</h2>${long}`], 'NebelEins'],
  ['behind the title page of the studio', [part('title-page', 'Nebel') + contents + centred('Für Paul'), chapter], 'Nebel, NebelEins'],
  ['without her own title below that of the studio', [part('title-page', 'Nebel') + contents + numbered, chapter], 'Nebel, Eins'],
])('the contents stand where a reader looks for them: %s', (_, pages, front) => {
  const blocks = blocksOf(pages);
  placeContents(blocks, 'Ebbe');
  const before = blocks.filter(block => block.dataset.v48Matter === 'front' && block.textContent);
  expect(before.map(block => block.textContent).join(', ')).toBe(front);
});
