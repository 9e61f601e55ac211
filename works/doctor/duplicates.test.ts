/*
 * Checks which passages the search reports as repeated and what it leaves standing. A table
 * compares start, length and matchStart with runs worked out by hand, a seeded random trial then
 * tests the kept blocks against the input, and the last case fixes the key of a picture.
 */
import { expect, test } from 'vitest';
import type { ManuscriptBlock } from '../../core/model/published';
import { blockKey, findDuplicateRuns } from './duplicates';

const block = (text: string, type = 'paragraph', marks = {}) => ({ id: '', type, runs: [{ text, marks }] }) as ManuscriptBlock;
/**
 * The name counts as the first word: `words('a', 40)` is "a" and 39 times "Wort".
 */
const words = (name: string | number, count: number) => block(`${name}${' Wort'.repeat(count - 1)}`);
const book = Array.from({ length: 200 }, (_, index) => words(index, 10));
/**
 * Together 80 words in two blocks, enough for the default minimum of 60 without the 150 that a
 * single block needs.
 */
const passage = [words('a', 40), words('b', 40)];
const [heading, empty, between] = [block('Kapitel 1', 'h2'), block(''), words('dazwischen', 5)];
/**
 * The added spaces collapse or are trimmed in the key, and marks never enter it, so these blocks
 * still equal the passage.
 */
const reformatted = passage.map(({ runs }) => block(` ${runs![0]!.text.replace(' ', '\u00a0 ')}`, 'paragraph', { bold: true }));

test.each<[string, ManuscriptBlock[], [start: number, length: number, matchStart: number][]]>([
  ['no text', [], []],
  ['a book stored three times', [...book, ...book, ...book], [[200, 400, 0]]],
  ['one paragraph of 149 words', [words('a', 149), between, words('a', 149)], []],
  ['one paragraph of 150 words', [words('a', 150), between, words('a', 150)], [[2, 1, 0]]],
  ['a refrain of 40 words', [words('a', 20), words('b', 20), between, words('a', 20), words('b', 20)], []],
  ['a passage with its heading', [heading, ...passage, between, heading, ...passage], [[4, 3, 0]]],
  ['a passage in other formatting', [...passage, between, ...reformatted], [[3, 2, 0]]],
  ['empty paragraphs behind a passage', [...passage, empty, between, ...passage, empty], [[4, 2, 0]]],
  [
    'a longer match further away',
    [...passage, ...book.slice(0, 3), between, ...passage, words('c', 9), ...passage, ...book.slice(0, 3)],
    [
      [6, 2, 0],
      [9, 5, 0],
    ],
  ],
])('the repetitions of %s', (_, blocks, runs) => {
  expect(findDuplicateRuns(blocks).runs.map(({ start, length, matchStart }) => [start, length, matchStart])).toEqual(runs);
});

test('however a book repeats itself, the first occurrence of every block stays', () => {
  let seed = 7;
  // The fixed seed gives the same books in every run, so a failure can be repeated.
  const below = (limit: number) => (seed = (seed * 48_271) % 2_147_483_647) % limit;
  const pool = [heading, empty, ...Array.from({ length: 12 }, (_, index) => words(index, 5 + index * 14))];
  let removed = 0;
  for (let round = 0; round < 300; round++) {
    // Each draw is a new object, so that `includes` below finds the first occurrence itself and
    // not an equal block from later on.
    const blocks = Array.from({ length: 60 }, () => ({ ...pool[below(pool.length)]! }));
    const { keptBlocks, keptWords, removedBlocks } = findDuplicateRuns(blocks);
    const keys = blocks.map(blockKey);
    expect(keys.every(key => keptBlocks.includes(blocks[keys.indexOf(key)]!))).toBe(true);
    expect(keptWords).toBe(findDuplicateRuns(keptBlocks).totalWords);
    removed += removedBlocks;
  }
  // Without any removal the checks above would pass trivially.
  expect(removed).toBeGreaterThan(0);
});

test('a picture is known by length and hash of its source', () => {
  expect(blockKey({ id: '', type: 'image', src: 'abc' })).toBe('img|3|7aigaz');
});
