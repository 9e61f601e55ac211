import { el } from '../../lib/ui/dom';
import { saveChange } from '../input/save-change';
import { sheetAround } from '../sheet/elements';

/**
 * What the ribbon can do while the sheet stands without its editor, as after an earlier version was restored: the browser's own
 * editing commands, at the place where the author was before the ribbon took the focus.
 */

/** The elements that make a line of their own. */
export const blocks = 'p,h1,h2,h3,h4,h5,h6,div,li,blockquote,pre';
let remembered: Range | null = null;

/** Keeps the selection, unless it lies outside the sheet or holds nothing but blanks. */
export function rememberSelection() {
  const selection = getSelection();
  const sheet = sheetAround(selection?.anchorNode);
  if (!selection?.rangeCount || !sheet || (!selection.isCollapsed && !selection.toString().trim())) return;
  remembered = selection.getRangeAt(0).cloneRange();
  window.setActive?.(sheet);
}

/** Selects again what was selected last and answers it; null when there is no sheet to work on. */
export function restoreSelection(): { sheet: HTMLElement; range: Range } | null {
  const sheet = sheetAround(remembered?.startContainer) ?? window.currentEd?.();
  if (!sheet?.isConnected) return null;
  sheet.focus({ preventScroll: true });
  const selection = getSelection()!;
  if (remembered && sheet.contains(remembered.startContainer)) {
    selection.removeAllRanges();
    selection.addRange(remembered);
  }
  return selection.rangeCount && sheet.contains(selection.anchorNode) ? { sheet, range: selection.getRangeAt(0) } : null;
}

/** Runs one of the browser's editing commands. */
export function runPlainCommand(command: string, value?: string) {
  if (!restoreSelection()) return;
  document.execCommand('styleWithCSS', false, 'true');
  document.execCommand(command, false, value);
  rememberSelection();
  void saveChange();
}

/** Writes a style on the selected text; a caret selects none. */
export function stylePlainText(property: 'font-size', value: string) {
  const at = restoreSelection();
  if (!at || at.range.collapsed) return;
  const span = el('span', { style: `${property}: ${value}` });
  span.append(at.range.extractContents());
  at.range.insertNode(span);
  getSelection()!.selectAllChildren(span);
  rememberSelection();
  void saveChange();
}

/** Writes a style on the innermost blocks that the selection touches. */
export function stylePlainBlocks(property: 'text-align' | 'line-height' | 'margin-bottom', value: string) {
  const at = restoreSelection();
  if (!at) return;
  const touched = [...at.sheet.querySelectorAll<HTMLElement>(blocks)].filter(block => at.range.intersectsNode(block));
  const innermost = touched.filter(block => !touched.some(other => other !== block && block.contains(other)));
  for (const block of innermost.length ? innermost : [at.sheet]) block.style.setProperty(property, value);
  void saveChange();
}
