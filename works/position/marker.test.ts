/*
 * Checks placeBeside with plain numbers, without a page.
 */
import { expect, test } from 'vitest';
import { placeBeside } from './marker';

const marker = { width: 145, height: 28 };
const caret = (left: number, top: number) => ({ left, right: left + 1, top, height: 20 });

test('the marker stands beside the caret and inside the window', () => {
  expect(placeBeside(caret(400, 300), marker, 900)).toEqual({ isRight: false, left: 239, top: 296 });
  // 168 − 145 − 16 leaves 7, just under the required 8, so the marker moves right: 169 + 16 = 185.
  expect(placeBeside(caret(168, 300), marker, 900)).toEqual({ isRight: true, left: 185, top: 296 });
  expect(placeBeside(caret(400, -500), marker, 900).top).toBe(12);
  expect(placeBeside(caret(400, 2000), marker, 900).top).toBe(860);
});
