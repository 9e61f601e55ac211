import { Queue } from '../lib/async/queue';
import { publish } from '../lib/publish';
import { byId, hide, setText, show } from '../lib/ui/dom';
import { isFocusIdle, rememberFocus } from '../lib/ui/focus';
import { clearForDialog, keepTabInside, liftAboveModals, openLayer } from '../lib/ui/layers';
import { nativeAlert, nativeConfirm, nativePrompt } from '../lib/ui/native-box';

const FOCUS_DELAY = 50;

/** One dialog at a time: no key that was meant for a notice may answer a question behind it. */
const queue = new Queue();

/** Puts `customAlert`, `customConfirm` and `customPrompt` on the window. */
export function installDialogs() {
  publish({ customAlert, customConfirm, customPrompt });
}

/** Shows a notice; resolves when the author has closed it. */
export function customAlert(title: string, message: string, icon = 'ℹ\uFE0F', _kicker = 'HINWEIS'): Promise<void> {
  return ask<void>('universalAlertModal', undefined, {
    native: () => nativeAlert(`${title}\n\n${message}`),
    write() {
      setText('uAlertTitle', title);
      setText('uAlertMessage', message);
      setText('uAlertIcon', icon);
    },
    buttons: { uAlertOkBtn: () => undefined },
    focus: 'uAlertOkBtn',
    enter: () => undefined,
  });
}

/** Asks a yes-or-no question; true only when the author confirmed it. */
export function customConfirm(
  title: string,
  message: string,
  confirmText = 'Bestätigen',
  cancelText = 'Abbrechen',
  isDanger = false,
  kicker = 'SICHERHEITSABFRAGE',
): Promise<boolean> {
  return ask<boolean>('universalConfirmModal', false, {
    native: () => nativeConfirm(`${title}\n\n${message}`),
    write() {
      setText('uConfirmKicker', kicker);
      setText('uConfirmTitle', title);
      setText('uConfirmMessage', message);
      setText('uConfirmCancelBtn', cancelText);
      setText('uConfirmBtn', confirmText);
      const button = byId('uConfirmBtn');
      if (!button) return;
      button.style.backgroundColor = isDanger ? '#a83d31' : '';
      button.style.borderColor = isDanger ? '#8c2e24' : '';
    },
    buttons: { uConfirmBtn: () => true, uConfirmCancelBtn: () => false, uConfirmCloseBtn: () => false },
    focus: 'uConfirmCancelBtn',
    // Enter means yes, wherever the focus is. Where something would be lost, only the confirming button itself does: the key may
    // have been meant for the text that the author was typing when the question came.
    enter: () => !isDanger || document.activeElement?.id === 'uConfirmBtn',
  });
}

/** Asks for one line of text; null when the author cancelled, the text as typed otherwise. */
export function customPrompt(title: string, message: string, defaultValue = '', kicker = 'EINGABE'): Promise<string | null> {
  const typed = () => byId<HTMLInputElement>('uPromptInput')?.value ?? '';
  return ask<string | null>('universalPromptModal', null, {
    native: () => nativePrompt(`${title}\n\n${message}`, defaultValue),
    write() {
      setText('uPromptKicker', kicker);
      setText('uPromptTitle', title);
      setText('uPromptMessage', message);
      const field = byId<HTMLInputElement>('uPromptInput');
      if (field) field.value = defaultValue;
    },
    buttons: { uPromptConfirmBtn: typed, uPromptCancelBtn: () => null, uPromptCloseBtn: () => null },
    focus: 'uPromptInput',
    enter: typed,
    keysOnlyIn: 'uPromptInput',
  });
}

interface Dialog<T> {
  /** Asks through the plain box when the page lacks the dialog. */
  native: () => Promise<T>;
  write: () => void;
  buttons: Record<string, () => T>;
  focus: string;
  enter: () => T;
  /** The only element in which Enter and Escape answer. */
  keysOnlyIn?: string;
}

function ask<T>(id: string, refusal: T, dialog: Dialog<T>): Promise<T> {
  return queue.add(() => {
    const backdrop = byId(id);
    return backdrop ? answer(backdrop, refusal, dialog) : dialog.native();
  });
}

function answer<T>(backdrop: HTMLElement, refusal: T, dialog: Dialog<T>): Promise<T> {
  return new Promise(resolve => {
    dialog.write();
    clearForDialog();
    const giveFocusBack = rememberFocus();
    // Selecting text with the mouse may end beside the card; that is no answer.
    let pressed: EventTarget = backdrop;
    const onPress = (event: Event) => {
      pressed = event.target!;
    };
    const onClick = (event: Event) => {
      const target = event.target as Element;
      const button = target.closest('button');
      const reply = button && dialog.buttons[button.id];
      if (reply) settle(reply());
      else if (target === backdrop && pressed === backdrop) settle(refusal);
    };
    const onKey = (event: KeyboardEvent) => {
      keepTabInside(backdrop, event);
      if (event.key !== 'Enter' && event.key !== 'Escape') return;
      if (dialog.keysOnlyIn && document.activeElement?.id !== dialog.keysOnlyIn) return;
      event.preventDefault();
      // A key that is still held down from before was no answer to this question.
      if (event.repeat) return;
      settle(event.key === 'Enter' ? dialog.enter() : refusal);
    };
    const takeFocus = () => {
      const target = byId<HTMLInputElement>(dialog.focus);
      target?.focus();
      if (target instanceof HTMLInputElement) target.select();
    };
    const leaveLayer = openLayer({ element: backdrop, level: 1, onKey, takeFocus });
    backdrop.addEventListener('pointerdown', onPress);
    backdrop.addEventListener('click', onClick);
    const putBack = liftAboveModals(backdrop);
    show(backdrop, 'flex');
    const focusTimer = setTimeout(takeFocus, FOCUS_DELAY);

    function settle(value: T) {
      clearTimeout(focusTimer);
      leaveLayer();
      backdrop.removeEventListener('pointerdown', onPress);
      backdrop.removeEventListener('click', onClick);
      const hadFocus = backdrop.contains(document.activeElement) || isFocusIdle();
      hide(backdrop);
      putBack();
      // Whoever was interrupted while writing types on, and nothing of it may go nowhere.
      if (hadFocus) giveFocusBack();
      resolve(value);
    }
  });
}
