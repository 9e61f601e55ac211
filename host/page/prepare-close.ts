import { whatEndsWithWindow } from '../../lib/long-work';
import { whyRefused } from '../../lib/store/indexed-store';
import { journalTrouble, keysAreSafe } from '../../lib/store/key-journal';
import { activeWorkId } from '../../lib/store/key-value';
import { declineBoxes } from '../../lib/ui/native-box';
import { completeSecondCopy } from '../second-copy/in-page';
import { finishDictation } from './dictation';

const attempts = 2;
const longestWait = 10_000;

/** What the author sees: the document object changes with every edit of the text, the counter with every input. */
const surface = () => [window.EditorBridge?.getEditor()?.state.doc, window.__tintenkateUiRevision];

const holdsWork = (workId: string) => activeWorkId() === workId && window.ManuscriptCore?.getState()?.workId === workId;

/** Waits for a work that is just being opened or exchanged: until it is there, there is nothing to save and no save succeeds. */
async function openingDone() {
  const session = window.TintenkateSession;
  if (!session) return;
  const isOpen = () => session.phase !== 'none' && session.phase !== 'loading' && !session.lockedBy;
  if (isOpen()) return;
  // The opening may itself be waiting for an answer, and the author has chosen to leave instead.
  const stopDeclining = declineBoxes();
  await new Promise<void>(resolve => {
    const done = () => {
      clearTimeout(timer);
      stop();
      stopDeclining();
      resolve();
    };
    const timer = setTimeout(done, longestWait);
    const stop = session.onChange(() => isOpen() && done());
  });
}

/** What was spoken and is not recognised yet would end with the window. When that takes too long, the author is asked about it. */
const dictationDone = () => Promise.race([finishDictation(), new Promise(resolve => setTimeout(resolve, longestWait))]);

/**
 * Saves the open manuscript and answers true only when the saved text is the one that the author sees. Somebody may go
 * on typing while the save runs; then it is saved once more.
 */
export async function saveBeforeClose(): Promise<boolean> {
  await openingDone();
  const workId = activeWorkId();
  if (!window.saveLocal || !holdsWork(workId)) return false;
  for (let attempt = 0; attempt < attempts; attempt++) {
    const before = surface();
    if ((await window.saveLocal({ fullMirror: false })) !== true || !holdsWork(workId)) return false;
    if (surface().every((part, i) => part === before[i])) return true;
  }
  return false;
}

/** Together with the waits of the save it stays below the time that the host gives the page. */
const longestCopy = 15_000;

const unsafePlanning = 'Figuren, Zeitleiste, Kommentare, geparkte Texte und Cover sind noch nicht gespeichert.';

/** The second copy is completed also after a failed save, and never keeps the window open. */
export async function saveAndCopy(): Promise<boolean> {
  await dictationDone();
  const isSaved = await saveBeforeClose();
  const saved = surface();
  window.syncCurrentEditorToActiveWork?.();
  await completeSecondCopy(longestCopy);
  const isSafe = isSaved && (surface().every((part, i) => part === saved[i]) || (await saveBeforeClose()));
  if (!isSafe && whyRefused()) throw new Error(whyRefused());
  if (!(await keysAreSafe())) throw new Error(`${unsafePlanning} ${journalTrouble()}`);
  return isSafe;
}

let installed = false;

/** Lets the desktop window close only after a save. Does nothing in an ordinary browser. */
export function installCloseHandshake() {
  if (installed || !window.tintenkateLifecycle) return;
  installed = true;
  window.tintenkateLifecycle.onPrepareClose(async () => {
    const isSafe = await saveAndCopy();
    const ends = whatEndsWithWindow();
    return isSafe && ends ? { ends } : isSafe;
  });
}
