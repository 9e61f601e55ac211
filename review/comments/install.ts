/*
 * Wires the comment drawer to its controls and to the sheet. Typing in the search field or
 * choosing a pill writes to the shared `shown` object and then redraws, and `renderComments` reads
 * that object and the stored list afresh. A click on a marked passage first settles which comment
 * it belongs to, then opens the list at it. Pastes and a change of work redraw too.
 */
import { onTextPause } from '../../chapters/published';
import { holdSheet } from '../../core/editor/published';
import { byId } from '../../lib/ui/dom';
import { Drawer } from '../../lib/ui/drawer';
import { nativeConfirm } from '../../lib/ui/native-box';
import { filterPills } from '../../lib/ui/tabs';
import { commentsAround, removeCommentMarkFromManuscript } from './anchors';
import { installBubble } from './bubble';
import { createCommentFromSelection, createGeneralTask } from './create';
import { type CommentFilter, cardOf, namePlaces, renderComments, shown } from './list';
import { bringComments, followPastes } from './pasted';
import { comments } from './store';

function pointAt(id: string) {
  const card = cardOf(id);
  if (!card) return;
  // Only the list: bringing the card into view would move the sheet too.
  const list = card.parentElement!;
  // Centres the card in the list. A card at 900 in a list at 100, 600 high, with the card 200
  // high, gives 900 - 100 - 200 = 600. This holds while both have the same offsetParent.
  list.scrollTo({ top: card.offsetTop - list.offsetTop - (list.clientHeight - card.offsetHeight) / 2, behavior: 'smooth' });
  card.classList.add('is-found');
  setTimeout(() => card.classList.remove('is-found'), 1500);
}

/** A restored version or a pasted passage may bring the anchor of a deleted comment, and nothing else would take it away. */
async function offerToRemove(id: string) {
  // Taken before the question is asked, so that the answer counts only for the sheet that was
  // clicked.
  const isSameSheet = holdSheet();
  const agreed = await nativeConfirm('Zu dieser Markierung gibt es keinen Kommentar mehr. Markierung entfernen?');
  if (agreed && isSameSheet()) removeCommentMarkFromManuscript(id);
}

export function installComments() {
  const element = byId('commentsDrawer')!;
  const toggle = byId('commentsToggleBtn');
  const drawer = new Drawer(element, { bodyClass: 'comments-open', toggle, onOpen: renderComments });

  const search = byId<HTMLInputElement>('commentsSearchInput')!;
  /** Brings up the list with this comment in it, whatever it was filtered by. */
  const showWith = (id: string | undefined) => {
    if (drawer.isOpen) renderComments();
    else drawer.open();
    if (!id || cardOf(id)) return;
    // Setting the field's value in code fires no input event, so `shown.search` has to be emptied
    // along with it.
    search.value = shown.search = '';
    filter.choose('all');
  };
  const showNew = (isMade: boolean) => {
    if (!isMade) return;
    // The list is kept newest first, so the comment just made is entry 0.
    showWith(comments.of().read()[0]?.id);
    byId('commentsListContainer')!.scrollTop = 0;
  };
  installBubble(() => createCommentFromSelection().then(showNew));
  byId('addNewGeneralTaskBtn')!.addEventListener('click', () => createGeneralTask().then(showNew));

  const filter = filterPills<CommentFilter>(element.querySelector('.tk-pills')!, {
    attribute: 'data-filter',
    onChoose(chosen) {
      shown.filter = chosen;
      renderComments();
    },
  });
  search.addEventListener('input', () => {
    shown.search = search.value.trim();
    renderComments();
  });

  byId('pagesStack')!.addEventListener('click', ({ target }) => {
    const ids = commentsAround(target as Element);
    if (!ids.length) return;
    const list = comments.of();
    const known = () => ids.find(id => list.read().some(comment => comment.id === id));
    // Other works are searched only when none of the clicked anchors has a comment here. What they
    // bring may belong to other anchors in the sheet, hence the second `known()` below.
    if (!known() && !bringComments().length) return void offerToRemove(ids[0]!);
    const id = known();
    if (!id) return;
    showWith(id);
    setTimeout(() => pointAt(id), 200);
  });
  followPastes(renderComments);
  onTextPause(() => drawer.isOpen && namePlaces());
  window.addEventListener('tintenkate:work-changed', renderComments);
  renderComments();
}
