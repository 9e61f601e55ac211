import { Queue } from '../lib/async/queue';
import { publish } from '../lib/publish';
import { byId, setText } from '../lib/ui/dom';
import { openModal } from '../lib/ui/modal';

/** One dialog at a time: no key that was meant for a notice may answer a question behind it. */
const queue = new Queue();

/** Puts `customAlert`, `customConfirm` and `customPrompt` on the window. */
export function installDialogs() {
  publish({ customAlert, customConfirm, customPrompt });
}

/** Shows a notice; resolves when the author has closed it. */
export function customAlert(title: string, message: string, icon = 'ℹ\uFE0F', _kicker = 'HINWEIS'): Promise<void> {
  return ask<void>('universalAlertModal', undefined, {
    write() {
      setText('uAlertTitle', title);
      setText('uAlertMessage', message);
      setText('uAlertIcon', icon);
    },
    buttons: { uAlertOkBtn: () => undefined },
    focus: 'uAlertOkBtn',
    onKey(event) {
      // A click on its text has taken the focus from the button.
      if (event.key !== 'Enter' || document.activeElement !== document.body) return;
      event.preventDefault();
      byId('uAlertOkBtn')?.click();
    },
  });
}

/**
 * Asks a yes-or-no question; true only when the author confirmed it. Enter presses the button that wears the focus ring: at first the
 * confirming one, but the other where something would be lost or text would leave the machine.
 */
export function customConfirm(
  title: string,
  message: string,
  confirmText = 'Bestätigen',
  cancelText = 'Abbrechen',
  isDanger: boolean | 'consent' = false,
  kicker = 'SICHERHEITSABFRAGE',
): Promise<boolean> {
  return ask<boolean>('universalConfirmModal', false, {
    write() {
      setText('uConfirmKicker', kicker);
      setText('uConfirmTitle', title);
      setText('uConfirmMessage', message);
      setText('uConfirmCancelBtn', cancelText);
      setText('uConfirmBtn', confirmText);
      const button = byId('uConfirmBtn')!;
      button.style.backgroundColor = isDanger === true ? '#a83d31' : '';
      button.style.borderColor = isDanger === true ? '#8c2e24' : '';
    },
    buttons: { uConfirmBtn: () => true, uConfirmCancelBtn: () => false, uConfirmCloseBtn: () => false },
    focus: isDanger ? 'uConfirmCancelBtn' : 'uConfirmBtn',
  });
}

/** Asks for one line of text; null when the author cancelled, the text as typed otherwise. */
export function customPrompt(title: string, message: string, defaultValue = '', kicker = 'EINGABE'): Promise<string | null> {
  return ask<string | null>('universalPromptModal', null, {
    write() {
      setText('uPromptKicker', kicker);
      setText('uPromptTitle', title);
      setText('uPromptMessage', message);
      byId<HTMLInputElement>('uPromptInput')!.value = defaultValue;
    },
    buttons: {
      uPromptConfirmBtn: () => byId<HTMLInputElement>('uPromptInput')!.value,
      uPromptCancelBtn: () => null,
      uPromptCloseBtn: () => null,
    },
    focus: 'uPromptInput',
    onKey(event) {
      const isInField = (event.target as Element).id === 'uPromptInput';
      if (event.key === 'Enter' && isInField) {
        event.preventDefault();
        byId('uPromptConfirmBtn')?.click();
      }
      // On a button it is too easily meant for the field's last word.
      if (event.key === 'Escape' && (event.target as Element).closest('#universalPromptModal button')) event.preventDefault();
    },
  });
}

interface Dialog<T> {
  write: () => void;
  buttons: Record<string, () => T>;
  focus: string;
  onKey?: (event: KeyboardEvent) => void;
}

function ask<T>(id: string, refusal: T, dialog: Dialog<T>): Promise<T> {
  return queue.add(() => answer(byId(id)!, refusal, dialog));
}

function answer<T>(backdrop: HTMLElement, refusal: T, { write, buttons, focus, onKey }: Dialog<T>): Promise<T> {
  return new Promise(resolve => {
    write();
    let reply = refusal;
    const onClick = ({ target }: Event) => {
      const choice = buttons[(target as Element).closest('button')?.id ?? ''];
      if (!choice) return;
      reply = choice();
      close();
    };
    backdrop.addEventListener('click', onClick);
    const target = byId(focus);
    const close = openModal(backdrop, {
      level: 1,
      focus: target,
      isProposal: target instanceof HTMLInputElement,
      onKey,
      onClose() {
        backdrop.removeEventListener('click', onClick);
        resolve(reply);
      },
    });
  });
}
