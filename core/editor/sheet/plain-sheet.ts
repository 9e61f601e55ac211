import { cleanHtml } from '../../../lib/clean-html';
import { el } from '../../../lib/ui/dom';
import { liveSheet } from './live-sheet';

/** What the bridge can still do while an ordinary editable element stands where the live sheet would be. */

let current: HTMLElement | null = null;
/** Where the author was in it, because a click on the ribbon takes the selection away. */
let savedRange: Range | null = null;

/** The live sheet's element, else the one found last, else the first plain sheet of the page. */
export function sheetElement(): HTMLElement | null {
  const live = liveSheet()?.view.dom;
  if (live) return live;
  if (!current?.isConnected)
    current = document.querySelector<HTMLElement>('#pagesStack .page-editor') ?? document.querySelector('.page-editor');
  return current;
}

export function setSheetElement(element: HTMLElement | null) {
  current = element;
  savedRange = null;
}

export function setContent(html: string): boolean {
  const element = sheetElement();
  if (!element) return false;
  element.innerHTML = cleanHtml(html.trim() || '<p><br></p>').innerHTML;
  announce(element);
  return true;
}

export function focus(position: 'start' | 'end' | null): boolean {
  const element = sheetElement();
  if (!element) return false;
  element.focus({ preventScroll: true });
  if (position === 'end') {
    getSelection()?.selectAllChildren(element);
    getSelection()?.collapseToEnd();
    keepRange();
  }
  return true;
}

export function appendChapter(title: string): boolean {
  const element = sheetElement();
  if (!element) return false;
  element.append(el('h2', {}, title), el('p', {}, el('br')));
  announce(element);
  return focus('end');
}

/** Runs one of the browser's own editing commands where the author was last; the browser announces the change itself. */
export function exec(command: string, value?: unknown): boolean {
  const element = sheetElement();
  if (!element) return false;
  element.focus({ preventScroll: true });
  if (savedRange) {
    getSelection()?.removeAllRanges();
    getSelection()?.addRange(savedRange);
  }
  try {
    document.execCommand('styleWithCSS', false, 'true');
    return document.execCommand(command, false, value == null ? undefined : String(value));
  } catch {
    return false;
  } finally {
    keepRange();
  }
}

function keepRange() {
  const selection = getSelection();
  if (!selection?.rangeCount) return;
  const range = selection.getRangeAt(0);
  if (sheetElement()?.contains(range.commonAncestorContainer)) savedRange = range.cloneRange();
}

function announce(element: HTMLElement) {
  keepRange();
  element.dispatchEvent(new Event('input', { bubbles: true }));
}
