import { workKeys } from '../../lib/store/stored-keys';
import type { WorkRecordHandle } from '../../lib/store/work-record';
import type { CommentRecord } from '../published';
import { changeNotes, noteStore } from '../work-notes';

export type CommentList = WorkRecordHandle<CommentRecord[]>;

/** The comments and tasks of each work, newest first. */
export const comments = noteStore<CommentRecord>(workKeys.comments.key, {
  id: 'cm_',
  text: '',
  snippet: '',
  page: 1,
  resolved: false,
  createdAt: 0,
});

/** False when the store refused; the author has been told, and the list is what it was. */
export const saveComments = (list: CommentList, change: (comments: CommentRecord[]) => CommentRecord[]) =>
  changeNotes(list, change, 'Kommentar', '[Tintenkate] Kommentare konnten nicht gespeichert werden:');

/** For `saveComments`: the list without one comment. */
export const without = (id: string) => (list: CommentRecord[]) => list.filter(comment => comment.id !== id);
