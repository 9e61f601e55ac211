/** Lifts the status card into a large dialog. The card is moved, never copied, so its filter and search stay what they are. */
import { byId, el, isShown } from '../../lib/ui/dom';
import { closeModal, openDialogElement } from '../../lib/ui/modal';

const DIALOG_ID = 'tintenkateChapterManagerDialog';

/** The card is back at once. */
export function closeChapterManagerDialog() {
  closeModal(byId(DIALOG_ID));
}

function ensureChapterManagerDialog(panel: HTMLElement): HTMLDialogElement {
  const existing = byId<HTMLDialogElement>(DIALOG_ID);
  if (existing) return existing;
  const closeButton = {
    type: 'button',
    class: 'kt-manager-dialog-close tk-icon',
    title: 'Schließen (Esc)',
    'aria-label': 'Kapitelverwaltung schließen',
    onclick: closeChapterManagerDialog,
  };
  // A drag that began in the search field and ends beside the dialog is no click beside it.
  let pressed: EventTarget | null = null;
  const dialog = el(
    'dialog',
    {
      id: DIALOG_ID,
      class: 'tintenkate-chapter-manager-dialog',
      'aria-labelledby': 'tintenkateChapterManagerTitle',
      onpointerdown: ({ target }: Event) => (pressed = target),
      onclick: ({ target }: Event) => target === dialog && pressed === dialog && closeChapterManagerDialog(),
    },
    el(
      'header',
      { class: 'kt-manager-dialog-head' },
      el('h2', { id: 'tintenkateChapterManagerTitle' }, 'Kapitelverwaltung'),
      el('p', {}, 'Kapitel, Perspektiven und Bearbeitungsstatus bequem verwalten'),
      el('button', closeButton, '✕'),
    ),
  ) as HTMLDialogElement;
  panel.append(dialog);
  // When a narrower window hides the panel, a dialog that nobody sees would keep the whole page inert.
  const closeUnseen = () => dialog.open && !isShown(dialog) && closeChapterManagerDialog();
  new ResizeObserver(closeUnseen).observe(dialog);
  // The observer misses a dialog that is hidden before its first frame.
  addEventListener('resize', closeUnseen);
  return dialog;
}

export function openChapterManager() {
  const panel = byId('novelStudioPanel');
  const card = panel?.querySelector<HTMLElement>('.novel-status-card');
  if (!panel || !card) return;
  const dialog = ensureChapterManagerDialog(panel);
  if (dialog.open) return;
  const place = document.createComment('Kapitelstatus-Originalposition');
  const search = byId('chapterSearchInput');
  try {
    // Before the card moves: the button that has the focus stands in it.
    openDialogElement(dialog, { focus: search, onClose: () => place.replaceWith(card) });
  } catch (error) {
    return console.error('[Tintenkate] Kapitelverwaltung konnte nicht geöffnet werden:', error);
  }
  card.replaceWith(place);
  dialog.append(card);
  window.scanChapters?.();
  search?.focus({ preventScroll: true });
}
