import {
  baseKeymap,
  chainCommands,
  createParagraphNear,
  joinTextblockBackward,
  joinTextblockForward,
  liftEmptyBlock,
  newlineInCode,
  splitBlockAs,
  toggleMark,
} from 'prosemirror-commands';
import { redo, undo } from 'prosemirror-history';
import { undoInputRule } from 'prosemirror-inputrules';
import { keymap } from 'prosemirror-keymap';
import type { Node, NodeType, ResolvedPos, Schema } from 'prosemirror-model';
import { liftListItem, sinkListItem, splitListItem, wrapInList } from 'prosemirror-schema-list';
import { type Command, Selection, TextSelection, type Transaction } from 'prosemirror-state';
import { isWriting } from '../../../lib/ui/writing-pause';
import { hasPushed } from '../document/block-layout';
import { onLines } from '../formatting/formatting';
import { layOut, lookAt } from '../formatting/look';
import { goBelowLastPicture, isAboveTitle } from '../sheet/caret';
import { beginParagraph } from '../sheet/first-words';
import { backOnLine, isRaised } from './raised';

/** The sheet's own keys; every other editing key comes from the framework's base key map behind it. */
export function sheetKeys(schema: Schema) {
  const { strong, em, underline } = schema.marks;
  const { bullet_list, ordered_list, list_item, hard_break } = schema.nodes;
  return keymap({
    'Mod-z': undo,
    'Mod-y': redo,
    'Shift-Mod-z': redo,
    'Mod-b': toggleMark(strong!),
    'Mod-i': toggleMark(em!),
    'Mod-u': toggleMark(underline!),
    Enter: chainCommands(
      beginParagraph,
      keepMarks(chainCommands(splitItem(list_item!), newlineInCode, createParagraphNear, liftEmptyBlock, splitBlockAs(layoutAfterSplit))),
    ),
    'Shift-Enter': chainCommands(beginParagraph, newlineInCode, (state, dispatch) => {
      dispatch?.(backOnLine(state.tr.replaceSelectionWith(hard_break!.create()), state.selection.from).scrollIntoView());
      return true;
    }),
    // Only at the start of a block: there it takes back the list or heading that a typed "1. " has made of the line.
    Backspace: chainCommands(
      (state, dispatch) => state.selection.$from.parentOffset === 0 && undoInputRule(state, dispatch),
      joinPushedLine(joinTextblockBackward, 1),
      deleteBeforeInitial(1),
      deleteBesideInitial(-1),
    ),
    Delete: chainCommands(isAboveTitle, joinPushedLine(joinTextblockForward, 0), deleteBeforeInitial(0), deleteBesideInitial(1)),
    Home: beforeInitial(false),
    'Shift-Home': beforeInitial(true),
    End: pastInitial(false),
    'Shift-End': pastInitial(true),
    ArrowDown: chainCommands(goBelowLastPicture, fromInitial('line', false)),
    'Shift-ArrowDown': fromInitial('line', true),
    ArrowRight: chainCommands(goBelowLastPicture, fromInitial('character', false)),
    'Shift-ArrowRight': fromInitial('character', true),
    'Ctrl-Home': toStart,
    'Ctrl-End': toEnd,
    // A hand that indents by habit must not write on into a button. After a pause the key leaves the sheet.
    Tab: isWriting,
    'Mod-[': liftListItem(list_item!),
    'Mod-]': sinkListItem(list_item!),
    'Shift-Ctrl-8': onLines(wrapInList(bullet_list!)),
    'Shift-Ctrl-9': onLines(wrapInList(ordered_list!)),
  });
}

export const baseKeys = keymap(baseKeymap);

