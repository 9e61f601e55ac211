import { byId, el, hide, show } from '../../lib/ui/dom';

const bannerId = 'tk2-autosave-error';

/** Tells the author that text is at risk. Stays until a save has succeeded. */
export function showSaveError(message: string) {
  const banner = byId(bannerId) ?? document.body.appendChild(el('div', { id: bannerId, role: 'alert' }));
  banner.textContent = `⚠️ Speichern fehlgeschlagen – die Tintenkate bitte nicht schließen. ${message}`;
  show(banner);
}

export function clearSaveError() {
  hide(byId(bannerId));
}
