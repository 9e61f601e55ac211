import { expect, test } from 'vitest';
import { groupIntoSegments, type Piece } from './segments';

const chapter = (words: number): Piece[] => [
  { words: 2, isHeading: true },
  ...Array.from({ length: words / 100 }, () => ({ words: 100, isHeading: false })),
];
const wordsOf = (pieces: Piece[]) => groupIntoSegments(pieces).map(segment => segment.reduce((sum, { words }) => sum + words, 0));

test.each([
  ['a short chapter shares its element with the next', [5000, 300, 4000], [5002, 4304]],
  ['two short neighbours share one', [5000, 500, 600, 5000], [5002, 1104, 5002]],
  ['a chapter of 900 words stands alone', [5000, 500, 900, 5000], [5002, 502, 902, 5002]],
])('%s', (_, chapters, segments) => {
  expect(wordsOf(chapters.flatMap(chapter))).toEqual(segments);
});

test('a book without headings is cut all the same, an empty one gives one element', () => {
  expect(wordsOf(chapter(20_000).slice(1))).toEqual([6700, 6700, 6600]);
  expect(groupIntoSegments([])).toEqual([[]]);
});
