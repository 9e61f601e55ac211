import { byId, hide, show } from './dom';
import { keepTabInside, type Layer, liftAboveModals, openLayer } from './layers';

export interface ModalOptions {
  /** What gets the focus; without it the card's first field or button. */
  focus?: HTMLElement | null;
  /** Called once, however the dialog was closed. */
  onClose?: () => void;
  /** A question that has to be answered: neither Escape nor a click beside the card closes it. */
  insists?: boolean;
  level?: Layer['level'];
  /** Sees every key first, while nothing lies above. Prevent its default when it was meant for the dialog. */
  onKey?: (event: KeyboardEvent) => void;
}

const closers = new WeakMap<HTMLElement, () => void>();

/**
 * Opens a dialog of the page (a backdrop of class `char-modal-backdrop` with one card). Escape, a click beside the card and every
 * button with `data-close` close it; Escape only while nothing lies above. The focus goes back where it was. Returns the closer.
 */
export function openModal(backdrop: HTMLElement, { focus, onClose, insists, level, onKey }: ModalOptions = {}): () => void {
  closers.get(backdrop)?.();
  const before = document.activeElement;
  const leaveLayer = openLayer({
    element: backdrop,
    level,
    onKey(event) {
      onKey?.(event);
      if (event.defaultPrevented) return;
      if (event.key === 'Escape' && !event.ctrlKey && !event.altKey && !event.metaKey) {
        event.preventDefault();
        if (!insists) close();
      } else keepTabInside(backdrop, event);
    },
  });
  // A drag that began in a field and ends beside the card is no click beside it.
  let pressed: EventTarget | null = null;
  const onPress = (event: Event) => {
    pressed = event.target;
  };
  const onClick = (event: Event) => {
    const target = event.target as Element;
    if ((target === backdrop && pressed === backdrop && !insists) || target.closest('[data-close]')) close();
  };
  backdrop.addEventListener('pointerdown', onPress);
  backdrop.addEventListener('click', onClick);
  const putBack = liftAboveModals(backdrop);
  show(backdrop, 'flex');
  const start = focus ?? backdrop.querySelector<HTMLElement>('input:not([type=hidden]),select,textarea,button:not([data-close])');
  start?.focus({ preventScroll: true });

  function close() {
    if (closers.get(backdrop) !== close) return;
    closers.delete(backdrop);
    leaveLayer();
    backdrop.removeEventListener('pointerdown', onPress);
    backdrop.removeEventListener('click', onClick);
    hide(backdrop);
    putBack();
    if (before instanceof HTMLElement && before.isConnected) before.focus({ preventScroll: true });
    onClose?.();
  }
  closers.set(backdrop, close);
  return close;
}

/** Closes a dialog that `openModal` opened; nothing otherwise. */
export function closeModal(backdrop: HTMLElement | null) {
  if (backdrop) closers.get(backdrop)?.();
}

/** Lets a panel's "?" open its help. */
export function wireHelp(buttonId: string, dialogId: string) {
  byId(buttonId)?.addEventListener('click', event => {
    event.stopPropagation();
    const help = byId(dialogId);
    if (help) openModal(help, { focus: help.querySelector<HTMLElement>('[data-close]') });
  });
}
