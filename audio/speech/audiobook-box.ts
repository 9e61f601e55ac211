import { busy } from '../../lib/ui/busy';
import { byId, hide, setText, show } from '../../lib/ui/dom';
import { nativeAlert } from '../../lib/ui/native-box';

const LINE = 'audiobookProgressInfo';

async function exportWithProgressLine() {
  const loaded = await import('./audiobook-export').catch(error => console.error('Audiobook Export Error:', error));
  if (!loaded) return nativeAlert('Die Archiv-Bibliothek für den Hörbuch-Export fehlt. Bitte starte die Tintenkate neu.');
  show(byId(LINE));
  await loaded.exportAudiobook();
  hide(byId(LINE));
}

/** The third box of the audio panel. What makes the audiobook is loaded at the first click. */
export function installAudiobookBox() {
  const button = byId<HTMLButtonElement>('exportOfflineAudiobookBtn')!;
  button.addEventListener('click', () => busy(button, null, exportWithProgressLine));
  window.desktopAudio?.onProgress(({ message, pct }) => {
    // A download goes on after a cancelled export, when the overlay may belong to somebody else.
    if (!button.disabled) return;
    if (message) setText(LINE, message);
    window.updateManuscriptLoadingOverlay?.(message || 'Lade Sprachmodell …', pct);
  });
}
