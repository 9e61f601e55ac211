// @vitest-environment jsdom
import { expect, test } from 'vitest';
import { readForeignHtmlNow } from '../readers/foreign-html';
import { paragraphsOf } from '../readers/text';
import { cutPages, formattedText, plainText } from './start-pages';

const words = (count: number) => Array.from({ length: count }, (_, index) => `w${index}`).join(' ');
const count = (page: string) => page.replace(/<[^>]+>/g, ' ').match(/\S+/g)?.length ?? 0;

test.each([
  [[280], [280]],
  [[281], [280, 1]],
  [
    [200, 100],
    [200, 100],
  ],
  [
    [100, 600, 20],
    [280, 280, 160],
  ],
])('paragraphs of %j words are cut into pages of %j', (paragraphs, pages) => {
  const cut = cutPages(paragraphsOf(paragraphs.map(words).join('\n\n')), plainText);
  expect(cut.map(count)).toEqual(pages);
  expect(cut.filter(page => page.includes('data-import-continuation="1"'))).toHaveLength(
    paragraphs.some(length => length > 280) ? pages.length - 1 : 0,
  );
});

test('formatted text keeps its emphasis across a cut, and an empty text is a page, too', () => {
  const pages = cutPages(
    readForeignHtmlNow(`<p>${words(150)}</p><p>${words(150)}</p><ol><li>a <i>${words(400)}</i></li></ol><p>b</p>`),
    formattedText,
  );
  expect(pages.map(count)).toEqual([300, 280, 121, 1]);
  expect(pages[2]).toMatch(/^<ol><li data-import-continuation="1" data-block-id="[^"]+"><em>w279 /);
  expect(cutPages([], plainText)).toEqual(['<p><br></p>']);
});
