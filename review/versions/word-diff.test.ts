import { expect, test } from 'vitest';
import { inventBook } from '../../lib/measure';
import { findChanges } from './changes';
import { diffPortions } from './word-diff';

const compare = (before: string, after: string) => [...diffPortions(before, after, findChanges(before, after))];
const marked = (before: string, after: string) =>
  compare(before, after)
    .flat()
    .map(({ kind, text }) => ({ same: text, del: `[${text}]`, ins: `{${text}}` })[kind])
    .join('');

test.each([
  ['nothing for two empty texts', '', '', ''],
  ['the whole text without marks when nothing changed', 'Der Nebel\n\nkam', 'Der Nebel\n\nkam', 'Der Nebel\n\nkam'],
  ['a replaced word at its place, also when only its case changed', 'Der nebel kam', 'Der Nebel kam', 'Der [nebel]{Nebel} kam'],
  ['many inserted words as one insertion', 'a z', 'a b c d e f g z', 'a {b c d e f g }z'],
  [
    'a deleted sentence alone',
    'Er kam. Sie ging fort. Es war Nacht.\n\nEnde',
    'Er kam. Es war Nacht.\n\nEnde',
    'Er kam. [Sie ging fort. ]Es war Nacht.\n\nEnde',
  ],
  [
    'a deleted paragraph alone',
    'Eins ist da.\n\nUnd zwei.\n\nDrei ist da.',
    'Eins ist da.\n\nDrei ist da.',
    'Eins ist da.\n\n[Und zwei.\n\n]Drei ist da.',
  ],
  ['a new end', 'Er kam.', 'Er kam.\n\nEnde.', 'Er kam.{\n\nEnde.}'],
  ['a rewritten sentence as a whole', 'a b c d e und f g h i', 'k l m und n o p q r s', '[a b c d e und f g h i]{k l m und n o p q r s}'],
  ['everything as new against an empty version', '', 'a b', '{a b}'],
])('the comparison shows %s', (_, before, after, expected) => {
  expect(marked(before, after)).toBe(expected);
});

test('no word of either text is lost between the portions of a long comparison', () => {
  const before = inventBook(60_000).replaceAll('</p>', '\n\n');
  const after = `${before.replaceAll('Nebel', 'dichte Dunst').replaceAll(' Deiche', '')} ${'ohne Absatz '.repeat(5000)}`;
  const portions = compare(before, after);
  const text = (without: string) => portions.flatMap(pieces => pieces.filter(({ kind }) => kind !== without).map(({ text }) => text));
  expect([text('ins').join(''), text('del').join('')]).toEqual([before, after]);
  expect(Math.max(...portions.map(pieces => pieces.map(({ text }) => text).join('').length))).toBeLessThan(21_000);
});
