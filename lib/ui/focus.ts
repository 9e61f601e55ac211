// Where the keyboard goes when something closes.
import { isAnythingOpen, topDialog } from './layers';

let focusText = () => {};

/** Says how the text gets the keyboard. That may do nothing while the text is out of sight. */
export function setFocusHome(focus: () => void) {
  focusText = focus;
}

/** Gives the keyboard to the text, unless a dialog or a menu lies over it. */
export function focusHome() {
  if (!isAnythingOpen()) focusText();
}

/** Gives the keyboard to the text for words that replace nothing: what was selected there before is out of mind. */
export function writeOn() {
  focusHome();
  const selection = getSelection();
  if (!document.activeElement?.matches('.page-editor') || !selection || selection.isCollapsed) return;
  selection.collapseToEnd();
  // The editor hears of it before the next letter.
  document.dispatchEvent(new Event('selectionchange'));
}

/** Gives an element the focus back. The sheet's own `focus` would first put the caret at the start, where the next letter may land. */
export function focusAgain(element: HTMLElement | null) {
  element?.focus({ preventScroll: true });
  if (element?.matches('.page-editor')) focusText();
}

/** Whether the focus is nowhere, or on a button only because the mouse has pressed it. The author's next key is meant for the text. */
export const isFocusIdle = (focused = document.activeElement) =>
  !focused || focused === document.body || focused.matches(':is(button,summary):not(:focus-visible)');

/** Whether the panel or drawer around an element lies over the text, as in a narrow window. */
export function coversText(element: HTMLElement): boolean {
  const panel = element.closest('aside')?.getBoundingClientRect();
  const text = document.querySelector('.page-editor')?.getBoundingClientRect();
  return !!panel && !!text && panel.left < text.right && text.left < panel.right;
}

/**
 * To be called before a form beside the text is hidden. Who has worked by keys finds the button that opens it again, who has clicked goes
 * on writing, unless the text would be written unseen.
 */
export function leaveForm(opener: HTMLElement, options?: FocusOptions) {
  if (isFocusIdle() && !coversText(opener)) writeOn();
  else opener.focus(options);
}

/**
 * Notes where the keyboard is, before something opens. The result gives it back: to the field that had it or the control that was
 * reached by keys, else to the text, and never to anything under a dialog that is still open.
 */
export function rememberFocus(): () => void {
  const before = document.activeElement as HTMLElement | null;
  const wasIdle = isFocusIdle();
  return () => {
    const dialog = topDialog();
    if (dialog && !dialog.element.contains(before)) return dialog.takeFocus?.();
    focusAgain(before);
    // Whoever has drawn a control anew knows its successor.
    if (wasIdle || (before?.isConnected && document.activeElement !== before)) focusHome();
  };
}
