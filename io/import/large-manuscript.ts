import { openCard } from '../../lib/ui/card';
import { el } from '../../lib/ui/dom';
import { focusHome, isFocusIdle } from '../../lib/ui/focus';

interface Question {
  title: string;
  message: string;
  okText?: string;
  cancelText?: string;
}

let decline = () => {};

/**
 * A notice, or with `cancelText` a question. Only its buttons close it: whoever opens a long book should have read it. A question
 * that another one takes the place of counts as declined.
 */
export function askAboutLargeManuscript({ title, message, okText = 'OK', cancelText }: Question): Promise<boolean> {
  decline();
  return new Promise(resolve => {
    const answer = (isConfirmed: boolean) => {
      close();
      window.focus();
      resolve(isConfirmed);
    };
    decline = () => answer(false);
    const confirm = el('button', { type: 'button', class: 'tk-primary', onclick: () => answer(true) }, okText);
    const close = openCard({
      id: 'largeManuscriptDialogV1',
      title,
      content: [el('p', { class: 'tk-message' }, message)],
      actions: [cancelText && el('button', { type: 'button', onclick: () => answer(false) }, cancelText), confirm],
      focus: confirm,
      insists: true,
    });
  });
}

/** A long load can leave a window without keyboard; twice, because the system may answer the first time too early. */
export function refocusAfterLoad() {
  for (const delay of [50, 400]) {
    setTimeout(() => {
      window.desktopAPI?.refocusWindow().catch(() => {});
      window.focus();
      if (isFocusIdle()) focusHome();
    }, delay);
  }
}
