import { showPosition } from '../../chapters/published';
import { liveEditor } from '../../core/editor/published';
import { sheetAround } from '../../frame/published';
import { Debounce } from '../../lib/async/clock';
import { oncePerFrame } from '../../lib/async/once-per-frame';
import { byId, el } from '../../lib/ui/dom';

const BLOCKS = 'p, h1, h2, h3, h4, h5, h6, blockquote, li, div';

let ornament: HTMLElement | null = null;
let last: { editor: HTMLElement; paper: HTMLElement; block: Element } | null = null;

const placeSoon = oncePerFrame(place);

/** The silk bookmark at the sheet's edge: it follows the caret's line and leads back to it. */
export function installOrnament() {
  ornament = el('button', {
    type: 'button',
    id: 'silkBookmark',
    class: 'silk-bookmark writing-ornament',
    title: 'Schreibornament: Zur letzten Schreibposition',
    'aria-label': 'Zur letzten Schreibposition springen',
    // The press must not take the focus from the sheet.
    onmousedown: (event: Event) => event.preventDefault(),
    onclick: jumpBack,
  });
  const afterSelection = new Debounce(() => rememberCaret(sheetAround(getSelection()?.anchorNode), place));
  document.addEventListener('selectionchange', () => afterSelection.start(40));
  byId('pagesStack')?.addEventListener('focusin', ({ target }) => rememberCaret(sheetAround(target)));
  addEventListener('resize', placeSoon, { passive: true });
  document.addEventListener('scroll', placeSoon, { capture: true, passive: true });

  // Every mount empties the stack and takes the ornament along.
  const afterMount = new Debounce(() => {
    if (!ornament?.isConnected) rememberCaret(window.editors?.()[0] ?? null);
  });
  const stack = byId('pagesStack');
  if (stack) new MutationObserver(() => afterMount.start(350)).observe(stack, { childList: true });
  afterMount.start(350);
}

function caretBlock(editor: HTMLElement): Element | null {
  const anchor = getSelection()?.anchorNode;
  if (!anchor || !editor.contains(anchor)) return null;
  const element = anchor instanceof Element ? anchor : anchor.parentElement;
  return element?.closest(BLOCKS) ?? element;
}

function rememberCaret(editor: HTMLElement | null, then = placeSoon) {
  const paper = editor?.closest<HTMLElement>('.paper');
  if (!editor || !paper || !ornament) return;
  const kept = last && editor.contains(last.block) ? last.block : null;
  last = { editor, paper, block: caretBlock(editor) ?? kept ?? editor.lastElementChild ?? editor };
  // A Tab that was to indent comes to it first, and it is always in sight.
  if (ornament.parentElement !== paper) editor.after(ornament);
  then();
}

/** Null where there is no caret to measure: an empty paragraph reports a box of nothing. */
function caretBox(editor: HTMLElement): DOMRect | null {
  const selection = getSelection();
  if (!selection?.rangeCount || !editor.contains(selection.anchorNode)) return null;
  const range = selection.getRangeAt(0).cloneRange();
  range.collapse(true);
  const box = range.getClientRects()[0] ?? range.getBoundingClientRect();
  return box.height || box.top ? box : null;
}

function place() {
  if (!ornament?.isConnected || !last?.editor.isConnected) return;
  const { editor, paper, block } = last;
  const caret = caretBox(editor) ?? (block.isConnected ? block : editor).getBoundingClientRect();
  const sheet = paper.getBoundingClientRect();
  // A hidden sheet has no box.
  if (!sheet.width || !(caret.height || caret.top)) return;
  // Zen mode enlarges the sheet: boxes are measured in the window's pixels, the offset counts in the sheet's.
  const zoom = sheet.width / paper.offsetWidth;
  const top = (caret.top - sheet.top) / zoom + (Math.max(caret.height / zoom, 20) - (ornament.offsetHeight || 34)) / 2;
  // Gliding by `top` would lay the page out in every frame, and after each layout the browser reads the whole sheet for input methods.
  ornament.style.translate = `0 ${Math.round(Math.max(10, top))}px`;
  ornament.classList.toggle('is-positioned', true);
}

const endOfSway = new Debounce(() => ornament?.classList.remove('swaying'));

function sway(element: HTMLElement) {
  element.classList.remove('swaying');
  // Reading a size starts the animation anew.
  void element.offsetWidth;
  element.classList.add('swaying');
  endOfSway.start(500);
}

/** The editor draws a block anew when anybody else changes its attributes, so the glow is an animation instead of a class. */
function glow(block: Element) {
  const gold = getComputedStyle(block).getPropertyValue('--tk-gold-soft');
  block.animate({ backgroundColor: [gold, 'transparent'] }, { id: 'bookmark-target-glow', duration: 1500, easing: 'ease-out' });
}

function jumpBack(event: Event) {
  event.preventDefault();
  event.stopPropagation();
  sway(event.currentTarget as HTMLElement);
  if (!last?.paper.isConnected) return;
  const { editor, paper, block } = last;
  if (!block.isConnected) {
    paper.scrollIntoView({ behavior: 'smooth', block: 'center' });
    editor.focus({ preventScroll: true });
    return;
  }
  const view = liveEditor()?.view;
  if (view?.dom === editor) showPosition(view, view.posAtDOM(block, block.childNodes.length), { block: 'center' });
  else {
    block.scrollIntoView({ behavior: 'smooth', block: 'center' });
    editor.focus({ preventScroll: true });
    getSelection()?.collapse(block, block.childNodes.length);
  }
  glow(block);
  placeSoon();
}
