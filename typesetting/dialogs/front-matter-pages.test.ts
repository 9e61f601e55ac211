// @vitest-environment jsdom
import { expect, test } from 'vitest';
import { BlockReader, runsText } from '../../core/model/published';
import { parseInert } from '../../lib/clean-html';
import { frontMatterHtml, hasBlankPage, isStoredWhole, readTitlePages } from './front-matter-pages';

function read(html: string) {
  const reader = new BlockReader();
  reader.visit(parseInert(html));
  return reader.take();
}

const least = {
  title: 'Ebbe & <Flut>',
  subtitle: '',
  author: 'Ilse',
  year: '2026',
  publisher: 'Selbstverlag',
  isbn: '',
  disclaimer: '',
  dedication: '',
};

test('what the author typed stands literally on the pages, and empty lines are left out', () => {
  expect(read(frontMatterHtml(least))).toHaveLength(11);
  const blocks = read(
    frontMatterHtml({ ...least, subtitle: 'Roman', isbn: '978-3', disclaimer: 'Eins\n"Zwei"', dedication: 'Für <dich>' }),
  );
  expect(blocks.map(block => (block.type === 'page-break' ? '┼' : runsText(block.runs))).join('|')).toBe(
    'Ebbe & <Flut>|┼|Ebbe & <Flut>|Roman|Ilse|Selbstverlag|┼|Impressum|Ebbe & <Flut>|© 2026 Ilse|Verlag / Veröffentlichung: Selbstverlag|' +
      'ISBN: 978-3|Eins\n"Zwei"|┼|„Für <dich>“|┼',
  );
  expect(blocks[2]).toMatchObject({ align: 'center', lineHeight: '1.5', frontMatterGapMm: 25, runs: [{ marks: { bold: true } }] });
});

test('the form shows again what the title pages say', () => {
  const full = { ...least, subtitle: 'Roman', isbn: '978-3', disclaimer: 'Eins\n"Zwei"', dedication: 'Für „dich“' };
  for (const pages of [least, full]) expect(readTitlePages(read(`${frontMatterHtml(pages)}<h1>Eins</h1>`))).toEqual(pages);
  expect(readTitlePages(read('<h1>Eins</h1><p>Der Nebel kam.</p>'))).toBeNull();
  const withBlank = [true, false].map(blankPage => read(`${frontMatterHtml({ ...full, blankPage })}<h1>Eins</h1>`));
  expect(withBlank.map(hasBlankPage)).toEqual([true, false]);
  expect(readTitlePages(withBlank[0]!)).toEqual(full);
});

test('a stored book that lacks the pages or a word of the text is not confirmed', () => {
  const book = '<h1>Eins</h1><p>Der Nebel kam.</p>';
  const pages = frontMatterHtml(least);
  const stored = [pages + book, book, `${pages}<h1>Eins</h1>`, `${pages}<h1>Eins</h1><p>Der Nebel.</p>`, `<p>a</p><p>b</p><p>c</p>${book}`];
  expect(stored.map(html => isStoredWhole(read(html), read(book), least.title))).toEqual([true, false, false, false, false]);
});
