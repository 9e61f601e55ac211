import { byId, el } from './dom';

interface MenuEntry {
  id: string;
  icon: string;
  label: string;
  /** Id of a pill at the right end, which says whether the feature is on. */
  pill?: string;
  use: () => void;
}

/** Adds an entry to the menu in which the anchor stands, right after it. Does nothing when it is there already, or no anchor is. */
export function addMenuEntryAfter(anchorId: string, { id, icon, label, pill, use }: MenuEntry, divider = false) {
  const anchor = byId(anchorId);
  if (!anchor || byId(id)) return;
  const entry = el(
    'button',
    { type: 'button', class: 'menu-entry', id, onclick: use },
    el('span', { class: 'menu-icon', 'aria-hidden': 'true' }, icon),
    label,
    pill && el('span', { class: 'menu-status-pill', id: pill }),
  );
  if (divider) anchor.after(el('div', { class: 'menu-divider' }), entry);
  else anchor.after(entry);
}
