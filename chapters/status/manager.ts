import { openCard } from '../../lib/ui/card';
import { byId, el } from '../../lib/ui/dom';
import { closeModal } from '../../lib/ui/modal';

const DIALOG_ID = 'tintenkateChapterManagerDialog';

/** The list is back in the panel at once. */
export function closeChapterManagerDialog() {
  closeModal(byId(DIALOG_ID));
}

/** Lifts the chapter list into a large dialog. It is moved, never copied, so its filter and search stay what they are. */
export function openChapterManager() {
  if (byId(DIALOG_ID)) return;
  const list = document.querySelector('.novel-status-card')!;
  const place = document.createComment('Kapitelstatus-Originalposition');
  list.replaceWith(place);
  openCard({
    id: DIALOG_ID,
    class: 'tintenkate-chapter-manager-dialog',
    title: 'Kapitelverwaltung',
    titleId: 'tintenkateChapterManagerTitle',
    closeButton: { class: 'kt-manager-dialog-close tk-icon', title: 'Schließen (Esc)', 'aria-label': 'Kapitelverwaltung schließen' },
    content: [el('p', {}, 'Kapitel, Perspektiven und Bearbeitungsstatus bequem verwalten'), list],
    focus: byId('chapterSearchInput'),
    onClose: () => place.replaceWith(list),
  });
  window.scanChapters?.();
}