/** For the browser a line begins behind the initial that floats beside it. */
const beforeInitial =
  (isExtending: boolean): Command =>
  ({ doc, selection, tr }, dispatch, view) => {
    const { $head, anchor } = selection;
    const end = endOfInitial($head.parent);
    const shown = end && view?.hasFocus() ? getSelection() : null;
    if (!shown) return false;
    // Only the browser knows on which line a caret between two of them is. Sent there once more, a selection would go a line higher.
    shown.modify(isExtending ? 'extend' : 'move', 'backward', 'lineboundary');
    const reached = view!.posAtDOM(shown.focusNode!, shown.focusOffset);
    const start = $head.start();
    const head = reached > start + end ? reached : start;
    dispatch?.(tr.setSelection(TextSelection.create(doc, isExtending ? anchor : head, head)).scrollIntoView());
    return true;
  };

/** For the browser the initial is a line of its own, too, and ends there. From behind the next letter it finds the end of the real line. */
const pastInitial =
  (isExtending: boolean): Command =>
  ({ doc, selection, tr }, dispatch) => {
    const { $head, anchor } = selection;
    const end = endOfInitial($head.parent);
    if (!end || $head.parentOffset > end || !$head.parent.nodeAt(end)?.isText) return false;
    const behind = $head.start() + end + 1;
    dispatch?.(tr.setSelection(TextSelection.create(doc, isExtending ? anchor : behind, behind)));
    return false;
  };

/** Right behind the initial the next letter begins at the same place in the text, and the framework would put the caret back. */
const fromInitial =
  (unit: 'line' | 'character', isExtending: boolean): Command =>
  (state, dispatch, view) => {
    const { doc, selection, tr } = state;
    const { $head, anchor, empty } = selection;
    const end = endOfInitial($head.parent);
    const { parentOffset } = $head;
    if (!end || parentOffset > end || !view?.hasFocus()) return false;
    if (unit === 'character' && (parentOffset < end || !(empty || isExtending) || !$head.parent.nodeAt(end)?.isText)) return false;
    // What follows a single line may be a picture, which the framework selects.
    if (unit === 'line' && view.endOfTextblock('down')) return pastInitial(isExtending)(state, dispatch);
    const shown = getSelection()!;
    const goOn = () => {
      shown.modify(isExtending ? 'extend' : 'move', 'forward', unit);
      return view.posAtDOM(shown.focusNode!, shown.focusOffset);
    };
    let head = goOn();
    if (head === $head.start() + end) head = goOn();
    dispatch?.(tr.setSelection(TextSelection.create(doc, isExtending ? anchor : head, head)).scrollIntoView());
    return true;
  };

/** In place of the only character before an initial, mostly a blank, the browser would leave a line break. */
const deleteBeforeInitial =
  (offset: 0 | 1): Command =>
  ({ selection: { $from, empty }, tr }, dispatch) => {
    const [first, second] = $from.parent.children;
    const isBefore = first?.nodeSize === 1 && second?.marks.some(({ type }) => type.name === 'dropCap');
    if (!empty || $from.parentOffset !== offset || !isBefore) return false;
    dispatch?.(tr.delete($from.start(), $from.start() + 1).scrollIntoView());
    return true;
  };

/** For the browser the floating initial is a block: right behind it no letter would go, and before italics the whole paragraph would join it. */
const deleteBesideInitial =
  (side: -1 | 1): Command =>
  ({ selection: { $from, empty }, tr }, dispatch) => {
    const { nodeBefore, nodeAfter, pos } = $from;
    const isInitial = (node: Node | null) => !!node?.marks.some(({ type }) => type.name === 'dropCap');
    if (!empty || !isInitial(nodeBefore) || isInitial(nodeAfter) || (side > 0 && !nodeAfter?.isText)) return false;
    const [letter] = (side > 0 ? /^.\p{M}*/su : /.$/su).exec((side > 0 ? nodeAfter : nodeBefore)!.text!)!;
    dispatch?.(tr.delete(pos - (side > 0 ? 0 : letter.length), pos + (side > 0 ? letter.length : 0)).scrollIntoView());
    return true;
  };

