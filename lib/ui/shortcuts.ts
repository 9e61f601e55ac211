interface Key {
  /** Its sign, small. */
  key?: string;
  /** Its place on the keyboard, where the layout must not matter. */
  code?: string;
  /** Whether Shift has to be held, or must not be. Left out, both is right: Strg+Umschalt+F searches like Strg+F. */
  shift?: boolean;
  /** The same for Alt. */
  alt?: boolean;
}

/**
 * What the keys do that are pressed with Strg, or Cmd, and work in the whole window. Each room listens for its own with `shortcutOf`.
 * The sheet's formatting keys stand in `core/editor/input/keys.ts`. Nothing else may answer a key of either table.
 */
export const shortcuts = [
  { does: 'restore ribbon', code: 'KeyR', alt: true },
  { does: 'ghostwriter', code: 'Space', alt: false },
  { does: 'save', key: 's' },
  { does: 'search', key: 'f' },
  { does: 'dictate', key: 'd' },
  { does: 'print', key: 'p', shift: false, alt: false },
  { does: 'change view', key: 'p', shift: true },
  { does: 'zen mode', key: 'z', alt: true },
  { does: 'smaller controls', key: '-', alt: true },
  { does: 'larger controls', key: '+', alt: true },
  { does: 'larger controls', key: '=', alt: true },
  { does: 'usual controls', key: '0', alt: true },
  // For a sheet without editor. The live one and the cover studio have the same keys themselves.
  { does: 'undo', key: 'z', shift: false, alt: false },
  { does: 'redo', key: 'z', shift: true, alt: false },
  { does: 'redo', key: 'y' },
  { does: 'select all', key: 'a', alt: false },
] as const satisfies (Key & { does: string })[];

export type Shortcut = (typeof shortcuts)[number]['does'];

export const isPressed = ({ key, code, shift, alt }: Key, event: KeyboardEvent) =>
  (code ? event.code === code : event.key.toLowerCase() === key) &&
  (shift ?? event.shiftKey) === event.shiftKey &&
  (alt ?? event.altKey) === event.altKey;

/** What the author asks for with this key, if it stands in the table. */
export function shortcutOf(event: KeyboardEvent): Shortcut | undefined {
  return event.ctrlKey || event.metaKey ? shortcuts.find(key => isPressed(key, event))?.does : undefined;
}
