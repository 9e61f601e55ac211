/** What the author can do with an answer. Each says so itself when it could not be done. */
import { activeWorkId } from '../lib/store/key-value';

/** Stands in place of an answer that came after the author had opened another work. */
export const DROPPED = 'Die Antwort galt einem anderen Werk und wurde verworfen.';

/** Stands beside an answer of a model that had to be stopped. */
export const CUT_OFF = '✂ Hier bricht die Antwort ab: Die KI hat kein Ende gefunden.';

const notInserted = (message: string) => void window.customAlert?.('Nicht eingefügt', message, '⚠️', 'KI');

/** Whether the work that an answer was asked for is the open one. */
export function isAskedWork(workId: string): boolean {
  if (workId === activeWorkId()) return true;
  notInserted('Dieser Text wurde für ein anderes Werk geschrieben. Öffne es wieder, um ihn dort einzufügen, oder kopiere ihn.');
  return false;
}

/** Makes a change of the manuscript, in the work that was asked about only. True when `insert` says that it has happened. */
export function insertAnswer(workId: string, insert: () => boolean | undefined): boolean {
  if (!isAskedWork(workId)) return false;
  if (insert()) return true;
  notInserted('Der Text konnte gerade nicht eingefügt werden. Dein Manuskript ist unverändert.');
  return false;
}

/** Appends text at the end of the sheet, as one undo step. */
export const appendAnswer = (workId: string, text: string) => insertAnswer(workId, () => window.insertTextIntoManuscript?.(text));

/** True when the clipboard has taken the text. */
export async function copyAnswer(text: string): Promise<boolean> {
  try {
    await navigator.clipboard.writeText(text);
    return true;
  } catch (error) {
    console.warn('[Tintenkate] Die Zwischenablage hat den Text nicht angenommen:', error);
    return false;
  }
}
