import { publish } from '../../lib/publish';
import { byId } from '../../lib/ui/dom';
import { browserDictation } from './dictation-browser';
import { offlineDictation } from './dictation-offline';

/** Dictation on this machine where the desktop program offers it, else through the browser. Menu entry and Ctrl+D call the toggle. */
export function installDictation() {
  if (window.toggleDictation) return;
  const host = window.desktopDictation;
  publish({ toggleDictation: host?.transcribe ? offlineDictation(host) : browserDictation() });
  byId('audioDictateBtn')?.addEventListener('click', () => window.toggleDictation?.());
}
