import { type Child, el } from './dom';
import { type ModalOptions, openModal } from './modal';

interface Card extends ModalOptions {
  id?: string;
  /** A further class for the card. */
  class?: string;
  kicker?: string;
  title: string;
  titleId?: string;
  /** Its name for screen readers, when that is not the title. */
  label?: string;
  /** Gives its head a ✕, which may have attributes of its own. */
  closeButton?: true | Record<string, string>;
  content: Child[];
  /** The buttons at its foot. One with `data-close` closes it. */
  actions?: Child[];
  /** Makes the card a form: Enter in a field and a button of type "submit" call this. */
  onSubmit?: () => void;
}

/** Builds a dialog, opens it like `openModal` and takes it out of the page when it closes. Returns the closer. */
export function openCard({ id, kicker, title, titleId, label, closeButton, content, actions, onSubmit, ...options }: Card) {
  const submit = (event: Event) => {
    event.preventDefault();
    onSubmit?.();
  };
  const close = { type: 'button', class: 'tk-icon', title: 'Schließen', 'aria-label': 'Schließen', 'data-close': true };
  const card = el(
    onSubmit ? 'form' : 'div',
    { class: `char-modal-card ${options.class ?? ''}`, onsubmit: submit },
    el(
      'div',
      { class: 'tk-head' },
      kicker && el('span', { class: 'char-modal-kicker' }, kicker),
      closeButton && el('button', closeButton === true ? close : { ...close, ...closeButton }, '✕'),
      el('h2', { id: titleId }, title),
    ),
    ...content,
    actions && el('div', { class: 'modal-actions' }, ...actions),
  );
  const backdrop = el(
    'div',
    { id, class: 'char-modal-backdrop', role: 'dialog', 'aria-modal': 'true', 'aria-label': label ?? title },
    card,
  );
  document.body.append(backdrop);
  return openModal(backdrop, {
    ...options,
    onClose() {
      backdrop.remove();
      options.onClose?.();
    },
  });
}
