import { Fragment, type Node, Slice } from 'prosemirror-model';
import { type EditorState, NodeSelection, Selection, TextSelection, type Transaction } from 'prosemirror-state';
import type { EditorView } from 'prosemirror-view';
import { parseInert } from '../../../lib/clean-html';
import { readSlice } from '../document/read-html';
import { isEmptyLine } from '../formatting/chosen-look';
import { layOut, lookAtCaret, setInLook } from '../formatting/look';
import type { InsertOptions } from '../published';
import { beginParagraph } from '../sheet/first-words';
import { liveSheet } from '../sheet/live-sheet';

/** Inserts HTML in one step, in the look of its place where it has none of its own. Declines blank markup and markup with decorative initials, which only the sheet itself sets. */
export function insertHtmlAtSelection(html: string, options: InsertOptions = {}): boolean {
  const view = liveSheet()?.view;
  if (!view || !String(html ?? '').trim()) return false;
  const container = parseInert(String(html));
  if (container.querySelector('.drop-cap')) return false;
  const slice = readSlice(view.state.schema, container);
  const put = (tr: Transaction) => {
    const place = Number.isInteger(options.position) ? tr.selection.from : undefined;
    const set = new Slice(setInLook(view.state, slice.content, place), slice.openStart, slice.openEnd);
    return writeBehind(tr.replaceSelection(set), set);
  };
  return slice.size > 0 && insert(view, options, put);
}

/** Inserts plain text in the formatting of its surroundings. */
export function insertTextAtSelection(text: string, options: InsertOptions = {}): boolean {
  const view = liveSheet()?.view;
  return !!view && !!text && insert(view, options, tr => tr.insertText(String(text)));
}

function insert(view: EditorView, { position, focus }: InsertOptions, put: (tr: Transaction) => Transaction): boolean {
  if (!Number.isInteger(position)) beginParagraph(view.state, view.dispatch);
  const { tr, doc } = view.state;
  if (Number.isInteger(position)) {
    tr.setSelection(Selection.near(doc.resolve(Math.max(0, Math.min(position!, doc.content.size)))));
  }
  view.dispatch(put(tr).scrollIntoView());
  if (focus !== false) view.focus();
  return true;
}

export function deleteSelectedText(): boolean {
  const view = liveSheet()?.view;
  if (!view || view.state.selection.empty) return false;
  view.dispatch(view.state.tr.deleteSelection().scrollIntoView());
  return true;
}

/**
 * Lets the author go on behind what was put in, if need be in a new paragraph. A picture or break that stands there would be
 * selected, and the next letter would take its place.
 */
function writeBehind(tr: Transaction, { content }: Slice): Transaction {
  const { selection } = tr;
  if (!(selection instanceof NodeSelection)) return tr;
  let last = content.lastChild;
  while (last?.lastChild) last = last.lastChild;
  const behind = selection.node === last ? selection.to : selection.from;
  tr.insert(behind, tr.doc.type.schema.nodes.paragraph!.create());
  return tr.setSelection(TextSelection.create(tr.doc, behind + 1));
}

/**
 * Text of other programs is set like the text at its place; what was copied from a writing sheet keeps its look. Where that doesn't end with a
 * picture or break, the framework pastes it.
 */
export function pasteBlocks(view: EditorView, { clipboardData }: ClipboardEvent, pasted: Slice): boolean {
  beginParagraph(view.state, view.dispatch);
  const last = pasted.content.lastChild;
  const endsWithBlock = !!last?.isBlock && last.isLeaf;
  const isFromSheet = !!clipboardData?.getData('text/html').includes('data-pm-slice');
  if (!pasted.size || (isFromSheet && !endsWithBlock)) return false;
  const { tr } = view.state;
  const slice = isFromSheet ? pasted : setLikePlace(view.state, tr, pasted);
  tr.replaceSelection(slice);
  if (endsWithBlock) writeBehind(tr, slice);
  view.dispatch(tr.scrollIntoView().setMeta('paste', true).setMeta('uiEvent', 'paste'));
  return true;
}

function setLikePlace(state: EditorState, tr: Transaction, { content, openStart, openEnd }: Slice): Slice {
  const { $from } = state.selection;
  // The first line joins this one.
  if (isEmptyLine($from.parent)) layOut(tr, $from, lookAtCaret(state));
  return new Slice(setInLook(state, content), openStart, openEnd);
}

/** Puts a divider or break in place of the selection. The author goes on writing behind it, if need be in a new paragraph. */
export function insertBlock(view: EditorView, node: Node): boolean {
  view.dispatch(writeBehind(view.state.tr.replaceSelectionWith(node, false), new Slice(Fragment.from(node), 0, 0)));
  view.focus();
  return true;
}
