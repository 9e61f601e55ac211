// @vitest-environment jsdom
import { beforeEach, expect, test } from 'vitest';
import { isIgnoredDiagnosticV53, readIgnoreSetV53, writeIgnoreSetV53 } from './ignore-lists';

const key = 'tintenkate.ignore.spelling.default.v1';

beforeEach(() => localStorage.clear());

test.each([
  ['[" Haus ", "haus", "", null, 7]', ['haus', '7']],
  ['{"haus": true}', []],
  ['["haus', []],
])('the stored list %s reads without failing', (stored, words) => {
  localStorage.setItem(key, stored);
  expect([...readIgnoreSetV53('spelling')]).toEqual(words);
});

test('a list is stored in German order, and a damaged one is put aside first', () => {
  localStorage.setItem(key, '["haus');
  writeIgnoreSetV53('spelling', 'work', new Set(['zaun', 'äste', 'bach']));
  expect(Object.values({ ...localStorage }).sort()).toEqual(['["haus', '["äste","bach","zaun"]']);
  expect([isIgnoredDiagnosticV53('spelling', ' ÄSTE'), isIgnoredDiagnosticV53('repetition', 'äste')]).toEqual([true, false]);
});
