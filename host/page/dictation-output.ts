import { Queue } from '../../lib/async/queue';
import { activeWorkId } from '../../lib/store/key-value';
import { byId, setText } from '../../lib/ui/dom';
import { nativeAlert } from '../../lib/ui/native-box';

/** Shows at the menu entry and in the dictation box whether the microphone is on. `startLabel` is what the button says while it is not. */
export function showDictating(on: boolean, startLabel: string) {
  for (const id of ['dictateStatusPill', 'audioDictateStatusPill']) {
    setText(id, on ? 'An (🔴)' : 'Aus');
    byId(id)?.classList.toggle('active', on);
  }
  setText('audioDictateBtn', on ? '⏹ Aufnahme stoppen' : startLabel);
  byId('audioDictateBtn')?.classList.toggle('recording', on);
}

/** A notice from dictation. */
export function dictationNotice(message: string): Promise<void> {
  return window.customAlert?.('Diktat', message, '🎙️', 'AUDIO') ?? nativeAlert(`🎙️ ${message}`);
}

const inOrder = new Queue();

/** Appends what was recognised to the work that it was spoken for. What can't go there is shown, so that it is not lost. */
export function writeDictated(recognised: string, workId: string): Promise<void> {
  const text = recognised.trim();
  return inOrder.add(async () => {
    if (!text) return;
    await window.TintenkateSession?.whenFree();
    const isSameWork = activeWorkId() === workId;
    if (isSameWork && window.insertTextIntoManuscript?.(` ${text} `)) return;
    const reason = isSameWork ? 'Das Manuskript nimmt gerade keinen Text an.' : 'Inzwischen ist ein anderes Werk geöffnet.';
    void dictationNotice(`${reason} Diese Worte wurden deshalb nicht eingefügt:\n\n${text}`);
  });
}
