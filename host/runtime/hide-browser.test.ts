import { expect, test } from 'vitest';
import { isBrowserKey } from './hide-browser';

/** "ctrl+shift+c", or with the key's place where that is another: "ctrl+с@KeyC". */
function isTaken(keys: string, isMac: boolean) {
  const [names = '', code = ''] = keys.split('@');
  const has = (name: string) => names.includes(`${name}+`);
  const key = names.replace(/(ctrl|cmd|alt|shift)\+/g, '');
  return isBrowserKey({ key, code, ctrlKey: has('ctrl'), metaKey: has('cmd'), altKey: has('alt'), shiftKey: has('shift') }, isMac);
}

test.each([
  [false, 'F1 F3 F7 F12 shift+Escape ctrl+shift+Delete ctrl+shift+C ctrl+g ctrl++ ctrl+- ctrl+т@KeyN alt+e alt+ArrowLeft BrowserBack'],
  [true, 'cmd+shift+Backspace cmd+alt+ˆ@KeyI cmd+g cmd+, cmd+='],
])('the keys of the browser’s tools are taken from it (Mac: %s)', (isMac, keys) => {
  expect(keys.split(' ').filter(each => !isTaken(each, isMac))).toEqual([]);
});

test.each([
  [
    false,
    'a ß Escape ctrl+c ctrl+с@KeyC ctrl+shift+V ctrl+z ctrl+Delete shift+Delete ctrl+shift+ArrowLeft ctrl+alt+€@KeyE alt+1 alt+F4 shift+F10',
  ],
  [true, 'cmd+v cmd+shift+z cmd+q cmd+Backspace alt+„@Backquote alt+ArrowLeft ctrl+e'],
])('the keys of writing stay (Mac: %s)', (isMac, keys) => {
  expect(keys.split(' ').filter(each => isTaken(each, isMac))).toEqual([]);
});
