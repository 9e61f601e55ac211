/*
 * Turns the stored comments of the open work into cards. A change made on a card is stored first
 * and then drawn by `renderComments`, which builds the cards anew, so an element must not be kept
 * across a redraw; `cardOf` finds its successor by id. Each card holds on to the list handle it
 * was drawn from. It starts with the page stored in its record, and `namePlaces` later writes the
 * current place over that.
 */
import { oncePerFrame } from '../../lib/async/once-per-frame';
import { holdsSearched } from '../../lib/text';
import { byId, el, fill, setText } from '../../lib/ui/dom';
import { nativeConfirm } from '../../lib/ui/native-box';
import type { CommentRecord } from '../published';
import { jumpToCommentInManuscript, removeCommentMarkFromManuscript } from './anchors';
import { placesOfComments } from './place';
import { type CommentList, comments, saveComments, without } from './store';

export type CommentFilter = 'all' | 'open' | 'done';

/** What the list shows. It outlasts closing the drawer and changing works. */
export const shown = { filter: 'all' as CommentFilter, search: '' };

/**
 * Null when the comment is filtered out or not drawn yet. The escaping keeps a quote or backslash
 * in an id from breaking the selector.
 */
export const cardOf = (id: string) => document.querySelector<HTMLElement>(`.comment-card-item[data-comment-id="${CSS.escape(id)}"]`);

function setResolved(list: CommentList, id: string, resolved: boolean) {
  saveComments(list, all => all.map(comment => (comment.id === id ? { ...comment, resolved } : comment)));
  renderComments();
  // The redraw has replaced the checkbox that had the focus. Under the filter "open" a comment
  // just resolved has no card left, and nothing is focused.
  cardOf(id)?.querySelector('input')?.focus();
}

async function deleteComment(list: CommentList, id: string) {
  if (!(await nativeConfirm('Diese Aufgabe wirklich löschen?'))) return;
  // Its anchor can only be taken out of the open book.
  await window.TintenkateSession?.whenFree();
  // Checked after both waits, since another work may be open by then. The mark goes only once the
  // store has accepted the deletion, so a refusal leaves comment and anchor together.
  if (list.isActive() && saveComments(list, without(id))) removeCommentMarkFromManuscript(id);
  renderComments();
}

function card(list: CommentList, { id, text, snippet, page: storedPage, resolved }: CommentRecord) {
  const page = Number(storedPage) || 1;
  // Turns round the state the card was drawn with and does not read the checkbox.
  const onchange = () => setResolved(list, id, !resolved);
  const jump = () => jumpToCommentInManuscript(id, page);
  return el(
    'article',
    { class: resolved ? 'comment-card-item resolved' : 'comment-card-item', 'data-comment-id': id },
    el(
      'header',
      {},
      el(
        'label',
        {},
        el('input', { type: 'checkbox', class: 'comment-toggle-check', checked: !!resolved, onchange }),
        resolved ? '🟢 Erledigt' : '🟡 Offen',
      ),
      el('span', { class: 'finding-page' }, `Seite ${page}`),
      el(
        'button',
        { type: 'button', class: 'btn-del-comment tk-icon tk-small', title: 'Löschen', onclick: () => deleteComment(list, id) },
        '🗑',
      ),
    ),
    !!snippet &&
      el(
        'button',
        { type: 'button', class: 'comment-snippet-quote', title: 'Klicken: Zur Textstelle springen', onclick: jump },
        `„${snippet}“`,
      ),
    el('p', { class: 'comment-body-text' }, text),
  );
}

function isShown({ text, snippet, resolved }: CommentRecord): boolean {
  // Names the one filter that hides this comment: a resolved one is hidden by "open", an open one
  // by "done". "all" equals neither.
  if (shown.filter === (resolved ? 'open' : 'done')) return false;
  return holdsSearched(`${text} ${snippet}`, shown.search);
}

function emptyHint(open: number): string {
  // The search comes first, because with one the filter alone does not explain the empty list.
  // "done" without open comments means that there are none at all, and falls through to the last
  // text.
  if (shown.search) return 'Keine Aufgaben für diese Suche.';
  if (shown.filter === 'done' && open) return 'Noch nichts erledigt.';
  return shown.filter === 'open' ? '🎉 Alle Aufgaben erledigt!' : 'Noch keine Kommentare angelegt.';
}

/** Draws the open work's comments, and their numbers, as they are stored. */
export function renderComments() {
  const list = comments.of();
  const all = list.read();
  // Counted before filtering, so the badge and the summary stay the same whatever is searched.
  const open = all.filter(({ resolved }) => !resolved).length;
  setText('commentsCountBadge', String(open));
  setText('commentsStatsSummary', `${open} Offen · ${all.length - open} Erledigt`);
  const cards = all.filter(isShown).map(comment => card(list, comment));
  fill(byId('commentsListContainer')!, ...(cards.length ? cards : [el('div', { class: 'comments-empty-hint' }, emptyHint(open))]));
  // A closed drawer is inert and is spared the measuring.
  if (cards.length && !byId('commentsDrawer')!.inert) namePlaces();
}

/** Names the places where the passages stand by now, once the sheet shows its pages. Chapters are moved, and title pages come before them. */
export const namePlaces = oncePerFrame(() => {
  const places = placesOfComments();
  for (const card of document.querySelectorAll<HTMLElement>('.comment-card-item')) {
    const place = places.get(card.dataset.commentId!);
    const label = card.querySelector<HTMLElement>('.finding-page')!;
    // Comments without a known place keep the label they have, and an unchanged label is not
    // written again.
    if (place && place !== label.textContent) label.textContent = label.title = place;
  }
});
