/*
 * Checks on a thousand equally high rows which blocks the reading window takes in and when it has
 * to move.
 */
import { expect, test } from 'vitest';
import { stillCovers, windowAround } from './rules';

// Tall blocks: 0 to 21 is too few, so sixty after the middle, 10, make 70.
test.each([
  ['in the middle', 50, 25_000, { start: 427, end: 593 }],
  ['at the start of tall blocks', 500, 0, { start: 0, end: 70 }],
  ['at the end', 50, 49_000, { start: 907, end: 1000 }],
])('the reading window %s', (_, height, top, expected) => {
  const rows = Array.from({ length: 1000 }, (_, index) => ({ top: index * height, bottom: (index + 1) * height }));
  expect(windowAround(rows, { top, bottom: top + 1000 })).toEqual(expected);
  expect(stillCovers(expected, rows, { top: top + 500, bottom: top + 1500 })).toBe(true);
  expect(stillCovers(expected, rows, { top: 40_000, bottom: 41_000 })).toBe(false);
});
