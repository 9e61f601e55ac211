/** The passage that the author has selected, and keeping it while she turns to an assistant. */
import { isShownPassage, liveEditor } from '../core/editor/published';
import { textOf } from './manuscript-text';

const HIGHLIGHT = 'asked-about';

/** The range that is selected within one element of the manuscript, and that element. */
function selectedInManuscript(): { range: Range; holder: Element } | null {
  const selection = getSelection();
  if (!selection?.rangeCount || selection.isCollapsed) return null;
  const range = selection.getRangeAt(0);
  const node = range.commonAncestorContainer;
  const holder = (node instanceof Element ? node : node.parentElement)?.closest('.page-editor');
  return holder ? { range, holder } : null;
}

/** The text that the author has selected in the manuscript, trimmed. What the program selects to show it counts for nothing. */
export function getSelectedText(): string {
  const selected = selectedInManuscript();
  const editor = liveEditor();
  if (selected && selected.holder !== editor?.view.dom) return String(getSelection()).trim();
  if (!editor || !(selected || CSS.highlights.has(HIGHLIGHT))) return '';
  if (selected) window.EditorBridge?.syncSelectionFromDOM();
  const { doc, selection } = editor.state;
  if (isShownPassage(selection)) return '';
  return textOf(doc, selection.from, selection.to).trim();
}

/** What the program has selected to show it, while that is still marked; a few words that a search has found are no passage. */
export function getShownPassage(): string {
  const state = liveEditor()?.state;
  if (!state || !isShownPassage(state.selection)) return '';
  const text = textOf(state.doc, state.selection.from, state.selection.to).trim();
  return /(\S+\s+){3}\S/.test(text) ? text : '';
}

function showSheetSelection() {
  const view = liveEditor()?.view;
  if (!view || view.state.selection.empty) return;
  const start = view.domAtPos(view.state.selection.from);
  const end = view.domAtPos(view.state.selection.to);
  const range = new Range();
  range.setStart(start.node, start.offset);
  range.setEnd(end.node, end.offset);
  CSS.highlights.set(HIGHLIGHT, new Highlight(range));
}

/**
 * Pressing one of the buttons leaves the selection as it is. The field would end it, so while the author types there it stays marked
 * in the sheet and still counts.
 */
export function keepSelectionFor(field: HTMLElement | null, buttons: Iterable<Element | null>) {
  field?.addEventListener('focus', showSheetSelection);
  field?.addEventListener('blur', () => CSS.highlights.delete(HIGHLIGHT));
  for (const button of buttons) button?.addEventListener('mousedown', event => getSelectedText() && event.preventDefault());
}
