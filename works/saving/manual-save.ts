import { activeWorkId } from '../../lib/store/key-value';
import { reasonOf } from '../../lib/text';
import { markDone } from '../../lib/ui/busy';
import { byId } from '../../lib/ui/dom';
import { nativeAlert } from '../../lib/ui/native-box';
import { shortcutOf } from '../../lib/ui/shortcuts';
import { refreshProjectFile, saveWorkAsFile } from '../backup/save-as';
import { changeWork } from '../library/library';
import { syncEntry } from '../library/open-entry';
import { session } from '../session';

/** Saves on the author's word, and brings library and project file up to date with it. */
async function smartSave(showFeedback = true): Promise<boolean> {
  const tell = (message: string) => {
    if (showFeedback) void nativeAlert(message);
    return false;
  };
  // While another work is being opened nothing has failed; there is just nothing to save yet.
  if (session.lockedBy) await session.whenFree();
  if ((await window.saveLocal?.()) !== true) {
    return tell('Speichern fehlgeschlagen. Bitte Tintenkate nicht schließen und eine Sicherung erstellen.');
  }
  try {
    syncEntry();
    changeWork(activeWorkId(), work => {
      work.updatedAt = Date.now();
    });
    await refreshProjectFile();
  } catch (error) {
    console.error('[Tintenkate] Speichern:', error);
    return tell(`Speichern fehlgeschlagen: ${reasonOf(error)}`);
  }
  if (showFeedback) markDone(byId('saveBtn'));
  return true;
}

async function onSaveClick() {
  const button = byId('saveBtn');
  const isSaved = await smartSave(false);
  button?.classList.toggle('doc-saved', isSaved);
  if (isSaved) {
    markDone(button, '✓', 900);
    setTimeout(() => button?.classList.remove('doc-saved'), 900);
  } else void nativeAlert('Speichern fehlgeschlagen. Das Dokument bitte vor einem Neustart sichern.');
}

function onKey(event: KeyboardEvent) {
  if (shortcutOf(event) !== 'save') return;
  event.preventDefault();
  if (!event.repeat) void smartSave();
}

export function installManualSave() {
  window.smartSave = smartSave;
  window.saveWorkAsFile = saveWorkAsFile;
  const button = byId('saveBtn');
  if (button) button.onclick = () => void onSaveClick();
  // The same function again is no second listener.
  document.addEventListener('keydown', onKey);
}
