import { reasonOf } from '../lib/text';
import { setText } from '../lib/ui/dom';

export const kicker = 'BUCHCOVER';

/** Tells the author something; resolves when it has been read. */
export async function tell(title: string, message: string, icon = 'ℹ️'): Promise<void> {
  await window.customAlert?.(title, message, icon, kicker);
}

/** True only when the author agreed. */
export async function ask(title: string, message: string, yes: string, isDangerous = false): Promise<boolean> {
  return (await window.customConfirm?.(title, message, yes, 'Abbrechen', isDangerous, kicker)) === true;
}

const failureNotice = (tag: string, title: string, icon: string, otherwise: string) => (error: unknown) => {
  console.error(tag, error);
  void tell(title, reasonOf(error) || otherwise, icon);
};

export const projectError = failureNotice('[Coverprojekt]', 'Coverprojekt', '⚠️', 'Aktion fehlgeschlagen');
export const exportError = failureNotice('[Cover] Export:', 'Cover konnte nicht ausgegeben werden', '⚠️', 'Aktion fehlgeschlagen.');
/** For everything on the tab "Profi". */
export const blockError = failureNotice('[Cover Profi]', 'Cover-Profi', 'ℹ️', 'Aktion fehlgeschlagen.');

let statusTimer: ReturnType<typeof setTimeout> | undefined;

/** Writes the line above the stage. */
export function showStatus(text: string) {
  clearTimeout(statusTimer);
  setText('coverSaveStatus', text);
}

export function showSaved() {
  showStatus('✓ Gespeichert');
  statusTimer = setTimeout(() => showStatus('Automatisch gespeichert'), 1000);
}

let alertedAt = Number.NEGATIVE_INFINITY;

/** A full store refuses every keystroke, so the notice opens at most once in five seconds. */
export function showCoverStorageError(error: unknown) {
  console.error('[Cover] Speichern fehlgeschlagen:', error);
  showStatus('⚠ Speichern fehlgeschlagen');
  if (performance.now() - alertedAt < 5000) return;
  alertedAt = performance.now();
  void tell(
    'Cover konnte nicht gespeichert werden',
    'Das Cover konnte nicht gespeichert werden. Bitte prüfe den freien Speicherplatz. Das Bild bleibt vorerst im geöffneten Cover-Studio erhalten.',
    '⚠️',
  );
}
