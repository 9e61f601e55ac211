import { activeWorkId } from '../../lib/store/key-value';

/** A notice of the studio; resolves when it has been read. */
export async function tell(title: string, message: string, icon: string, kicker: string): Promise<void> {
  await window.customAlert?.(title, message, icon, kicker);
}

/** Says that a tool has nothing to work on. */
export const tellNoText = (kicker: string) => tell('Kein Text', 'Kein Text im Manuskript vorhanden.', '⚠️', kicker);

/** Says why a passage of a report can't be shown or changed. */
export const showJumpMissing = (message: string) => tell('Fundstelle nicht gefunden', message, '📍', 'LEKTOR');

/** Whether a result was made for another work than the open one; the author is told then. */
export function refusesOtherWork(workId: string, say: (message: string) => unknown = showJumpMissing): boolean {
  if (workId === activeWorkId()) return false;
  say('Das Werk wurde seit der Analyse gewechselt. Bitte den Text erneut analysieren.');
  return true;
}

/** Appends text to the work that it was made for. False when nothing was inserted; the author has been told why. */
export function appendToWork(text: string, workId: string, kicker: string): boolean {
  const refuse = (message: string) => void tell('Nicht eingefügt', message, '⚠️', kicker);
  if (refusesOtherWork(workId, refuse)) return false;
  if (window.insertTextIntoManuscript?.(text)) return true;
  refuse('Der Text konnte nicht eingefügt werden. Dein Manuskript ist unverändert. Bitte versuche es gleich noch einmal.');
  return false;
}
