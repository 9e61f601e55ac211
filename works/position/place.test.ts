/*
 * Checks that a place in the text survives being stored as characters and breaks and counted again
 * from another section. Paragraph sizes stand for the live sheet, blocks for the manuscript; the
 * tests hold the two ways of counting together. The later tests cover blocks where sheet and
 * manuscript would otherwise drift apart.
 */
import { expect, test } from 'vitest';
import type { ManuscriptBlock } from '../../core/model/published';
import { blockAt, type Place, placeOf, recounted, spotOf } from './place';

const texts = ['', '', 'Eins', 'Text', '', '', 'Zwei', '', 'Ende'];
const lengths = texts.map(text => text.length);
const blocks = texts.map((text, index) => ({ id: `b${index}`, type: 'paragraph', runs: [{ text }] })) as unknown as ManuscriptBlock[];

test('every place is found again, also between paragraphs and in empty ones', () => {
  // The offset runs up to the length itself: the end of "Eins" and the start of "Text" have the
  // same number of characters before them and must still stay apart.
  for (const [index, length] of lengths.entries())
    for (let offset = 0; offset <= length; offset++)
      expect(spotOf(lengths, placeOf(lengths, { index, offset }))).toEqual({ index, offset });
  // A place beyond the text ends up at the end of the last paragraph.
  expect(spotOf(lengths, { characters: 99, breaks: 0 })).toEqual({ index: 8, offset: 4 });
  expect(spotOf([], { characters: 9, breaks: 1 })).toEqual({ index: 0, offset: 0 });
});

test('a place that was counted from one section is the same one counted from a later section or the whole book', () => {
  // Index 5 from the third paragraph on is index 7 of the book, the empty one after "Zwei".
  const inSecond: Place = placeOf(lengths.slice(2), { index: 5, offset: 0 });
  expect(blockAt(blocks, inSecond, 'b2')).toBe(7);
  // The section ends before b6, so a place too far along stays in its last block, 5.
  expect(blockAt(blocks, { characters: 99, breaks: 0 }, 'b2', 'b6')).toBe(5);
  const fromNewChapter = recounted(blocks, inSecond, 'b2', 'b6')!;
  expect(spotOf(lengths.slice(6), fromNewChapter)).toEqual({ index: 1, offset: 0 });
  expect(spotOf(lengths, recounted(blocks, fromNewChapter, 'b6', null)!)).toEqual({ index: 7, offset: 0 });
  // A place before the new start has no count from there, and an unknown id gives null or -1.
  expect([recounted(blocks, inSecond, 'b2', 'b8'), recounted(blocks, inSecond, 'fort', null), blockAt(blocks, inSecond, 'fort')]).toEqual([
    null,
    null,
    -1,
  ]);
});

test('an empty paragraph of several lines shifts no place behind it', () => {
  const text = (id: string, text: string) => ({ id, type: 'paragraph', runs: [{ text }] }) as unknown as ManuscriptBlock;
  // The sheet gives the middle paragraph size 1, though its text has two characters. Counting both
  // would move the place by one.
  const inSheet: Place = placeOf([4, 1, 4], { index: 2, offset: 2 });
  const inSection = recounted([text('a', 'Eins'), text('b', '\n\n'), text('c', 'Zwei')], inSheet, null, 'c');
  expect(inSection).toEqual({ characters: 2, breaks: 0 });
});

test('pictures, dividers and breaks, which the sheet doesn’t count, shift no place behind them', () => {
  const book = ['h2 Eins', 'paragraph Text', 'page-break', 'image', 'h2 Zwei', 'scene-divider', 'paragraph', 'page-break'].map(line => {
    const [type, text = ''] = line.split(' ');
    return { id: line, type, runs: [{ text }] } as unknown as ManuscriptBlock;
  });
  // The sizes belong to blocks 0, 1, 4 and 6, the only ones here that hold text in the sheet.
  const inSheet = [4, 4, 4, 0];
  for (const [index, block] of [0, 1, 4, 6].entries()) {
    const place = placeOf(inSheet, { index, offset: 0 });
    expect(blockAt(book, place, null)).toBe(block);
    const fromSecond = recounted(book, place, null, 'h2 Zwei');
    // "h2 Zwei" is the third text of the sheet, so the first two lie before it and the rest move
    // up by 2.
    expect(fromSecond && spotOf(inSheet.slice(2), fromSecond)).toEqual(index < 2 ? null : { index: index - 2, offset: 0 });
  }
});
