import { byId, el } from './dom';

interface MenuEntry {
  id: string;
  sign: string;
  label: string;
  title?: string;
  run: () => void;
}

function buildEntry({ id, sign, label, title, run }: MenuEntry): HTMLElement {
  return el(
    'button',
    { type: 'button', class: 'menu-entry', id, title, onclick: () => run() },
    el('span', { class: 'menu-icon', 'aria-hidden': 'true' }, sign),
    label,
  );
}

/** Adds an entry to a menu of the top bar, beside the one with the anchor's id, unless it is there already. Null without the anchor. */
export function addMenuEntry(where: 'before' | 'after', anchorId: string, entry: MenuEntry): HTMLElement | null {
  const anchor = byId(anchorId);
  if (anchor && !byId(entry.id)) anchor[where](buildEntry(entry));
  return byId(entry.id);
}

/** Adds a switch with a status pill behind the anchor, or at the end of the menu without one. Null when it is there already. */
export function addMenuSwitch(menu: HTMLElement, anchorId: string, entry: MenuEntry & { pillId?: string; divided?: true }) {
  if (byId(entry.id)) return null;
  const button = buildEntry(entry);
  button.append(el('span', { class: 'menu-status-pill', id: entry.pillId }));
  const added = entry.divided ? [el('div', { class: 'menu-divider' }), button] : [button];
  const anchor = byId(anchorId);
  if (anchor?.parentElement === menu) anchor.after(...added);
  else menu.append(...added);
  return button;
}

/** Shows the state of such a switch. `lit` says that it is not only on, but at work. */
export function drawMenuSwitch(id: string, { on, pill, lit = on, title }: { on: boolean; pill: string; lit?: boolean; title: string }) {
  const entry = byId(id);
  const status = entry?.querySelector('.menu-status-pill');
  if (!entry || !status || (status.textContent === pill && entry.title === title)) return;
  entry.title = title;
  entry.setAttribute('aria-pressed', String(on));
  status.textContent = pill;
  status.classList.toggle('active', lit);
}
