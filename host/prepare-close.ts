import { activeWorkId } from '../lib/key-value';

const attempts = 2;

/** What the author sees: the document object changes with every edit of the text, the counter with every input. */
const surface = () => [window.EditorBridge?.getEditor()?.state.doc, window.__tintenkateUiRevision];

const holdsWork = (workId: string) => activeWorkId() === workId && window.ManuscriptCore?.getState()?.workId === workId;

/**
 * Saves the open manuscript and answers true only when the saved text is the one that the author sees. Somebody may go
 * on typing while the save runs; then it is saved once more.
 */
export async function saveBeforeClose(): Promise<boolean> {
  const workId = activeWorkId();
  if (!window.saveLocal || !holdsWork(workId)) return false;
  for (let attempt = 0; attempt < attempts; attempt++) {
    const before = surface();
    if ((await window.saveLocal({ fullMirror: false })) !== true || !holdsWork(workId)) return false;
    if (surface().every((part, i) => part === before[i])) return true;
  }
  return false;
}

let installed = false;

/** Lets the desktop window close only after a save. Does nothing in an ordinary browser. */
export function installCloseHandshake() {
  if (installed || !window.tintenkateLifecycle) return;
  installed = true;
  window.tintenkateLifecycle.onPrepareClose(saveBeforeClose);
}
