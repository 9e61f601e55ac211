import { isHistoryTransaction } from 'prosemirror-history';
import { Plugin } from 'prosemirror-state';
import type { EditorView } from 'prosemirror-view';
import { isEmptyLine } from './chosen-look';
import { addMissing, beginsText, isAtFirstWords, layOut, lookAtCaret, withMissing } from './look';

// The text goes on as it was: behind a heading, divider, break or picture, after a click elsewhere, and next morning. Within the text the
// Enter key carries on the look of the line above, whatever it is.

/** While an accent waits for its letter, or an input method for its word, nothing around them may be drawn anew. So all is done before. */
function prepare(view: EditorView): false {
  const { selection, tr } = view.state;
  const { $from, empty } = selection;
  if (!empty || !isAtFirstWords($from)) return false;
  const look = lookAtCaret(view.state);
  if (beginsText($from)) layOut(tr, $from, look);
  const marks = view.state.storedMarks ?? (look.marks.length ? look.marks : null);
  // The words alone are one step to undo.
  if (tr.docChanged || marks !== view.state.storedMarks) view.dispatch(tr.setStoredMarks(marks).setMeta('addToHistory', false));
  return false;
}

/** Only the first letter of a line, and a new paragraph, look at the text near it. */
export function goingOnPlugin() {
  return new Plugin({
    appendTransaction(edits, before, state) {
      const { doc, selection, storedMarks, tr } = state;
      const { $from, empty } = selection;
      const { $from: $earlier } = before.selection;
      const line = $from.parent;
      const wasEmpty = isAtFirstWords($earlier);
      if (!empty || !/^(paragraph|heading)$/.test(line.type.name) || (line.content.size && !wasEmpty)) return null;
      if (edits.some(isHistoryTransaction)) return null;

      if (line === $earlier.parent) {
        if (!storedMarks || before.storedMarks) return null;
        // Whoever chooses italics for her next words has not chosen another font.
        const marks = withMissing(storedMarks, lookAtCaret(state).marks);
        return marks.length > storedMarks.length ? tr.setStoredMarks(marks) : null;
      }
      const isNew = isEmptyLine(line) && doc.childCount > before.doc.childCount;
      const isFirstLetter = line.content.size > 0 && doc.childCount === before.doc.childCount && $from.before() === $earlier.before();
      // What is pasted has its look already, and an accent was prepared for.
      const isWritten = !edits.some(edit => edit.getMeta('paste') || edit.getMeta('composition') !== undefined);
      if (!isNew && !(isFirstLetter && isWritten)) return null;
      const needsFont = isFirstLetter && !before.storedMarks;
      const begins = beginsText($from);
      if (!needsFont && !begins) return null;
      const look = lookAtCaret(state);
      if (needsFont) addMissing(tr, $from.before(), look.marks);
      if (begins) layOut(tr, $from, look);
      return tr.docChanged ? tr.setStoredMarks(storedMarks) : null;
    },
    props: { handleDOMEvents: { compositionstart: prepare } },
  });
}
