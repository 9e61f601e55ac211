// The plain boxes, for messages without a title. An ordinary browser shows its own. In the desktop window they are cards of the page: over
// a box of the browser that window would close without saving. Wait for them: whether they stop the page is not for the caller to know.
import { Queue } from '../async/queue';
import { openCard } from './card';
import { el } from './dom';
import { focusAgain } from './focus';
import { writingPause } from './writing-pause';

const isDesktop = () => !!window.tintenkateLifecycle;

/** Tells the author something; resolves when the box was closed. */
export async function nativeAlert(message: string): Promise<void> {
  if (!isDesktop()) return writingPause().then(() => window.alert(message));
  // A save that keeps failing says so once.
  const box = notices.get(message) ?? ask({ message, yes: '✓ Verstanden' }).finally(() => notices.delete(message));
  notices.set(message, box);
  await box;
}

/** Asks a yes-or-no question; true only when the author said yes. */
export async function nativeConfirm(question: string): Promise<boolean> {
  return isDesktop() ? ask({ message: question, yes: 'OK', no: 'Abbrechen' }) : writingPause().then(() => window.confirm(question));
}

const afterReloadKey = 'tintenkate.afterReload';

/**
 * Tells the author something and loads the page anew. Behind a card the old page would live on, with its timers and nothing that it
 * may save, so the desktop window loads first and tells afterwards.
 */
export function alertAndReload(message: string) {
  if (isDesktop()) sessionStorage.setItem(afterReloadKey, message);
  else window.alert(message);
  location.reload();
}

/** Says what `alertAndReload` has left for this page. */
export function alertAfterReload() {
  const message = isDesktop() && sessionStorage.getItem(afterReloadKey);
  if (!message) return;
  sessionStorage.removeItem(afterReloadKey);
  void nativeAlert(message);
}

/** Answers the box that stands, and every further one, as Escape would, until the result is called. */
export function declineBoxes(): () => void {
  isDeclining = true;
  closeBox?.();
  return () => {
    isDeclining = false;
  };
}

interface Box {
  message: string;
  yes: string;
  no?: string;
}

const boxes = new Queue();
/** The notices that stand or wait, by their text. */
const notices = new Map<string, Promise<boolean>>();
let closeBox: (() => void) | null = null;
let isDeclining = false;

const ask = (box: Box) => boxes.add(() => !isDeclining && answerTo(box));

function answerTo({ message, yes, no }: Box): Promise<boolean> {
  return new Promise(resolve => {
    const confirm = el('button', { type: 'submit', class: 'tk-primary' }, yes);
    const cancel = no ? el('button', { type: 'button', onclick: () => answer(false) }, no) : null;
    // A key that was meant for the text must not say yes.
    const focus = cancel ?? confirm;
    const close = openCard({
      id: 'nativeBox',
      title: 'Die Tintenkate',
      label: message,
      content: [el('p', { class: 'tk-message' }, message)],
      actions: [cancel, confirm],
      focus,
      level: 3,
      insists: true,
      onSubmit: () => answer(true),
      onKey(event) {
        // No shortcut reaches the program meanwhile.
        event.stopImmediatePropagation();
        if (event.key === 'Escape') answer(false);
      },
    });
    closeBox = () => answer(false);

    // The page goes on behind the box. What asks for the focus there gets it afterwards.
    let wanted: HTMLElement | null = null;
    const keepFocus = ({ target }: Event) => {
      if (!(target instanceof HTMLElement) || target.closest('#nativeBox')) return;
      wanted = target;
      focus.focus();
    };
    document.addEventListener('focusin', keepFocus);

    function answer(isYes: boolean) {
      document.removeEventListener('focusin', keepFocus);
      closeBox = null;
      close();
      focusAgain(wanted);
      resolve(isYes);
    }
  });
}
