import { type EditorView, isCaretSeen, liveEditor, takeCaret, typeText } from '../../core/editor/published';
import { coversText, focusHome, writeOn } from '../../lib/ui/focus';
import { isShortcut, writesText } from '../../lib/ui/keys';

const bars = '.topbar,.ribbon,.document-strip,.side-nav,.kt-sidebar-tab,.kt-panel-tools,.zen-header';

const panels = '.right-panel,.tk-drawer,.pinned-denkbrett-dock,.pinned-storycards-dock,.tk-popover,.tk-menu,.tintenkate-chapter-menu';

/** They may have the focus, but take no key except the blank and Enter. */
const buttons = 'button,summary';

/** How the author has left the text. Nothing once she works by keys beside it: then no letter is meant for the text. */
let left: 'by mouse' | 'by Tab' | null = null;
/** The list in the bars that the mouse has opened last, unless keys work in it by now. */
let list: HTMLSelectElement | null = null;
/** What was pressed last in a panel or drawer, and all around it up to that. Nothing after a press elsewhere. */
let inPanel: Element[] = [];
/** When the blank has last paged what was pressed there. */
let pagedAt = Number.NEGATIVE_INFINITY;

/** Whoever presses a control with the mouse, or comes to it by a Tab that was to indent, goes on writing where the caret is. */
export function installWritingFocus() {
  document.addEventListener('mousedown', event => {
    const target = event.target as Element;
    left = target.closest('.page-editor') ? null : 'by mouse';
    list = target.closest<HTMLSelectElement>(`:is(${bars}) select`);
    const panel = target.closest(bars) ? null : target.closest(panels);
    const around = event.composedPath() as Element[];
    inPanel = panel ? around.slice(0, around.indexOf(panel) + 1) : [];
    if (!document.activeElement?.closest('.page-editor')) return;
    // This press may take the caret out of the text before the editor has heard where the last key has put it.
    const view = liveEditor()?.view;
    if (view && !view.dom.contains(target)) takeCaret(view);
    if (target.closest(bars) && !target.closest('select,input,textarea')) event.preventDefault();
  });
  // Before a popover or dialog takes the key.
  window.addEventListener('keydown', noteKey, true);
  document.addEventListener('keydown', takeKeyHome, true);
  // Or the next letters would choose again. Over a selected passage the list keeps the keyboard until a key writes, which replaces nothing.
  document.addEventListener('change', ({ target }) => {
    if (target === list && !isUnderTool() && liveEditor()?.view.state.selection.empty) focusHome();
  });
}

/** Whoever has used the mouse works on by keys with the next Tab, whoever has come by Tabs with the first Enter or blank. */
function noteKey({ key }: KeyboardEvent) {
  const focused = document.activeElement;
  if (!focused || focused === document.body) return;
  if (focused.matches('.page-editor')) left = key === 'Tab' ? 'by Tab' : null;
  else if (!focused.matches(buttons) || (left === 'by mouse' ? key === 'Tab' : /^(Enter| )$/.test(key))) left = null;
}

const toolOverSheet = '.mobile-tools-open';

/** Whether the tool panel hides some of the text: what a list has just opened there must not be written under. */
function isUnderTool(): boolean {
  const tool = document.querySelector<HTMLElement>(toolOverSheet);
  return !!tool && coversText(tool);
}

const isSeen = (element: Element) => element.checkVisibility({ visibilityProperty: true });
/** Whether a box has at least a line more than fits. A few pixels are nothing to page. */
const isScroller = (box: Element) => box.scrollHeight > box.clientHeight + 20 && /auto|scroll/.test(getComputedStyle(box).overflowY);
const hasMore = ({ scrollTop, scrollHeight, clientHeight }: Element, above: boolean) =>
  above ? scrollTop > 0 : scrollTop + clientHeight < scrollHeight - 1;

/** Moves the caret as if the author had never looked into this list. */
function moveOn(event: KeyboardEvent, list: HTMLSelectElement) {
  focusHome();
  const view = liveEditor()?.view;
  if (!view?.hasFocus()) return;
  // Right after a focus the editor takes back a move to the start of the text, which it ascribes to the browser.
  Object.assign((view as unknown as { input: object }).input, { lastFocus: 0 });
  if (view.someProp('handleKeyDown', handle => handle(view, event))) return event.preventDefault();
  // The browser gives the key to the text, unless the list can take it, which would choose unseen.
  list.disabled = true;
  setTimeout(() => (list.disabled = false));
}

/** Whether an open drawer lies over the caret, as in a narrow window: nobody would see what is written there. */
function isUnderDrawer(view: EditorView): boolean {
  const drawer = document.querySelector('.tk-drawer.active')?.getBoundingClientRect();
  return !!drawer && drawer.left < view.coordsAtPos(view.state.selection.head).left;
}

/** A key that writes and that nothing else takes goes to the text, if that is in sight. It replaces nothing that is selected there. */
function takeKeyHome(event: KeyboardEvent) {
  const focused = document.activeElement;
  const isMove = /^(Arrow|Page|Home|End)/.test(event.key);
  if (focused !== list || (isMove && event.altKey) || isUnderTool()) list = null;
  if (list && isMove && !event.defaultPrevented) return moveOn(event, list);
  const isEnter = event.key === 'Enter' && !isShortcut(event);
  const isBlank = /^\s$/.test(event.key);
  if (!(isEnter || writesText(event)) || event.defaultPrevented) return;
  if (isEnter && list) {
    // It leaves the list and writes nothing, as ever.
    focusHome();
    return event.preventDefault();
  }
  if (focused !== document.body && !list && (isEnter || isBlank || !left || !focused?.matches(buttons))) return;
  const view = liveEditor()?.view;
  if (!view?.editable || (isEnter && !view.state.selection.empty)) return;
  if (!isSeen(view.dom) || (!list && (document.querySelector(toolOverSheet) || (inPanel.length && isUnderDrawer(view))))) return;
  // In a panel that is still open Enter means what she has clicked on, and the blank pages what doesn't fit.
  const boxes = inPanel.filter(isSeen);
  if (isEnter && boxes.length) return;
  const scrollers = boxes.filter(isScroller);
  if (isBlank && scrollers.length) {
    pagedAt = event.timeStamp;
    // At the end the browser would page the book instead.
    if (!scrollers.some(box => hasMore(box, event.shiftKey))) event.preventDefault();
    return;
  }
  // Who reads elsewhere in the text pages with the blank.
  if (isBlank && !list && !isCaretSeen()) return;
  writeOn();
  if (!view.hasFocus()) return;
  // A letter right behind the blank says that it was written, too.
  if (event.timeStamp - pagedAt < 1000 && /\S$/.test(view.state.selection.$head.nodeBefore?.text ?? '')) typeText(' ');
  // The browser sends a letter on to what has the focus now. Enter is a key of the sheet itself, which has missed its press.
  if (isEnter && view.someProp('handleKeyDown', handle => handle(view, event))) event.preventDefault();
}
