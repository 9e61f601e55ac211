/*
 * Checks which program would open a target on three platforms, without starting one.
 */
import { expect, test } from 'vitest';
import { openerOf } from './run';

test('a folder and an address each have their opener', () => {
  const address = 'https://fremd.example/?a=1,2&b=3';
  expect(['win32', 'darwin', 'linux'].map(platform => openerOf(address, platform)[0])).toEqual(['rundll32.exe', 'open', 'xdg-open']);
  // The comma and equals signs stay within one argument.
  expect(openerOf(address, 'win32').at(-1)).toBe(address);
  expect(openerOf('C:\\Bücher', 'win32')).toEqual(['explorer.exe', 'C:\\Bücher']);
});
