// @vitest-environment jsdom
import { expect, test, vi } from 'vitest';
import { isWriting } from './writing-pause';

const altGr = { ctrlKey: true, altKey: true, modifierAltGraph: true };

test.each<[string, string, KeyboardEventInit, string, boolean]>([
  ['a letter', 'a', {}, 'Win32', true],
  ['a sign with AltGr', '€', altGr, 'Win32', true],
  ['a sign with a Mac’s Alt', '„', { altKey: true }, 'MacIntel', true],
  ['a shortcut', 'f', { ctrlKey: true }, 'Win32', false],
  ['a shortcut with Alt', 'f', { altKey: true }, 'Win32', false],
])('%s counts as writing only if it writes, whether or not a field has the focus', (_, key, held, platform, writes) => {
  vi.spyOn(navigator, 'platform', 'get').mockReturnValue(platform);
  const sheet = document.body.appendChild(document.createElement('textarea'));
  for (const target of [document.body, sheet]) {
    sheet.dispatchEvent(new KeyboardEvent('keydown', { key: 'Escape', bubbles: true }));
    expect(isWriting()).toBe(false);
    target.dispatchEvent(new KeyboardEvent('keydown', { key, bubbles: true, ...held }));
    expect(isWriting()).toBe(writes);
  }
});
