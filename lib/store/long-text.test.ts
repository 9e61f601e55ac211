import { expect, test } from 'vitest';
import { inGroups, joined } from './long-text';

test('a book that is too long for one text is joined in several, with every part in its place', () => {
  const parts = ['aa', 'b', 'cc', 'dddddd', 'e', ''].map(html => ({ html }));
  expect(inGroups(parts, 4).map(joined)).toEqual(['aab', 'cc', 'dddddd', 'e']);
  expect(inGroups(parts).map(joined)).toEqual(['aabccdddddde']);
  expect(inGroups([])).toEqual([]);
});
