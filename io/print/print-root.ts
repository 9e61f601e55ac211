import { activeWorkId } from '../../lib/store/key-value';
import { byId, el, setText } from '../../lib/ui/dom';
import { openTitle, requireOpenWork } from '../../works/published';
import { dropUnusedSoftHyphens } from './soft-hyphens';

let isTaken = false;
const isBusy = 'Gerade entsteht schon ein PDF oder ein Ausdruck. Steht dafür noch ein Fenster offen, dann schließe erst dieses.';
/** What the window is called while it bears the book's title, which a PDF takes from there. */
let windowTitle: string | null = null;

/** Printing and the PDF export use the same copies of the pages, so neither begins while one of them runs. */
export async function withPrintRoot(work: () => Promise<void>): Promise<void> {
  if (isTaken) {
    void window.customAlert?.('Noch nicht fertig', isBusy, '⏳');
    return;
  }
  isTaken = true;
  try {
    await work();
  } finally {
    isTaken = false;
  }
}

/** How the open book looks, as the window tells it to all pages: its type, its rules and its paper. */
const look = () => [document.documentElement.style.cssText, document.body.className, byId('dynamicPrintSize')?.textContent ?? ''] as const;

function wear([type, rules, paper]: ReturnType<typeof look>) {
  document.documentElement.style.cssText = type;
  document.body.className = rules;
  setText('dynamicPrintSize', paper);
}

/** Ends with the copies. */
let printing = new AbortController();

/** Has the copies printed in the look that they have now: until the author has chosen a file for them, she may open another book. */
function keepLook() {
  const own = look();
  const change = () => {
    const present = look();
    wear(own);
    // Comes before those that remove the copies then.
    addEventListener('afterprint', () => wear(present), { once: true, capture: true });
  };
  printing = new AbortController();
  addEventListener('beforeprint', change, { signal: printing.signal });
}

/** Copies the laid-out pages to where nothing else is printed with them. */
export function preparePrintRoot(): HTMLElement | null {
  cleanupPrintRoot();
  const stack = byId('pagePreviewStack');
  if (!stack) return null;
  const root = el('div', { id: 'tintenkatePrintRoot', class: stack.className, style: stack.getAttribute('style'), 'aria-hidden': 'true' });
  root.style.zoom = '1';
  root.append(...[...stack.children].filter(page => page.classList.contains('preview-paper')).map(page => page.cloneNode(true)));
  for (const element of root.querySelectorAll('[contenteditable]')) element.removeAttribute('contenteditable');
  document.body.append(root);
  document.body.classList.add('tintenkate-print-isolated');
  keepLook();
  windowTitle = document.title;
  document.title = openTitle();
  return root;
}

export function cleanupPrintRoot() {
  printing.abort();
  document.body.classList.remove('tintenkate-print-isolated');
  byId('tintenkatePrintRoot')?.remove();
  if (windowTitle !== null) document.title = windowTitle;
  windowTitle = null;
}

/**
 * Resolves when the copies can be printed: a picture that is still being decoded would leave a hole. Rejects when another book has been
 * opened meanwhile, in whose type the ends of their lines can't be found.
 */
export async function printRootReady(root: HTMLElement | null): Promise<void> {
  if (!root) return;
  const workId = activeWorkId();
  await Promise.allSettled([...root.querySelectorAll('img')].map(picture => picture.decode()));
  // Only now: lines run around pictures.
  await dropUnusedSoftHyphens(root);
  requireOpenWork(workId);
}

/** Opens the window's print dialog and resolves when it is closed. Some windows go on with the page meanwhile. */
export async function printPage(): Promise<void> {
  let isOpen = false;
  const closed = new Promise<void>(resolve => {
    window.addEventListener('beforeprint', () => (isOpen = true), { once: true });
    window.addEventListener('afterprint', () => resolve(), { once: true });
  });
  window.print();
  if (isOpen) await closed;
}
