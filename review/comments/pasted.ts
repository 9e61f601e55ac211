import { listenToUndo } from '../../core/editor/published';
import { byId } from '../../lib/ui/dom';
import { connectedEditor } from '../desk/sheet-text';
import type { CommentRecord } from '../published';
import { anchoredIds } from './anchors';
import { comments, saveComments } from './store';

// A passage that is copied in another work comes with its anchors alone.

/** Puts the comments into the list that the sheet's anchors have in other works alone, and returns them. Of a refusal the author is told. */
export function bringComments(): CommentRecord[] {
  const list = comments.of();
  const missing = anchoredIds();
  for (const { id } of list.read()) missing.delete(id);
  if (!missing.size) return [];
  const others = (window.loadAllWorks?.() ?? []).flatMap(({ id }) => comments.of(id).read());
  const brought = others.filter(({ id }) => missing.delete(id));
  if (brought.length) saveComments(list, all => [...brought, ...all]);
  return brought;
}

/** Has comments come along with a pasted passage, and go and come with it when the paste is undone and redone. */
export function followPastes(onChange: () => void) {
  byId('pagesStack')!.addEventListener('paste', () => {
    const brought = bringComments();
    if (!brought.length) return;
    onChange();
    const list = comments.of();
    const ids = new Set(brought.map(({ id }) => id));
    const onTurn = (isPasted: boolean) => {
      saveComments(list, all => [...(isPasted ? brought : []), ...all.filter(({ id }) => !ids.has(id))]);
      onChange();
    };
    const view = connectedEditor();
    view?.dispatch(listenToUndo(view.state.tr, onTurn));
  });
}
