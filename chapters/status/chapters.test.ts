/*
 * Checks the shares of words and the numbering of chapters on plain lists, without a page or a
 * store.
 */
import { expect, test } from 'vitest';
import { numberedChapters, povShares, withMarks } from './chapters';

const shares = (words: number[], pov: Record<string, string>) =>
  povShares(
    withMarks(
      words.map((wordCount, index) => ({ id: String(index), bodyId: '', title: '', wordCount })),
      { state: {}, pov },
    ),
  ).map(({ pov, share, titles }) => `${pov} ${share} ${titles}`);

test('points of view share the words in the order of their first chapter, also in an empty book', () => {
  // Of 301 words, 100 round to 33 and 101 to 34; the blank name is trimmed to none.
  expect(shares([100, 100, 101], { 0: 'A', 1: 'B', 2: ' ' })).toEqual(['A 33 Kapitel 1', 'B 33 Kapitel 2', ' 34 Kapitel 3']);
  expect(shares([1, 6, 1], { 0: 'A', 2: 'A ' })).toEqual(['A 25 Kapitel 1,Kapitel 3', ' 75 Kapitel 2']);
  // `withMarks` turns an empty list into one chapter of 0 words, whose share is 0 and not NaN.
  expect(shares([], {})).toEqual([' 0 Kapitel 1']);
});

test('title pages before the first chapter are not counted, and shift no mark', () => {
  const [front, chapter] = [{ isFrontMatter: true } as const, {}];
  const places = [[front, chapter, chapter], [chapter, chapter], [front]].map(list =>
    numberedChapters(list).map(({ position, number }) => `${number} at ${position}`),
  );
  // A position counts the title page, a number doesn't; standing alone, it becomes chapter 1.
  expect(places).toEqual([['1 at 1', '2 at 2'], ['1 at 0', '2 at 1'], ['1 at 0']]);
});
