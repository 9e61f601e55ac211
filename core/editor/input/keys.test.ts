// @vitest-environment jsdom
import { expect, test, vi } from 'vitest';
import { shortcutOf } from '../../../lib/ui/shortcuts';
import { buildSchema } from '../document/schema';
import { baseKeys, sheetKeys } from './keys';

// The tables themselves instead of what the editor makes of them.
vi.mock('prosemirror-keymap', () => ({ keymap: (keys: object) => keys }));

test('no key of the sheet asks the window for something else', () => {
  const both = Object.keys({ ...baseKeys, ...sheetKeys(buildSchema()) }).flatMap(name => {
    const [key, ...held] = name.split(/-(?!$)/).reverse();
    const isHeld = (pattern: RegExp) => held.some(each => pattern.test(each));
    const press = { key, ctrlKey: isHeld(/Mod|Ctrl/), shiftKey: isHeld(/Shift/), altKey: isHeld(/Alt/) };
    const shortcut = shortcutOf(new KeyboardEvent('keydown', press));
    return shortcut ? [[name, shortcut]] : [];
  });
  expect(Object.fromEntries(both)).toEqual({ 'Mod-a': 'select all', 'Mod-z': 'undo', 'Mod-y': 'redo', 'Shift-Mod-z': 'redo' });
});
