import { saveChange } from '../input/save-change';
import { getCaretOffset, restoreCaretOffset, setCaretEnd } from '../sheet/caret';
import { editors, liveElement } from '../sheet/elements';

/** Lets Backspace and the arrow keys cross from one editor element of a sheet without editor into the one before it. */
export function onPlainSheetKey(editor: HTMLElement, event: KeyboardEvent) {
  if (!['Backspace', 'ArrowLeft', 'ArrowUp'].includes(event.key) || editor === liveElement() || !isCaretAtStart(editor)) return;
  const all = editors();
  const before = all[all.indexOf(editor) - 1];
  if (!before) return;
  event.preventDefault();
  const joint = event.key === 'Backspace' ? joinInto(before, editor) : null;
  setCaretEnd(before);
  if (joint) restoreCaretOffset(joint.block, joint.offset);
  window.setActive?.(before);
  before.parentElement?.scrollIntoView({ behavior: 'smooth', block: 'nearest' });
  if (event.key === 'Backspace') void saveChange();
}

function isCaretAtStart(editor: HTMLElement): boolean {
  const selection = getSelection();
  return !!selection?.isCollapsed && editor.contains(selection.anchorNode) && getCaretOffset(editor) === 0;
}

const isBreak = (block: Element) =>
  block.matches('hr,.scene-divider,[data-manual-page-break],[data-intentional-blank],[data-book-section-break]');

/** Joins the first block of one element to the last block of the one before it. The answer is where the two met. */
function joinInto(before: HTMLElement, editor: HTMLElement): { block: HTMLElement; offset: number } | null {
  const last = before.lastElementChild as HTMLElement | null;
  const first = editor.firstElementChild;
  if (last && isBreak(last)) {
    last.remove();
    return null;
  }
  if (!last || !first || isBreak(first)) {
    first?.remove();
    removeWhenEmpty(editor);
    return null;
  }
  // Text that is put into a picture is not saved, and a picture has none to hand over.
  if ([last, first].some(block => block.matches('img,ul,ol'))) return null;
  if (last.lastChild?.nodeName === 'BR') last.lastChild.remove();
  const offset = last.textContent!.length;
  // Two sentences must not run into one word.
  if (/\S$/.test(last.textContent!) && /^\S/.test(first.textContent!)) last.append(' ');
  last.append(...first.childNodes);
  first.remove();
  removeWhenEmpty(editor);
  return { block: last, offset };
}

function removeWhenEmpty(editor: HTMLElement) {
  const paper = editor.closest('.paper.continuous-segment');
  if (paper && !editor.firstElementChild && !editor.textContent!.trim()) paper.remove();
}
