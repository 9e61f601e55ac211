import { byId, el } from '../../lib/ui/dom';
import { openTitle } from '../../works/published';
import { dropUnusedSoftHyphens } from './soft-hyphens';

let isTaken = false;
/** What the window is called while it bears the book's title, which a PDF takes from there. */
let windowTitle: string | null = null;
/** The paper of the copied pages. Another book may be opened before they are printed. */
let paper: HTMLElement | null = null;

/** Printing and the PDF export use the same copies of the pages, so neither begins while one of them runs. */
export async function withPrintRoot(work: () => Promise<void>): Promise<void> {
  if (isTaken) return;
  isTaken = true;
  try {
    await work();
  } finally {
    isTaken = false;
  }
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
  paper = el('style', {}, byId('dynamicPrintSize')?.textContent);
  document.head.append(paper);
  document.body.classList.add('tintenkate-print-isolated');
  windowTitle = document.title;
  document.title = openTitle();
  return root;
}

export function cleanupPrintRoot() {
  document.body.classList.remove('tintenkate-print-isolated');
  byId('tintenkatePrintRoot')?.remove();
  paper?.remove();
  if (windowTitle !== null) document.title = windowTitle;
  windowTitle = null;
}

/** Resolves when the copies can be printed: a picture that is still being decoded would leave a hole. */
export async function printRootReady(root: HTMLElement | null): Promise<void> {
  if (!root) return;
  await Promise.allSettled([...root.querySelectorAll('img')].map(picture => picture.decode()));
  // Only now: lines run around pictures.
  await dropUnusedSoftHyphens(root);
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
