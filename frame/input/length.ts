import { editors } from '../sheet/elements';

/** From this many characters on a manuscript is long: everything that follows input becomes more patient. */
const longFrom = 30_000;

/** Whether the sheet holds a long manuscript. */
export function isLongManuscript(): boolean {
  const doc = window.EditorBridge?.getEditor()?.state.doc;
  // The editor knows its size, of which each block's two borders are no text. Reading the text would walk the whole book.
  const length = doc ? doc.content.size - 2 * doc.childCount : editors().reduce((sum, editor) => sum + editor.textContent.length, 0);
  return length >= longFrom;
}
