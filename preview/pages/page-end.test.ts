import { expect, test } from 'vitest';
import { beforeWord } from './lines';
import { stayingBlocks, stayingLines } from './page-end';

const lines = (...counts: number[]) => counts.flatMap((count, paragraph) => Array<number>(count).fill(paragraph));

test.each([
  ['both sides have enough', lines(8), 5, 5],
  ['a last line would stand alone on the next page', lines(6), 5, 4],
  ['neither side would have two lines', lines(3), 2, 0],
  ['a first line would stand alone here', lines(8), 1, 0],
  ['the second of two paragraphs would begin with one line', lines(3, 5), 4, 3],
  ['the page ends between two paragraphs', lines(1, 5), 1, 1],
  ['everything fits', lines(4), 9, 4],
])('no line of a paragraph is left alone: %s', (_, paragraphs, fitting, stay) => {
  expect(stayingLines(paragraphs, fitting, () => true)).toBe(stay);
});

test('a paragraph that asks for it is divided anywhere', () => {
  expect(stayingLines(lines(3), 2, () => false)).toBe(2);
});

test.each([
  ['two lines follow the heading', [0, 2], 2, 9, 2],
  ['only one follows', [0, 2], 1, 9, 1],
  ['the text below has only one line', [0, 2], 1, 1, 2],
  ['a heading below a heading takes both along', [0, 2, 2], 1, 9, 1],
  ['a page of headings stays as it is', [2, 2], 0, 0, 2],
  ['plain text', [2, 0], 0, 9, 2],
])('a heading never stands alone at the end of a page: %s', (_, follow, fitting, all, stay) => {
  expect(stayingBlocks(follow.length, block => follow[block]!, fitting, all)).toBe(stay);
});

test('pages never divide a word or a sign', () => {
  expect(beforeWord('auf der Donaudampfschifffahrt', 15)).toBe(8);
  expect(beforeWord('Haus- und', 5)).toBe(5);
  expect(beforeWord(`${'x'.repeat(50)}😀`, 51)).toBe(50);
  expect(beforeWord('wei\u00adter', 4)).toBe(0);
});
