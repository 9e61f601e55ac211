import { byId, hide, show } from './dom';
import { rememberFocus } from './focus';
import { clearForDialog, keepTabInside, type Layer, openLayer, topDialog } from './layers';
import { handOverKeys, isForText, isWriting, writingPause } from './writing-pause';

export interface ModalOptions {
  /** What gets the focus; without it the card's first field or button. */
  focus?: HTMLElement | null;
  /** What stands in that field is a proposal: the first letter takes its place. */
  isProposal?: boolean;
  /** Called once, however the dialog was closed. */
  onClose?: () => void;
  /** Nothing of it is stored before a button is pressed: while it holds what the author has typed, neither Escape nor a click beside the card closes it. */
  isForm?: boolean;
  /** A question that has to be answered: neither Escape nor a click beside the card closes it. */
  insists?: boolean;
  level?: Layer['level'];
  /** Sees every key first, while nothing lies above. Prevent its default when it was meant for the dialog. */
  onKey?: (event: KeyboardEvent) => void;
}

const closers = new WeakMap<HTMLElement, () => void>();

/**
 * Opens a dialog of the page (a backdrop of class `char-modal-backdrop` with one card). Escape, a click beside the card and every
 * button with `data-close` close it; Escape only while nothing lies above. The focus goes back as `rememberFocus` says.
 * While the author is typing it stays invisible until she pauses. Returns the closer.
 */
export function openModal(backdrop: HTMLElement, options: ModalOptions = {}): () => void {
  // One that stands already may be what she writes in.
  const isOpen = closers.has(backdrop) && backdrop.style.visibility !== 'hidden';
  closers.get(backdrop)?.();
  if (isOpen || !isWriting()) return showModal(backdrop, options);
  // Laid out, because whoever opens it may go on to measure or scroll in it.
  show(backdrop, 'flex');
  backdrop.style.visibility = 'hidden';
  const giveUp = () => {
    if (closers.get(backdrop) !== giveUp) return;
    closers.delete(backdrop);
    backdrop.style.visibility = '';
    hide(backdrop);
    options.onClose?.();
  };
  closers.set(backdrop, giveUp);
  let close = giveUp;
  void writingPause().then(() => {
    if (closers.get(backdrop) !== giveUp) return;
    backdrop.style.visibility = '';
    close = showModal(backdrop, options);
  });
  return () => close();
}

/** The result tells whether the fields of a dialog hold anything that doesn't stand there now. */
function watchFields(dialog: HTMLElement): () => boolean {
  const fields = [...dialog.querySelectorAll<HTMLInputElement>('input,select,textarea')];
  const entryIn = ({ value, checked }: HTMLInputElement) => `${checked} ${value}`;
  const before = fields.map(entryIn);
  return () => fields.some((field, index) => !!field.value.trim() && entryIn(field) !== before[index]);
}

function showModal(backdrop: HTMLElement, { focus, isProposal, onClose, isForm, insists, level, onKey }: ModalOptions): () => void {
  clearForDialog();
  const giveFocusBack = rememberFocus();
  const takeFocus = () => {
    const start = focus ?? backdrop.querySelector<HTMLElement>('input:not([type=hidden]),select,textarea,button:not([data-close])');
    start?.focus({ preventScroll: true });
    if (isProposal) (start as HTMLInputElement).select();
  };
  const hasNewEntries = watchFields(backdrop);
  let hasTyped = false;
  const isKept = () => insists || (isForm && hasTyped && hasNewEntries());
  const leaveLayer = openLayer({
    element: backdrop,
    level,
    takeFocus,
    onKey(event) {
      // A key that is still held down from before is no answer.
      if (event.repeat && /^(Enter|Escape| )$/.test(event.key) && !isForText(event)) return event.preventDefault();
      onKey?.(event);
      if (event.defaultPrevented) return;
      if (event.key === 'Escape' && !event.ctrlKey && !event.altKey && !event.metaKey) {
        event.preventDefault();
        if (!isKept()) close();
      } else keepTabInside(backdrop, event);
    },
  });
  // A drag that began in a field and ends beside the card is no click beside it.
  let pressed: EventTarget | null = null;
  const onPress = (event: Event) => {
    pressed = event.target;
  };
  const onInput = () => {
    hasTyped = true;
  };
  const onClick = (event: Event) => {
    const target = event.target as Element;
    if ((target === backdrop && pressed === backdrop && !isKept()) || target.closest('[data-close]')) close();
  };
  backdrop.addEventListener('pointerdown', onPress);
  backdrop.addEventListener('click', onClick);
  backdrop.addEventListener('input', onInput);
  show(backdrop, 'flex');
  // Under a question it waits for its turn.
  const isOnTop = () => topDialog()?.element === backdrop;
  const keepKeys = isOnTop() ? handOverKeys(() => isOnTop() && takeFocus()) : () => {};

  function close() {
    if (closers.get(backdrop) !== close) return;
    closers.delete(backdrop);
    keepKeys();
    const wasOnTop = backdrop.hidden || isOnTop();
    leaveLayer();
    backdrop.removeEventListener('pointerdown', onPress);
    backdrop.removeEventListener('click', onClick);
    backdrop.removeEventListener('input', onInput);
    hide(backdrop);
    if (wasOnTop) giveFocusBack();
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
    const help = byId(dialogId)!;
    openModal(help, { focus: help.querySelector<HTMLElement>('.tk-primary') });
  });
}
