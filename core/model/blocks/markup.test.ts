// @vitest-environment jsdom
import { expect, test } from 'vitest';
import { parseInert } from '../../../lib/clean-html';
import { joinLists } from './join-lists';
import { randomBlocks } from './random-blocks';
import { blocksFromHtml, collectBlocks } from './read-blocks';
import { renderBlocks } from './write-block';

test('a book comes out of its HTML exactly as it went in, whatever it holds', () => {
  for (let seed = 1; seed <= 12; seed++) {
    // The seeds are fixed, so a failing book comes back the same at the next run. Ids are
    // compared, too.
    const blocks = randomBlocks(seed, 60);
    const html = renderBlocks(blocks);
    expect(blocksFromHtml(html)).toEqual(blocks);
  }
});

test('running lists and whole quotations read as the blocks they were made of', () => {
  for (let seed = 1; seed <= 12; seed++) {
    const blocks = randomBlocks(seed, 60);
    const container = parseInert(renderBlocks(blocks));
    // This changes the container in place, so the blocks are collected from the joined lists and
    // not from the HTML as rendered.
    joinLists(container);
    expect(collectBlocks(container)).toEqual(blocks);
  }
});

test('an initial that was joined to other text is not drawn before its words', () => {
  const drawn = (before: string) => {
    const runs = [before, 'E', 'r kam.'].map((text, i) => ({ text, marks: i === 1 ? ({ dropCap: true } as const) : {} }));
    return renderBlocks([{ id: 'a', type: 'paragraph', runs }]).includes('drop-cap');
  };
  // Words or digits before the letter on its line prevent the initial. A blank with an opening
  // quotation mark doesn't, and after a line break the line counts anew.
  expect(['Spät.', 'Um 9 ', ' „', 'Spät.\n'].map(drawn)).toEqual([false, false, true, true]);
});

test('a quotation mark and a letter of different sizes are one initial', () => {
  // The sizes 9pt and 10pt keep the two runs apart, yet the class may occur only once.
  const runs = ['„', 'E'].map((text, i) => ({ text, marks: { dropCap: true, style: `font-size: ${9 + i}pt` } as const }));
  expect(renderBlocks([{ id: 'a', type: 'paragraph', runs }]).match(/drop-cap/g)).toHaveLength(1);
});