/** Counted from the paragraph's start; zero without an initial there. In mid-paragraph, where a joined one has left it, it begins no line. */
function endOfInitial({ children }: Node): number {
  let offset = 0;
  let end = 0;
  for (const { marks, nodeSize, text } of children) {
    offset += nodeSize;
    if (marks.some(mark => mark.type.name === 'dropCap')) end = offset;
    else if (text?.trim() !== '') break;
  }
  return end;
}

/**
 * The browser does the same, but the framework takes back what leads to the start just after the sheet has got the focus, and the next
 * letters would stand at the old place.
 */
const toStart: Command = ({ doc, tr }, dispatch) => {
  dispatch?.(tr.setSelection(Selection.findFrom(doc.resolve(0), 1, true) ?? Selection.atStart(doc)).scrollIntoView());
  return true;
};

/** The browser stays where it is when a page break ends the text, as in chapter mode it does in most books. */
const toEnd: Command = ({ doc, tr }, dispatch) => {
  dispatch?.(tr.setSelection(Selection.findFrom(doc.resolve(doc.content.size), -1, true) ?? Selection.atEnd(doc)).scrollIntoView());
  return true;
};

/** The text typed after the command goes on in the formatting that was in force before it, also in none. That of a heading or text box ends with it. */
function keepMarks(command: Command): Command {
  return (state, dispatch, view) => {
    const { $from, $to } = state.selection;
    const { type, attrs } = $from.parent;
    const isCarried = type.isTextblock && $to.parentOffset && type.name !== 'heading' && !attrs.textbox;
    const marks = (state.storedMarks ?? (isCarried ? $from.marks() : null))?.filter(mark => !isRaised(mark));
    const keep = (tr: Transaction) => {
      if (!marks) return tr;
      // Stored marks make the browser wait for an accent in another element. A book without a look of its own needs none.
      return lookAt(state, $from.pos).marks.length ? tr.setStoredMarks(marks) : tr.ensureMarks(marks);
    };
    return command(state, dispatch && (tr => dispatch(keep(tr))), view);
  };
}

/** A new item of a list is set like the one above. */
const splitItem =
  (item: NodeType): Command =>
  (state, dispatch) => {
    const { textAlign, lineHeight } = state.selection.$from.parent.attrs;
    const layItOut = (tr: Transaction) => {
      layOut(tr, tr.selection.$from, { textAlign, lineHeight });
      dispatch!(tr);
    };
    return splitListItem(item)(state, dispatch && layItOut);
  };

/** Takes back the Enter key before a line of a title page, from that line or from the empty one above: the line gets its space again. */
const joinPushedLine =
  (join: Command, above: 0 | 1): Command =>
  (state, dispatch, view) => {
    const { $from } = state.selection;
    const index = $from.depth === 1 ? $from.index(0) - above : -1;
    const [empty, line] = [state.doc.maybeChild(index), state.doc.maybeChild(index + 1)];
    return !!empty && !!line && hasPushed(empty, line) && join(state, dispatch, view);
  };

/** A new paragraph is set like the one before it, but what stands above a paragraph or heading is not repeated. */
function layoutAfterSplit(node: Node, atEnd: boolean, { parentOffset }: ResolvedPos) {
  // Behind a heading or text box comes ordinary text, and a heading that only moves down takes everything along.
  if (node.type.name !== 'paragraph' ? atEnd || !parentOffset : atEnd && node.attrs.textbox) return null;
  const { textAlign, lineHeight, widowOrphan, frontMatterGapMm } = node.attrs;
  // The lines of a title page have no indent, nor has what the author adds below them.
  const firstLineIndentMm = frontMatterGapMm == null ? node.attrs.firstLineIndentMm : 0;
  const carried = atEnd ? { textAlign, lineHeight, firstLineIndentMm, widowOrphan } : node.attrs;
  return { type: node.type, attrs: { ...carried, pageBreakBefore: false, frontMatterGapMm: null } };
}
