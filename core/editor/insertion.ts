import type { Node } from 'prosemirror-model';
import { NodeSelection, Selection, TextSelection, type Transaction } from 'prosemirror-state';
import type { EditorView } from 'prosemirror-view';
import { parseInert } from '../../lib/clean-html';
import { liveSheet } from './live-sheet';
import type { InsertOptions } from './published';
import { readSlice } from './read-html';

/** Inserts HTML in one step. Declines blank markup and markup with decorative initials, which only the sheet itself sets. */
export function insertHtmlAtSelection(html: string, options: InsertOptions = {}): boolean {
  const view = liveSheet()?.view;
  if (!view || !String(html ?? '').trim()) return false;
  const container = parseInert(String(html));
  if (container.querySelector('.drop-cap')) return false;
  const slice = readSlice(view.state.schema, container);
  return slice.size > 0 && insert(view, options, tr => tr.replaceSelection(slice));
}

/** Inserts plain text in the formatting of its surroundings. */
export function insertTextAtSelection(text: string, options: InsertOptions = {}): boolean {
  const view = liveSheet()?.view;
  return !!view && !!text && insert(view, options, tr => tr.insertText(String(text)));
}

function insert(view: EditorView, { position, focus }: InsertOptions, put: (tr: Transaction) => Transaction): boolean {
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

/** Puts a divider or break in place of the selection. The author goes on writing behind it, if need be in a new paragraph. */
export function insertBlock(view: EditorView, node: Node): boolean {
  const tr = view.state.tr.replaceSelectionWith(node, false);
  const { selection } = tr;
  if (selection instanceof NodeSelection) {
    const behind = selection.node === node ? selection.to : selection.from;
    tr.insert(behind, view.state.schema.nodes.paragraph!.create());
    tr.setSelection(TextSelection.create(tr.doc, behind + 1));
  }
  view.dispatch(tr);
  view.focus();
  return true;
}
