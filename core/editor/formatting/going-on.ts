import { isHistoryTransaction } from 'prosemirror-history';
import type { Mark, Node, ResolvedPos } from 'prosemirror-model';
import { type EditorState, Plugin, PluginKey, type Transaction } from 'prosemirror-state';
import type { EditorView } from 'prosemirror-view';
import { isSetApart } from './main-text';
import { addMissing, type Look, largestText, usualLook } from './running-text';
import { points } from './text-size';

// The text goes on as it was: behind a heading, divider, break or picture, after a click elsewhere, and next morning. Within the text the
// Enter key carries on the look of the line above, whatever it is.

/** What was chosen in an empty line of a book without text: a heading or picture may come first. */
const key = new PluginKey<Look>('chosenLook');

const nothing: Look = { marks: [], textAlign: null, lineHeight: null };

const isFont = ({ type }: Mark) => type.name === 'fontFamily' || type.name === 'fontSize';

const isEmptyLine = ({ type, content, attrs }: Node) =>
  type.name === 'paragraph' && !content.size && attrs.frontMatterGapMm == null && !attrs.tocRole;

/** What the Enter key carries into a new line was not chosen for it, and what was chosen for words is used up by them, but not by a title. */
function choose(tr: Transaction, choice: Look, before: EditorState, { doc, selection, storedMarks }: EditorState): Look {
  const line = selection.$from.parent;
  const earlier = before.selection.$from.parent;
  const isSameLine = doc.childCount === before.doc.childCount;
  if (!isSameLine && earlier.type.name === 'paragraph' && earlier.content.size) return nothing;
  if (!isSameLine || !isEmptyLine(earlier) || !isEmptyLine(line)) return choice;
  if (!tr.docChanged) {
    const chosen = tr.selectionSet ? [] : (storedMarks ?? []).filter(mark => isFont(mark) && !mark.isInSet(before.storedMarks ?? []));
    return chosen.length ? { ...choice, marks: chosen.reduce((marks, mark) => mark.addToSet(marks), choice.marks) } : choice;
  }
  const changed = (['textAlign', 'lineHeight'] as const).filter(name => line.attrs[name] !== earlier.attrs[name]);
  return { ...choice, ...Object.fromEntries(changed.map(name => [name, line.attrs[name]])) };
}

/** The look in which the text goes on in the paragraph at this place. */
function lookAhead(state: EditorState, $from: ResolvedPos): Look {
  const index = $from.index(0);
  const usual = usualLook(state, index);
  if (usual) return usual;
  const { marks, textAlign, lineHeight } = key.getState(state)!;
  // A line height for the whole book is also that of its headings.
  const heading = state.doc.children.slice(0, index).findLast(({ type, attrs }) => type.name === 'heading' && attrs.lineHeight);
  return {
    marks: marks.filter(({ attrs }) => !(points(attrs.size ?? '') > largestText)),
    textAlign: isSetApart(textAlign) ? null : textAlign,
    lineHeight: lineHeight ?? heading?.attrs.lineHeight ?? null,
  };
}

/** The marks of what is typed next into the empty paragraph at the caret; null anywhere else, and where some have been chosen. */
export function marksAhead(state: EditorState): readonly Mark[] | null {
  const { $from, empty } = state.selection;
  return empty && !state.storedMarks && isEmptyLine($from.parent) ? lookAhead(state, $from).marks : null;
}

/**
 * Whether a text begins here instead of going on: nothing but empty lines stands between this paragraph and something else. In a list each
 * item does.
 */
function beginsText(doc: Node, $from: ResolvedPos): boolean {
  if ($from.depth !== 1) return $from.node(-1).type.name === 'list_item';
  if ($from.parent.attrs.textbox) return false;
  let above = $from.index(0) - 1;
  while (above > 0 && isEmptyLine(doc.child(above))) above--;
  return above < 0 || doc.child(above).type.name !== 'paragraph' || doc.child(above).attrs.textbox;
}

/** Gives the paragraph at the caret what it has not got of its own. */
function layOut(tr: Transaction, $from: ResolvedPos, look: Look) {
  for (const name of ['textAlign', 'lineHeight'] as const) {
    if (look[name] && !$from.parent.attrs[name]) tr.setNodeAttribute($from.before(), name, look[name]);
  }
}

/** While an accent waits for its letter, or an input method for its word, nothing around them may be drawn anew. So all is done before. */
function prepare(view: EditorView): false {
  const { selection, tr } = view.state;
  const { $from, empty } = selection;
  if (!empty || !isEmptyLine($from.parent)) return false;
  const look = lookAhead(view.state, $from);
  if (beginsText(tr.doc, $from)) layOut(tr, $from, look);
  const marks = view.state.storedMarks ?? (look.marks.length ? look.marks : null);
  // The words alone are one step to undo.
  if (tr.docChanged || marks !== view.state.storedMarks) view.dispatch(tr.setStoredMarks(marks).setMeta('addToHistory', false));
  return false;
}

/** Only the first letter of a paragraph, and a new paragraph, look at the text above. */
export function goingOnPlugin() {
  return new Plugin<Look>({
    key,
    state: {
      init: (_, { doc }) => {
        const { textAlign = null, lineHeight = null } = doc.childCount === 1 && isEmptyLine(doc.firstChild!) ? doc.firstChild!.attrs : {};
        return { marks: [], textAlign, lineHeight };
      },
      apply: choose,
    },
    appendTransaction(edits, before, state) {
      const { doc, selection, storedMarks, tr } = state;
      const { $from, empty } = selection;
      const { $from: $earlier } = before.selection;
      const line = $from.parent;
      const wasEmpty = isEmptyLine($earlier.parent);
      if (!empty || line.type.name !== 'paragraph' || (line.content.size && !wasEmpty) || edits.some(isHistoryTransaction)) return null;

      if (line === $earlier.parent) {
        if (!storedMarks || before.storedMarks) return null;
        // Whoever chooses italics for her next words has not chosen another font.
        const missing = lookAhead(state, $from).marks.filter(({ type }) => !type.isInSet(storedMarks));
        return missing.length ? tr.setStoredMarks(missing.reduce((marks, mark) => mark.addToSet(marks), storedMarks)) : null;
      }
      const isNew = isEmptyLine(line) && doc.childCount > before.doc.childCount;
      const isFirstLetter = line.content.size > 0 && doc.childCount === before.doc.childCount && $from.before() === $earlier.before();
      const isWritten = !edits.some(edit => edit.getMeta('paste') || edit.getMeta('composition') !== undefined);
      if (!isNew && !(isFirstLetter && isWritten)) return null;
      const needsFont = isFirstLetter && !before.storedMarks;
      const begins = beginsText(doc, $from);
      if (!needsFont && !begins) return null;
      const look = lookAhead(state, $from);
      if (needsFont) addMissing(tr, $from.before(), look.marks);
      if (begins) layOut(tr, $from, look);
      return tr.docChanged ? tr.setStoredMarks(storedMarks) : null;
    },
    props: { handleDOMEvents: { compositionstart: prepare } },
  });
}
