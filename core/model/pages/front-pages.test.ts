// @vitest-environment jsdom
import { expect, test } from 'vitest';
import { BlockReader } from '../blocks/read-blocks';
import { type FrontBlock, frontBlock, frontElement, frontPages, isFrontMatter } from './front-pages';

/**
 * Each sign stands for one block, so a whole text can be written as a short string.
 */
const kinds: Record<string, FrontBlock> = { T: 'title', C: 'contents', '|': 'break', H: 'heading', _: 'blank', P: 'picture', x: 'text' };
const kindOf = (sign: string) => kinds[sign]!;
/**
 * Prints each page with the signs it covers; `to` is exclusive. Signs that appear in no page
 * belong to the main text.
 */
const pagesOf = (text: string) => frontPages([...text], kindOf).map(({ kind, from, to }) => `${kind} ${text.slice(from, to)}`);

test('title pages and contents are found at the beginning of a text, and the main text begins behind them', () => {
  // A break belongs to the page it ends.
  expect(pagesOf('T|TTT|TT|T|Hxx')).toEqual(['title T|', 'title TTT|', 'title TT|', 'title T|']);
  expect(pagesOf('CCCT|TT|CCHx')).toEqual(['contents CCC', 'title T|', 'title TT|', 'contents CC']);
  expect(pagesOf('_T|x|TTx|_CC_|Hx')).toEqual(['title _T|', 'own x|', 'title TTx|', 'contents _CC_|']);
  // A break before the first title is a page of its own.
  expect(pagesOf('|T|H')).toEqual(['own |', 'title T|']);
  expect(pagesOf('T|TTxxx|xx')).toEqual(['title T|', 'title TTxxx|']);
  // A cover before them; with words below it, or before a story, the picture begins the main text.
  expect(pagesOf('P|T|TT|P|Hx')).toEqual(['own P|', 'title T|', 'title TT|']);
  // Without the last break.
  expect(pagesOf('T|TTHx|T')).toEqual(['title T|', 'title TT']);
  // The break decides: above, 'TTxxx|' is one title page with its text, but here none follows, so
  // the page ends before the first x.
  expect(pagesOf('T|TTxxCC')).toEqual(['title T|', 'title TT']);
  // A page of text counts as 'own' only between front pages, as 'x|' does above; here none follows
  // it.
  expect(pagesOf('T|x|xCHx')).toEqual(['title T|']);
  for (const text of ['', 'Hx', 'xx|T|H', '_|xx', '_H', 'x|T|H', 'HT|', 'Px|T|H', 'P|x|T|H', 'P|xx', 'PxHx'])
    expect(pagesOf(text), text).toEqual([]);
});

test('title pages and contents alone are no chapter, with a word of the author behind them they are one', () => {
  // Words between title pages do no harm, words after the last one do. The last three have neither
  // title nor contents.
  const texts = ['T|TT|', 'T|x|T|CC_', 'CC|', 'T|TT|x', 'x', '_|', ''];
  expect(texts.filter(text => isFrontMatter([...text], kindOf))).toEqual(['T|TT|', 'T|x|T|CC_', 'CC|']);
});

test('the manuscript and its HTML have the same first pages', () => {
  document.body.innerHTML =
    '<p data-tk-frontmatter-gap-mm="40">Titel</p><div data-manual-page-break="1"><br></div><p data-tk-toc-role="title" data-tk-toc-id="t">Inhalt</p><p><br></p><h2>Eins</h2><p>Text</p><img src="a.png"><p><img src="a.png"></p>';
  const expected = ['title', 'break', 'contents', 'blank', 'heading', 'text', 'picture', 'picture'];
  const elements = [...document.body.children];
  expect(elements.map(frontElement)).toEqual(expected);
  const reader = new BlockReader();
  for (const element of elements) reader.visit(element);
  // The reader makes one block of each element here, so both lists can be compared place by place.
  // A picture counts the same alone or inside a paragraph.
  expect(reader.blocks.map(frontBlock)).toEqual(expected);
});
