import { editors } from '../sheet/elements';

/** From this many characters on a manuscript is long: everything that follows input becomes more patient. */
const longFrom = 30_000;
const remeasureEvery = 64;

let known: boolean | null = null;

/** Whether the sheet holds a long manuscript. Remembered, so it may be asked at every keystroke. */
export function isLongManuscript(): boolean {
  try {
    return (known ??= countCharacters() >= longFrom);
  } catch {
    return false;
  }
}

/** Measures anew when forced or when enough has been typed since; answers like `isLongManuscript`. */
export function refreshLongManuscriptFlag(force = false): boolean {
  if (force || (window.__tintenkateUiRevision ?? 0) % remeasureEvery === 0) known = null;
  return isLongManuscript();
}

function countCharacters(): number {
  const doc = window.EditorBridge?.getEditor()?.state.doc;
  // The editor knows its size, of which each block's two borders are no text. Reading the text would walk the whole book.
  if (doc) return doc.content.size - 2 * doc.childCount;
  return editors().reduce((sum, editor) => sum + (editor.textContent?.length ?? 0), 0);
}
