import { expect, test } from 'vitest';
import { typedMargin, withMargins } from './page-margins';

const base = { top: 18, right: 16, bottom: 18, left: 18 };

test('a side that is missing or spoilt keeps its length', () => {
  expect(withMargins(base, { left: 25 })).toEqual({ ...base, left: 25 });
  expect(withMargins(base, { top: Number.NaN, right: null, bottom: '20', left: -3 })).toEqual(base);
});

test('typed margins stay between 5 and 60 mm', () => {
  const typed = ['3', '-3', '75', '12.5', '12,5', '0', '', 'x'].map(text => typedMargin(text, 18));
  expect(typed).toEqual([5, 5, 60, 12.5, 12.5, 18, 18, 18]);
});
