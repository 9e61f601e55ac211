import { whatEndsWithWindow } from '../../lib/long-work';
import { whyRefused } from '../../lib/store/indexed-store';
import { journalTrouble, keysAreSafe } from '../../lib/store/key-journal';
import { activeWorkId } from '../../lib/store/key-value';
import { declineBoxes } from '../../lib/ui/native-box';
import { isWriting, writingPause } from '../../lib/ui/writing-pause';
import type { CloseAnswer } from '../published';
import { completeSecondCopy } from '../second-copy/in-page';
import { finishDictation } from './dictation';

/** The host takes silence of half a minute for a failed save. */
const longestAnswer = 25_000;
const longestWait = 10_000;
/** Text that changes by itself, as under a late answer, is given so long to come to rest. */
const settlingTime = 250;

const wait = (time: number) => new Promise<void>(resolve => setTimeout(resolve, time));
const timeUntil = (latest: number) => Math.max(0, latest - performance.now());

/** What the author sees: the document object changes with every edit of the text, the counter with every input. */
const surface = () => [window.EditorBridge?.getEditor()?.state.doc, window.__tintenkateUiRevision];

const holdsWork = (workId: string) => activeWorkId() === workId && window.ManuscriptCore?.getState()?.workId === workId;

/** Waits for a work that is just being opened or exchanged: until it is there, there is nothing to save and no save succeeds. */
async function openingDone(longest: number) {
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
    const timer = setTimeout(done, longest);
    const stop = session.onChange(() => isOpen() && done());
  });
}

/** What was spoken and is not recognised yet would end with the window. When that takes too long, the author is asked about it. */
const dictationDone = () => Promise.race([finishDictation(), wait(longestWait)]);

const pauseBefore = (latest: number) => Promise.race([writingPause(), wait(timeUntil(latest))]);

/**
 * Saves the open manuscript and answers true only when the saved text is the one that the author sees. Who goes on typing is waited
 * for, and the text is then saved once more; "later" when she makes no pause.
 */
export async function saveBeforeClose(latest = performance.now() + longestAnswer): Promise<boolean | 'later'> {
  await openingDone(Math.min(longestWait, timeUntil(latest)));
  const workId = activeWorkId();
  if (!window.saveLocal || !holdsWork(workId)) return false;
  for (;;) {
    const before = surface();
    if ((await window.saveLocal({ fullMirror: false })) !== true || !holdsWork(workId)) return false;
    await pauseBefore(latest);
    if (surface().every((part, i) => part === before[i])) return true;
    if (!timeUntil(latest)) return isWriting() && 'later';
    await wait(settlingTime);
  }
}

const longestCopy = 15_000;

const unsafePlanning = 'Figuren, Zeitleiste, Kommentare, geparkte Texte und Cover sind noch nicht gespeichert.';

/** The second copy is completed also after a failed save, and never keeps the window open. */
async function saveAndCopy(latest: number): Promise<boolean | 'later'> {
  await dictationDone();
  const isSaved = await saveBeforeClose(latest);
  if (isSaved === 'later') return isSaved;
  const saved = surface();
  window.syncCurrentEditorToActiveWork?.();
  await completeSecondCopy(Math.min(longestCopy, timeUntil(latest)));
  const isStill = () => !isWriting() && surface().every((part, i) => part === saved[i]);
  const isSafe = isSaved && (isStill() || (await saveBeforeClose(latest)));
  if (!isSafe && whyRefused()) throw new Error(whyRefused());
  if (!(await keysAreSafe())) throw new Error(`${unsafePlanning} ${journalTrouble()}`);
  return isSafe;
}

/**
 * What the host gets to know before the window closes. The answer comes in a pause: who types on has pressed the keys for closing by
 * mistake, or is still at her last sentence, and her next keys would answer the host's question.
 */
export async function prepareClose(): Promise<CloseAnswer> {
  const latest = performance.now() + longestAnswer;
  const saving = saveAndCopy(latest);
  await saving.catch(() => {});
  const wasWriting = isWriting();
  await pauseBefore(latest);
  if (isWriting()) return 'later';
  const isSaved = await saving;
  const isSafe = isSaved === true && wasWriting ? await saveBeforeClose(latest) : isSaved;
  const ends = whatEndsWithWindow();
  return isSafe === true && ends ? { ends } : isSafe;
}

/** Lets the desktop window close only after a save. Does nothing in an ordinary browser. */
export function installCloseHandshake() {
  window.tintenkateLifecycle?.onPrepareClose(prepareClose);
}
