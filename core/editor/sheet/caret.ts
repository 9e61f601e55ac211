import { GapCursor } from 'prosemirror-gapcursor';
import { isHistoryTransaction } from 'prosemirror-history';
import { type Command, NodeSelection, Plugin, TextSelection } from 'prosemirror-state';
import type { EditorView } from 'prosemirror-view';
import { endsChapter } from '../input/placing';

/** Keeps the caret where the author is writing, so that the next letter neither gets lost nor takes anything else's place. */
export function caretPlugin() {
  return new Plugin({
    // Where a selection was deleted, the framework selects a picture or break that stands there now.
    appendTransaction(transactions, before, { selection, doc, schema, tr }) {
      const { selection: deleted } = before;
      const isNextSelected = selection instanceof NodeSelection && !deleted.empty && doc.content.size < before.doc.content.size;
      if (!isNextSelected || transactions.some(isHistoryTransaction)) return null;
      if (deleted instanceof NodeSelection && deleted.node === selection.node) return null;
      const place = transactions.reduce((position, { mapping }) => mapping.map(position), deleted.to);
      const free = selection.from < place ? selection.to : selection.from;
      tr.insert(free, schema.nodes.paragraph!.create());
      return tr.setSelection(TextSelection.create(tr.doc, free + 1));
    },
    props: {
      handleDOMEvents: {
        focus: setAnew,
        // Signs from a panel of the system, or dictated to it, come without a key. The browser would mislay its caret in the new paragraph.
        beforeinput(view, event) {
          if (event.inputType !== 'insertText' || !event.data || view.state.selection instanceof TextSelection) return false;
          writeBehindAtom(view);
          view.dispatch(view.state.tr.insertText(event.data).scrollIntoView());
          event.preventDefault();
          return true;
        },
      },
      handleClick: clickBelowPicture,
      handleKeyPress: (view, { key }) => key !== 'Enter' && writeBehindAtom(view),
      // An accent that waits for its letter, or an input method, writes past the key press.
      handleKeyDown: (view, { key }) => /^(Dead|Process)$/.test(key) && writeBehindAtom(view),
    },
    view: () => ({
      update(view, before) {
        if (view.state.doc !== before.doc && view.hasFocus()) setAnew(view);
      },
    }),
  });
}

/**
 * To be called before marks are drawn, which may be at any moment, and before a press beside the text: a caret that was moved just before
 * is not known to the editor yet, and would be back where it was.
 */
export function takeCaret(view: EditorView) {
  if (view.hasFocus()) view.dom.ownerDocument.dispatchEvent(new Event('selectionchange'));
}

/** An arrow key stops on a picture or break, or between two of them. What is typed then begins a paragraph behind that, in place of it nothing. */
function writeBehindAtom(view: EditorView): false {
  const { selection, schema, tr } = view.state;
  const isAtom = selection instanceof NodeSelection && selection.node.isBlock && selection.node.isLeaf;
  if (isAtom || selection instanceof GapCursor) {
    tr.insert(selection.to, schema.nodes.paragraph!.create());
    view.dispatch(tr.setSelection(TextSelection.create(tr.doc, selection.to + 1)));
  }
  return false;
}

/** From a picture that ends a chapter an arrow key leads below it, where a caption begins, and only then into the next title. */
export const goBelowLastPicture: Command = ({ doc, selection, tr }, dispatch) => {
  if (!(selection instanceof NodeSelection) || !endsChapter(doc, selection.to)) return false;
  dispatch?.(tr.setSelection(new GapCursor(doc.resolve(selection.to))).scrollIntoView());
  return true;
};

/** There is nothing to delete there: the framework would select the whole title, and the next letter would replace it. */
export const isAboveTitle: Command = ({ selection }) => selection instanceof GapCursor && !!selection.$head.nodeAfter?.isTextblock;

/** A click into the space above a title means the picture there, behind which the next letter goes. One beside the title means its line. */
function clickBelowPicture(view: EditorView, position: number, { clientY, shiftKey }: MouseEvent): boolean {
  const { doc, tr } = view.state;
  if (shiftKey || !endsChapter(doc, position)) return false;
  if (clientY >= (view.nodeDOM(position) as Element).getBoundingClientRect().top) return false;
  view.dispatch(tr.setSelection(NodeSelection.create(doc, position - doc.resolve(position).nodeBefore!.nodeSize)));
  return true;
}

/**
 * Chromium mislays the caret at the start of a paragraph when a picture or break is put before it: what is typed next lands above
 * them or nowhere at all. Setting the caret anew where it stands mends that.
 */
function setAnew(view: EditorView) {
  const { empty, $head } = view.state.selection;
  if (!empty || $head.parentOffset || !$head.parent.isTextblock || view.composing) return;
  const caret = getSelection();
  if (caret?.isCollapsed && view.dom.contains(caret.anchorNode)) caret.collapse(caret.anchorNode, caret.anchorOffset);
}
