import { publish } from '../../lib/publish';
import { byId } from '../../lib/ui/dom';
import { browserDictation } from './dictation-browser';
import { offlineDictation } from './dictation-offline';

let offline: ReturnType<typeof offlineDictation> | undefined;

/** Ends a dictation; resolves when its last sentence stands in the manuscript. */
export const finishDictation = async () => offline?.finish();

/** Dictation on this machine where the desktop program offers it, else through the browser. Menu entry and Ctrl+D call the toggle. */
export function installDictation() {
  const host = window.desktopDictation;
  offline = host?.transcribe && offlineDictation(host);
  publish({ toggleDictation: offline?.toggle ?? browserDictation() });
  byId('audioDictateBtn')?.addEventListener('click', () => window.toggleDictation?.());
}
