import { byId } from '../../lib/ui/dom';

/** Shows at a menu entry whether its feature is on. */
export function setStatusPill(id: string, on: boolean) {
  const pill = byId(id);
  if (!pill) return;
  pill.textContent = on ? 'An' : 'Aus';
  pill.classList.toggle('active', on);
}
