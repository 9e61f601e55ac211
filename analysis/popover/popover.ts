import { type DiagnosticKind, liveEditor } from '../../core/editor/published';
import { type Child, el, fill, hide, show } from '../../lib/ui/dom';
import { dragBy } from '../../lib/ui/drag';
import { openLayer } from '../../lib/ui/layers';
import { placeBeside } from '../../lib/ui/popover';
import { isForText } from '../../lib/ui/writing-pause';
import { isSameWord, type Occurrence, pageNumbers, scrollEnded, showOccurrence } from '../marking/marks';

/** Window coordinates. */
export interface Point {
  x: number;
  y: number;
}

interface Opening {
  title: string;
  /** What it is about. */
  kind: DiagnosticKind;
  word: string;
  /** Another occurrence of the word is shown to the author, and is the one that she now decides on. */
  onAim(mark: HTMLElement): void;
  content: Child[];
  anchor?: HTMLElement | null;
  /** Wins over the anchor. */
  pointer?: Point;
  /** Called when it closes or shows something else. */
  onEnd?(): void;
}

/** The two strips with their badges. */
export const strips = '.repetition-strip-wrap,.spell-strip-wrap';

/** Height of the line that the author has clicked in, which stays in sight. */
const LINE = 24;

let popoverEl: HTMLElement | null = null;
let popoverDragPos: { left: number; top: number } | null = null;
let leaveLayer = () => {};
let opening: Opening | null = null;

const between = (least: number, value: number, most: number) => Math.max(least, Math.min(value, most));
const isButton = (event: Event) => !!(event.target as Element).closest('button');

/** For `mousedown` on something that floats over the sheet: the caret stays where the author was writing. */
export const keepFocus = (event: Event) => event.preventDefault();

function createUnifiedPopover(): HTMLElement {
  popoverEl ??= document.body.appendChild(
    el('div', { class: 'rep-synonym-popover', role: 'dialog', tabindex: -1, onmousedown: keepFocus }),
  );
  return popoverEl;
}

/** Puts the popover where the author has dragged it, or beside the word. */
function placePopover(popover: HTMLElement, word: Element | DOMRect) {
  if (!popoverDragPos) return placeBeside(popover, word);
  const zoom = popover.currentCSSZoom || 1;
  popover.style.top = `${between(4, popoverDragPos.top, innerHeight - 40) / zoom}px`;
  popover.style.left = `${between(4, popoverDragPos.left, innerWidth - popover.getBoundingClientRect().width - 4) / zoom}px`;
}

function makeDraggable(popover: HTMLElement, head: HTMLElement) {
  let start: DOMRect;
  dragBy(head, {
    scale: () => 1,
    onStart(event) {
      if (isButton(event)) return false;
      start = popover.getBoundingClientRect();
      popover.classList.add('dragging');
    },
    onMove({ dx, dy }) {
      popoverDragPos = { left: start.left + dx, top: start.top + dy };
      placePopover(popover, start);
    },
    onEnd: () => popover.classList.remove('dragging'),
  });
  head.addEventListener('dblclick', event => {
    if (!isButton(event)) popoverDragPos = null;
  });
}

/** Shows the one popover of both checks with a new content: under the word, above it when only there is room, or where it was dragged. */
export function showPopover(next: Opening) {
  opening?.onEnd?.();
  opening = next;
  const popover = createUnifiedPopover();
  const close = el('button', { type: 'button', class: 'btn-close-pop tk-icon tk-small', title: 'Schließen', onclick: hidePopover }, '✕');
  const head = el('div', { class: 'rep-pop-head' }, el('span', {}, next.title), close);
  makeDraggable(popover, head);
  fill(popover, head, ...next.content);
  popover.ariaLabel = next.title;
  show(popover);
  const { anchor, pointer } = next;
  placePopover(popover, pointer ? new DOMRect(pointer.x - 20, pointer.y - LINE / 2, 0, LINE) : (anchor ?? new DOMRect()));
  // Who came by the keyboard goes on in the popover, which stands at the other end of the page.
  if (document.activeElement?.closest(strips)) popover.focus({ preventScroll: true });
  leaveLayer();
  leaveLayer = openLayer({
    element: popover,
    onKey(event) {
      if (event.key === 'Escape') event.preventDefault();
      // Who writes on has no use for it, and it lies over the lines.
      else if (!isForText(event)) return;
      hidePopover();
    },
  });
}

/** Closes the popover; a focus that was inside goes back to the sheet. */
export function hidePopover() {
  if (!isPopoverShown()) return;
  if (popoverEl?.contains(document.activeElement)) liveEditor()?.view.focus();
  leaveLayer();
  opening?.onEnd?.();
  opening = null;
  hide(popoverEl);
}

/** While it is, the checks that wait for a pause are left out. */
export const isPopoverShown = () => !!popoverEl && !popoverEl.hidden;

/** A button that closes the popover and then does its work. */
export function choiceButton(attributes: Record<string, string>, choose: () => void, ...face: Child[]): HTMLButtonElement {
  const onclick = (event: Event) => {
    event.stopPropagation();
    hidePopover();
    choose();
  };
  return el('button', { type: 'button', ...attributes, onclick }, ...face);
}

/** Moves the popover up or down from a mark that has come to lie under it. */
async function uncover(mark: HTMLElement) {
  const shown = opening;
  await scrollEnded();
  if (!popoverEl || !shown || opening !== shown) return;
  const { left, right, top, bottom } = popoverEl.getBoundingClientRect();
  const box = mark.getBoundingClientRect();
  if (box.right < left || box.left > right || box.bottom < top || box.top > bottom) return;
  placePopover(popoverEl, new DOMRect(left, box.top, 0, box.height));
}

/** Shows the nth marked occurrence of a word, from 1. A popover about this word is then about this occurrence. */
export function jumpToOccurrence(kind: DiagnosticKind, number: number, word: string) {
  const mark = showOccurrence(kind, number, word);
  if (!mark || opening?.kind !== kind || !isSameWord(opening.word, word)) return;
  opening.onAim(mark);
  void uncover(mark);
  for (const button of popoverEl?.querySelectorAll<HTMLElement>('[data-occ]') ?? []) {
    button.classList.toggle('active', button.dataset.occ === String(number));
  }
}

/** The numbered buttons that lead to a word's marks. The one that the popover was opened from is the current one. */
export function occurrenceRow(kind: DiagnosticKind, word: string, occurrences: Occurrence[], anchor?: HTMLElement | null): HTMLElement {
  const pageOf = pageNumbers();
  const buttons = occurrences.map((pieces, index) => {
    const onclick = (event: Event) => {
      event.stopPropagation();
      jumpToOccurrence(kind, index + 1, word);
    };
    const button = el('button', { type: 'button', 'data-occ': index + 1, title: `Seite ${pageOf(pieces[0])}`, onclick }, index + 1);
    button.className = kind === 'repetition' ? 'rep-occ-btn' : 'spell-occ-btn';
    button.classList.toggle('active', !!anchor && pieces.includes(anchor));
    return button;
  });
  return el('div', { class: 'rep-occurrences' }, `📍 Fundstellen (${occurrences.length}): `, ...buttons);
}
