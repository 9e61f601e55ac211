import { Fragment, type Node, Slice } from 'prosemirror-model';
import { Selection, type Transaction } from 'prosemirror-state';
import type { EditorView } from 'prosemirror-view';
import { parseInert } from '../../../lib/clean-html';
import { readSlice } from '../document/read-html';
import { setInLook } from '../formatting/look';
import type { InsertOptions } from '../published';
import { beginParagraph } from '../sheet/first-words';
import { liveSheet } from '../sheet/live-sheet';
import { putIn } from './placing';
import { backOnLine } from './raised';

// What the program's own tools and assistants put into the text.

/**
 * Inserts HTML in one step, in the look of its place where it has none of its own. Declines blank markup and markup with decorative initials,
 * which only the sheet itself sets.
 */
export function insertHtmlAtSelection(html: string, options: InsertOptions = {}): boolean {
  const view = liveSheet()?.view;
  if (!view || !String(html ?? '').trim()) return false;
  const container = parseInert(String(html));
  if (container.querySelector('.drop-cap')) return false;
  const slice = readSlice(view.state.schema, container);
  const put = (tr: Transaction) => {
    const place = Number.isInteger(options.position) ? tr.selection.from : undefined;
    const set = new Slice(setInLook(view.state, slice.content, place), slice.openStart, slice.openEnd);
    return putIn(tr, set);
  };
  return slice.size > 0 && insert(view, options, put);
}

/** Inserts plain text in the formatting of its surroundings. */
export function insertTextAtSelection(text: string, options: InsertOptions = {}): boolean {
  const view = liveSheet()?.view;
  const put = (tr: Transaction) => {
    const { from } = tr.selection;
    return backOnLine(tr.insertText(String(text)), from);
  };
  return !!view && !!text && insert(view, options, put);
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

/** Puts a divider or break in place of the selection. The author goes on writing behind it, if need be in a new paragraph. */
export function insertBlock(view: EditorView, node: Node): boolean {
  view.dispatch(putIn(view.state.tr, new Slice(Fragment.from(node), 0, 0)));
  view.focus();
  return true;
}
