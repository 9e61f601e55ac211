import { expect, test } from 'vitest';
import { inventBook } from '../../lib/measure';
import { computeWordDiff } from './word-diff';

const piecesOf = (before: string, after: string) => [...computeWordDiff(before, after)].flat();
const marked = (before: string, after: string) =>
  piecesOf(before, after)
    .map(({ kind, text }) => ({ same: text, del: `[${text}]`, ins: `{${text}}` })[kind])
    .join('')
    .replace(/\]\[|\}\{/g, '');

test.each([
  ['nothing for two empty texts', '', '', ''],
  ['the whole text without marks when nothing changed', 'Der Nebel\n\nkam', 'Der Nebel\n\nkam', 'Der Nebel\n\nkam'],
  ['a replaced word at its place, also when only its case changed', 'Der nebel kam', 'Der Nebel kam', 'Der [nebel]{Nebel} kam'],
  ['three inserted words as one insertion', 'a z', 'a b c d z', 'a {b c d }z'],
  ['three deleted words as one deletion', 'a b c d z', 'a z', 'a [b c d ]z'],
  ['four inserted words with the next one moved', 'a z', 'a b c d e z', 'a [z]{b c d e z}'],
  ['an insertion where a deletion would do as well', 'a b', 'b a', '{b }a[ b]'],
  ['everything as new against an empty version', '', 'a b', '{a b}'],
])('the comparison shows %s', (_, before, after, expected) => {
  expect(marked(before, after)).toBe(expected);
});

test('no word of either text is lost between the portions of a long comparison', () => {
  const before = inventBook(60_000).replaceAll('</p>', '\n\n');
  const after = `${before.replaceAll('Nebel', 'dichte Dunst').replaceAll(' Deiche', '')} ${'ohne Absatz '.repeat(5000)}`;
  const portions = [...computeWordDiff(before, after)];
  const text = (without: string) => portions.flatMap(pieces => pieces.filter(({ kind }) => kind !== without).map(({ text }) => text));
  expect([text('ins').join(''), text('del').join('')]).toEqual([before, after]);
  expect(Math.max(...portions.map(pieces => pieces.map(({ text }) => text).join('').length))).toBeLessThan(21_000);
});
