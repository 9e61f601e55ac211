/** How the room tells what happens: the AI centre's log, the coach's badge, and the event for everybody else. */
import { byId } from '../../lib/ui/dom';
import { aiChoiceFor } from './routes';

/** Puts a line on top of the AI centre's log. */
export function log(message: string) {
  const lines = byId('systemLog');
  const time = new Date().toLocaleTimeString('de-DE', { hour: '2-digit', minute: '2-digit' });
  if (lines) lines.textContent = `[${time}] ${message}\n${(lines.textContent ?? '').slice(0, 5000)}`;
}

/** Names the model that the coach asks, or the one that has stepped in for it. */
export function updateCoachBadge({ label, place }: { label: string; place: string } = aiChoiceFor('lektor'), title = '') {
  const badge = byId('activeCoachBadge');
  if (badge) Object.assign(badge, { textContent: label, title }).dataset.place = place;
}

/** Has everything that shows a model or its readiness look again. */
export function announceChange() {
  updateCoachBadge();
  window.dispatchEvent(new Event('tintenkate:ai-changed'));
}
