import { byId, el } from './dom';

interface MenuEntry {
  id: string;
  sign: string;
  label: string;
  title?: string;
  run: () => void;
}

/** Adds an entry to a menu of the top bar, beside the one with the anchor's id, unless it is there already. Null without the anchor. */
export function addMenuEntry(where: 'before' | 'after', anchorId: string, { id, sign, label, title, run }: MenuEntry): HTMLElement | null {
  const anchor = byId(anchorId);
  if (!anchor || byId(id)) return byId(id);
  const entry = el(
    'button',
    { type: 'button', class: 'menu-entry', id, title, onclick: () => run() },
    el('span', { class: 'menu-icon', 'aria-hidden': 'true' }, sign),
    label,
  );
  anchor[where](entry);
  return entry;
}
