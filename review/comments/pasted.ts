import { onTextPause } from '../../chapters/published';
import type { EditorView, SheetNode } from '../../core/editor/published';
import { byId } from '../../lib/ui/dom';
import { connectedEditor } from '../desk/sheet-text';
import type { CommentRecord } from '../published';
import { anchoredIds } from './anchors';
import { type CommentList, comments, saveComments } from './store';

// A passage that is copied in another work comes with its anchors alone.

interface Paste {
  list: CommentList;
  view: EditorView;
  before: SheetNode;
  brought: CommentRecord[];
  isUndone: boolean;
}

let last: Paste | null = null;

/** Puts the comments into the list that the sheet's anchors have in other works alone, and returns them. Of a refusal the author is told. */
export function bringComments(): CommentRecord[] {
  const list = comments.of();
  const missing = anchoredIds();
  for (const { id } of list.read()) missing.delete(id);
  if (!missing.size) return [];
  const others = (window.loadAllWorks?.() ?? []).flatMap(({ id }) => comments.of(id).read());
  const brought = [...(last?.brought ?? []), ...others].filter(({ id }) => missing.delete(id));
  if (brought.length) saveComments(list, all => [...brought, ...all]);
  return brought;
}

/** Has comments come along with a pasted passage, and go and come with it when the paste is undone and redone. */
export function followPastes(onChange: () => void) {
  const stack = byId('pagesStack')!;
  let before: SheetNode | undefined;
  stack.addEventListener('paste', () => (before = connectedEditor()?.state.doc), true);
  stack.addEventListener('paste', () => {
    const brought = bringComments();
    const view = connectedEditor();
    if (!brought.length) return;
    last = view && before ? { list: comments.of(), view, before, brought, isUndone: false } : null;
    onChange();
  });
  onTextPause(() => {
    if (!last?.list.isActive() || last.view !== connectedEditor()) return;
    const isUndone = last.view.state.doc.eq(last.before);
    if (isUndone === last.isUndone) return;
    last.isUndone = isUndone;
    const ids = new Set(last.brought.map(({ id }) => id));
    if (isUndone) saveComments(last.list, all => all.filter(({ id }) => !ids.has(id)));
    else bringComments();
    onChange();
  });
}
