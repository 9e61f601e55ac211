import { expect, test } from 'vitest';
import { spellOut } from './spell-out.mjs';

test.each([
  [':is(.a, .b)', '.a | .b'],
  ['.x > :is(h1, h2):not(:first-child)', '.x > h1:not(:first-child) | .x > h2:not(:first-child)'],
  [':is(.a button, .b button):is(:hover, :focus-visible)', '.a button:is(:hover, :focus-visible) | .b button:is(:hover, :focus-visible)'],
  ['.x :is([data-a="1"], .b)::after', '.x [data-a="1"]::after | .x .b::after'],
  // These would mean or weigh something else.
  [':is(.a, #b)', null],
  ['.x :is(.a .b, .c .d)', null],
  [':is(input:not([type="range"], [type="color"]), select)', null],
  // The browser finds these already.
  [':is(.a, .b).active', null],
  [':is(.a, .b) .c', null],
  ['.a:not(.b, .c)', null],
])('%s', (selector, expected) => {
  expect(spellOut(selector).join(' | ')).toBe(expected ?? selector);
});
