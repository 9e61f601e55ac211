import { el } from '../../lib/ui/dom';
import { isShortcut, writesText } from '../../lib/ui/keys';
import { shortcutOf } from '../../lib/ui/shortcuts';
import { saveChange } from '../input/save-change';
import { setCaretEnd } from '../sheet/caret';
import { editors, liveElement, sheetAround } from '../sheet/elements';
import { renumberPages } from './build';
import { blocks } from './tools';

// A long sheet without editor consists of several editable elements, and browsers edit only within one. What reaches over more of
// them is done here; everything else is left to the browser or to the live editor.

/** Selects the whole sheet; false without one. */
export function selectAllPages(): boolean {
  const editor = window.EditorBridge?.getEditor();
  if (editor && window.EditorKit) {
    const { tr, doc, selection } = editor.state;
    const all = new window.EditorKit.AllSelection(doc);
    if (!selection.eq(all)) editor.view.dispatch(tr.setSelection(all));
    return true;
  }
  const elements = editors();
  const last = elements.at(-1);
  if (!last) return false;
  getSelection()?.setBaseAndExtent(elements[0]!, 0, last, last.childNodes.length);
  return true;
}

/** The selected range with its two editor elements, when it reaches over more than one. */
function wideSelection() {
  const selection = getSelection();
  if (!selection?.rangeCount || selection.isCollapsed || liveElement()) return null;
  const range = selection.getRangeAt(0);
  const first = sheetAround(range.startContainer);
  const last = sheetAround(range.endContainer);
  return first && last && first !== last ? { range, first, last } : null;
}

/** Deletes the selected text, joins what is left of both ends and puts the caret between them. */
function deleteWide({ range, first, last }: NonNullable<ReturnType<typeof wideSelection>>) {
  const between = editors();
  const joint = range.cloneRange();
  joint.collapse(true);
  const head = range.cloneRange();
  head.setEnd(first, first.childNodes.length);
  const tail = range.cloneRange();
  tail.setStart(last, 0);
  head.deleteContents();
  tail.deleteContents();
  first.append(...last.childNodes);
  for (const editor of between.slice(between.indexOf(first) + 1, between.indexOf(last) + 1)) editor.closest('.paper')?.remove();
  if (!first.textContent!.trim() && !first.querySelector('img')) {
    const empty = document.createElement('p');
    empty.append(document.createElement('br'));
    first.replaceChildren(empty);
    setCaretEnd(first);
  } else {
    first.focus({ preventScroll: true });
    getSelection()?.collapse(joint.startContainer, joint.startOffset);
  }
  window.setActive?.(first);
  renumberPages();
}

function changed() {
  void saveChange();
  window.scheduleLiveWatchers?.();
}

function onKey(event: KeyboardEvent) {
  if (event.defaultPrevented || event.isComposing) return;
  if (shortcutOf(event) === 'select all') {
    if (!document.activeElement || !sheetAround(document.activeElement)) return;
    event.preventDefault();
    selectAllPages();
    return;
  }
  const erases = event.key === 'Backspace' || event.key === 'Delete';
  const writes = writesText(event) || (event.key === 'Enter' && !isShortcut(event));
  const wide = erases || writes ? wideSelection() : null;
  if (!wide) return;
  event.preventDefault();
  deleteWide(wide);
  if (event.key === 'Enter') document.execCommand('insertParagraph');
  else if (writes) document.execCommand('insertText', false, event.key);
  changed();
}

/** What is selected. The browser's own text of a selection ends with the first of its elements. */
function selectedContent({ range, first, last }: NonNullable<ReturnType<typeof wideSelection>>): { html: string; text: string } {
  const all = editors();
  const content = el('div');
  for (const editor of all.slice(all.indexOf(first), all.indexOf(last) + 1)) {
    const part = document.createRange();
    part.selectNodeContents(editor);
    if (editor === first) part.setStart(range.startContainer, range.startOffset);
    if (editor === last) part.setEnd(range.endContainer, range.endOffset);
    content.append(part.cloneContents());
  }
  const html = content.innerHTML;
  for (const lineBreak of content.querySelectorAll('br')) lineBreak.replaceWith(lineBreak.nextSibling ? '\n' : '');
  for (const block of content.querySelectorAll(blocks)) if (!block.lastElementChild?.matches(`${blocks},ul,ol`)) block.append('\n');
  return { html, text: content.textContent.replace(/\n$/, '') };
}

/** Copies, and for a cut deletes, what reaches over several elements. */
function onCopy(event: ClipboardEvent) {
  const wide = event.defaultPrevented ? null : wideSelection();
  if (!wide || !event.clipboardData) return;
  event.preventDefault();
  const { html, text } = selectedContent(wide);
  event.clipboardData.setData('text/plain', text);
  event.clipboardData.setData('text/html', html);
  if (event.type !== 'cut') return;
  deleteWide(wide);
  changed();
}

/** What is pasted takes the place of the selection. A clipboard without text takes nothing away. */
function onPaste(event: ClipboardEvent) {
  const wide = event.defaultPrevented ? null : wideSelection();
  if (!wide || !event.clipboardData) return;
  event.preventDefault();
  const text = event.clipboardData.getData('text/plain');
  if (!text) return;
  deleteWide(wide);
  document.execCommand('insertText', false, text);
  changed();
}

export function installPlainSheetSelection() {
  window.selectAllPages = selectAllPages;
  document.addEventListener('keydown', onKey);
  document.addEventListener('copy', onCopy);
  document.addEventListener('cut', onCopy);
  document.addEventListener('paste', onPaste);
}
