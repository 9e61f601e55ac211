/*
 * Ties the events of `desktopSetup` to the set-up dialog. The first status of a run switches the
 * dialog to its running look, resets the bar and opens it; later ones only change the message.
 * `isRunning`, shared by the handlers, tells a new run from one whose window was put away.
 */
import { byId, setText } from '../../lib/ui/dom';
import { closeModal, openModal } from '../../lib/ui/modal';
import { writingPause } from '../../lib/ui/writing-pause';

function showProgress(pct: number, status: string) {
  byId('aiSetupProgressBar')?.style.setProperty('width', `${pct}%`);
  setText('aiSetupPercent', `${pct} %`);
  if (status) setText('aiSetupDetail', status);
}

/** Shows how the set-up of the local model goes. The author can put the window away and write on; it stays away for that run. */
export function installSetupWindow() {
  const setup = window.desktopSetup;
  const dialog = byId('aiSetupModal')!;
  if (!setup) return;
  const away = dialog.querySelector('button')!;
  let isRunning = false;
  const setRunning = (runs: boolean) => {
    isRunning = runs;
    setText('aiSetupTitle', runs ? 'Lokale KI wird eingerichtet…' : 'Einrichtung fehlgeschlagen');
    for (const part of dialog.querySelectorAll<HTMLElement>('.tk-bar,footer')) part.hidden = !runs;
    away.textContent = runs ? 'Im Hintergrund fortsetzen' : 'Schließen';
  };

  setup.onStatus(({ msg }) => {
    setText('aiSetupMsg', msg);
    // Without this return, the next status would reopen a dialog that the author had put away.
    if (isRunning) return;
    setRunning(true);
    showProgress(0, 'Initialisiere …');
    openModal(dialog, { insists: true, focus: away });
  });
  setup.onProgress(({ pct, status }) => showProgress(pct, status));
  setup.onFinished(() => {
    isRunning = false;
    closeModal(dialog);
  });
  setup.onError(async ({ error }) => {
    setRunning(false);
    setText('aiSetupMsg', `Hinweis: ${error}`);
    await writingPause();
    // A new run may have begun during the pause; its dialog must not be opened on behalf of the
    // old failure.
    if (dialog.hidden && !isRunning) openModal(dialog, { insists: true, focus: away });
  });
}
