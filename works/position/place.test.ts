import { expect, test } from 'vitest';
import type { ManuscriptBlock } from '../../core/model/published';
import { blockAt, type Place, placeOf, recounted, spotOf } from './place';

const texts = ['', '', 'Eins', 'Text', '', '', 'Zwei', '', 'Ende'];
const lengths = texts.map(text => text.length);
const blocks = texts.map((text, index) => ({ id: `b${index}`, runs: [{ text }] })) as unknown as ManuscriptBlock[];

test('every place is found again, also between paragraphs and in empty ones', () => {
  for (const [index, length] of lengths.entries())
    for (let offset = 0; offset <= length; offset++)
      expect(spotOf(lengths, placeOf(lengths, { index, offset }))).toEqual({ index, offset });
  expect(spotOf(lengths, { characters: 99, breaks: 0 })).toEqual({ index: 8, offset: 4 });
  expect(spotOf([], { characters: 9, breaks: 1 })).toEqual({ index: 0, offset: 0 });
});

test('a place that was counted from one section is the same one counted from a later section or the whole book', () => {
  const inSecond: Place = placeOf(lengths.slice(2), { index: 5, offset: 0 });
  expect(blockAt(blocks, inSecond, 'b2')).toBe(7);
  expect(blockAt(blocks, { characters: 99, breaks: 0 }, 'b2', 'b6')).toBe(5);
  const fromNewChapter = recounted(blocks, inSecond, 'b2', 'b6')!;
  expect(spotOf(lengths.slice(6), fromNewChapter)).toEqual({ index: 1, offset: 0 });
  expect(spotOf(lengths, recounted(blocks, fromNewChapter, 'b6', null)!)).toEqual({ index: 7, offset: 0 });
  expect([recounted(blocks, inSecond, 'b2', 'b8'), recounted(blocks, inSecond, 'fort', null), blockAt(blocks, inSecond, 'fort')]).toEqual([
    null,
    null,
    -1,
  ]);
});

test('an empty paragraph of several lines shifts no place behind it', () => {
  const text = (id: string, text: string) => ({ id, runs: [{ text }] }) as unknown as ManuscriptBlock;
  const inSheet: Place = placeOf([4, 1, 4], { index: 2, offset: 2 });
  const inSection = recounted([text('a', 'Eins'), text('b', '\n\n'), text('c', 'Zwei')], inSheet, null, 'c');
  expect(inSection).toEqual({ characters: 2, breaks: 0 });
});
