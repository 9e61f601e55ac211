import { byId } from './dom';

/** Shows the state of a switch in a menu of the top bar. `lit` says that it is not only on, but at work. */
export function drawMenuSwitch(id: string, { on, pill, lit = on, title }: { on: boolean; pill: string; lit?: boolean; title: string }) {
  const entry = byId(id);
  const status = entry?.querySelector('.menu-status-pill');
  if (!entry || !status || (status.textContent === pill && entry.title === title)) return;
  entry.title = title;
  entry.setAttribute('aria-pressed', String(on));
  status.textContent = pill;
  status.classList.toggle('active', lit);
}
