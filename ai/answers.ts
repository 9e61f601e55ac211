/** What the author can do with an answer. Each says so itself when it could not be done. */
import { activeWorkId } from '../lib/store/key-value';
import { el } from '../lib/ui/dom';

/** Stands in place of an answer that came after the author had opened another work. */
export const DROPPED = 'Die Antwort galt einem anderen Werk und wurde verworfen.';

/** The line below an answer that is not the whole one; nothing without a note. */
export const cutOffLine = (note: string) => !!note && el('p', { class: 'answer-note', role: 'note' }, note);

const reasons = {
  'other work': 'Dieser Text wurde für ein anderes Werk geschrieben. Öffne es wieder, um ihn dort einzufügen, oder kopiere ihn.',
  'no chapter': 'Das Kapitel, für das dieser Text geschrieben wurde, gibt es nicht mehr. Kopiere ihn, um ihn anderswo einzufügen.',
  refused: 'Der Text konnte gerade nicht eingefügt werden. Dein Manuskript ist unverändert.',
};

/** Tells the author why an answer did not get into the text. Always false. */
export function notInserted(reason: keyof typeof reasons): false {
  void window.customAlert?.('Nicht eingefügt', reasons[reason], '⚠️', 'KI');
  return false;
}

/** Tells her that it went into a chapter that had to be opened for it. */
export const sayInserted = (chapter: string) =>
  void window.customAlert?.(
    'Eingefügt',
    `Der Text steht am Ende ${chapter ? `von „${chapter}“` : 'deines Buchs'}. Dafür wurde er geschrieben.`,
    '✓',
    'KI',
  );

/** Whether the work that an answer was asked for is the open one. */
export const isAskedWork = (workId: string) => workId === activeWorkId() || notInserted('other work');

/** Makes a change of the manuscript, in the work that was asked about only. True when `insert` says that it has happened. */
export function insertAnswer(workId: string, insert: () => boolean | undefined): boolean {
  return isAskedWork(workId) && (insert() || notInserted('refused'));
}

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
