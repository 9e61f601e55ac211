import { expect, test } from 'vitest';
import { inGroups, joined, LongText } from './long-text';

test('a book that is too long for one text is joined in several, with every part in its place', () => {
  const parts = ['aa', 'b', 'cc', 'dddddd', 'e', ''].map(html => ({ html }));
  expect(inGroups(parts, 4).map(joined)).toEqual(['aab', 'cc', 'dddddd', 'e']);
  expect(inGroups(parts).map(joined)).toEqual(['aabccdddddde']);
  expect(inGroups([])).toEqual([]);
});

test('a book in parts is one text in the JSON of its project', () => {
  const pages = [new LongText([{ html: '<p>"Ja"</p>' }, { html: '<hr>' }])];
  expect(JSON.parse(JSON.stringify({ pages }))).toEqual({ pages: ['<p>"Ja"</p><hr>'] });
});
