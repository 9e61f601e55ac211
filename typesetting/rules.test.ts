// @vitest-environment jsdom
import { beforeEach, expect, test } from 'vitest';
import { installTypesettingRules } from './rules';

beforeEach(() => {
  localStorage.clear();
  document.body.className = '';
  installTypesettingRules();
});

test('joining blank lines leaves one of each run, and everything that only looks blank', () => {
  const sheet = document.createElement('div');
  sheet.innerHTML = [
    '<p>a</p><p><br></p><p>&nbsp;</p><p></p><p>b</p>',
    '<p></p><div data-manual-page-break="1"></div><p></p><p><img src="x"></p><p></p><hr><p></p><p data-tk-textbox="1"></p>',
  ].join('');
  window.editors = () => [sheet];
  expect(window.TintenkateBookset!.apply()).toBe(2);
  expect(sheet.children.length).toBe(3 + 8);
  window.TintenkateBookset!.update({ collapseMultipleBlankLines: false });
  sheet.innerHTML = '<p></p><p></p>';
  expect(window.TintenkateBookset!.apply()).toBe(0);
});

test('a rule holds at once, and an indent of nothing means the usual one', () => {
  const indent = () => document.documentElement.style.getPropertyValue('--book-indent');
  window.TintenkateBookset!.update({ firstLineIndent: true, firstLineIndentMm: 0, noIndentAfterHeading: false });
  expect(indent()).toBe('5mm');
  expect(document.body.classList.contains('bookset-no-indent-after-heading')).toBe(false);
  window.TintenkateBookset!.update({ firstLineIndent: false });
  expect(indent()).toBe('0mm');
});
