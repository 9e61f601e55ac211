import { byId, el, hide, show } from '../../lib/ui/dom';

const bannerId = 'tk2-autosave-error';

/** What is at risk: the book, or what stands beside it. */
type Part = 'text' | 'planning';

const messages: Partial<Record<Part, string>> = {};

/** Tells the author that something is at risk. Stays until that has been saved. */
export function showSaveError(message: string, part: Part = 'text') {
  messages[part] = message;
  showMessage();
}

export function clearSaveError(part: Part = 'text') {
  delete messages[part];
  showMessage();
}

function showMessage() {
  const message = messages.text ?? messages.planning;
  if (message === undefined) return hide(byId(bannerId));
  const banner = byId(bannerId) ?? document.body.appendChild(el('div', { id: bannerId, role: 'alert' }));
  banner.textContent = `⚠️ Speichern fehlgeschlagen – die Tintenkate bitte nicht schließen. ${message}`;
  show(banner);
}
