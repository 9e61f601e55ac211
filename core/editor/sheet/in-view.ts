import type { EditorView } from 'prosemirror-view';
import { Debounce } from '../../../lib/async/clock';
import { liveSheet } from './live-sheet';

// Where the text stands in the window: room around the caret, and the author's place through every change of the layout.

/** Chapter banner and status line at the window's lower edge, before the interface zoom. */
const FOOT = 110;
const LINE = 24;

/** From the root's own style, where ribbon and layout controls write their sizes: asking there lays nothing out. */
const rootNumber = (name: string, otherwise: number) =>
  Number.parseFloat(document.documentElement.style.getPropertyValue(name)) || otherwise;
const zoom = () => rootNumber('--kt-zoom', 1);
const barsBottom = () => (rootNumber('--fixed-top-h', 48) + rootNumber('--fixed-ribbon-h', 34) + rootNumber('--fixed-doc-h', 42)) * zoom();

/** Text must not move away under a pressed mouse button: the click would end elsewhere. */
let isPressed = false;
const onPointer = ({ type }: Event) => (isPressed = type === 'pointerdown');

/** What the editor keeps free between the caret and the window's edges when it scrolls. */
export const caretRoom = {
  left: 0,
  right: 0,
  get top() {
    return isPressed ? 0 : barsBottom() + LINE;
  },
  get bottom() {
    return isPressed ? 0 : Math.min(FOOT * zoom() + 2 * LINE, (innerHeight - barsBottom()) * 0.45);
  },
};

/** Scrolls the window: gently over a short way, at once over a long one, which a change of the layout could cut short. */
export function scrollWindowBy(top: number, behavior: ScrollBehavior = 'smooth') {
  scrollBy({ top, behavior: Math.abs(top) > innerHeight ? 'instant' : behavior });
}

/** Brings the last line of a block to the lowest place at which nothing lies over it. */
export function showEndOf(block: Element) {
  scrollWindowBy(block.getBoundingClientRect().bottom - (innerHeight - caretRoom.bottom));
}

/** A line of the text and the height in the window at which it stood. */
interface Place {
  view: EditorView;
  top: number;
  /** Where that line stands now; null when it is gone. */
  find(): number | null;
  isCaret: boolean;
  isPageTop: boolean;
}

const isDrawn = (element: Element) => element.getClientRects().length > 0;

/** The first block that reaches below this height of the window. */
function blockAt({ children }: Element, height: number): Element {
  let low = 0;
  for (let high = children.length - 1; low < high; ) {
    const middle = (low + high) >> 1;
    if (children[middle]!.getBoundingClientRect().bottom > height) high = middle;
    else low = middle + 1;
  }
  return children[low]!;
}

/** The caret's line while it can be seen, else the one that is being read. Null without a sheet on the screen. */
function readPlace(): Place | null {
  const view = liveSheet()?.view;
  if (!view || !isDrawn(view.dom)) return null;
  const isPageTop = scrollY === 0;
  const { head } = view.state.selection;
  const caret = () => view.coordsAtPos(Math.min(head, view.state.doc.content.size)).top;
  const top = caret();
  if (top >= barsBottom() && top + LINE <= innerHeight) return { view, top, find: caret, isCaret: true, isPageTop };

  const reading = (barsBottom() + innerHeight) / 2;
  const block = blockAt(view.dom, reading);
  const box = block.getBoundingClientRect();
  const share = Math.min(1, Math.max(0, (reading - box.top) / (box.height || 1)));
  const line = ({ top, height }: DOMRect) => top + share * height;
  const find = () => (block.isConnected ? line(block.getBoundingClientRect()) : null);
  return { view, top: line(box), find, isCaret: false, isPageTop };
}

/** Whether the line with the caret can be seen. Lays the page out. */
export const isCaretSeen = () => !!readPlace()?.isCaret;

function returnTo(place: Place | null) {
  if (!place || place.view.isDestroyed || !isDrawn(place.view.dom)) return;
  const now = place.find();
  if (now === null) return;
  // Whoever sees the head of the sheet goes on seeing it.
  let wanted = place.isPageTop ? now + scrollY : place.top;
  if (place.isCaret && wanted < barsBottom()) wanted = caretRoom.top;
  if (place.isCaret && wanted + LINE > innerHeight) wanted = innerHeight - caretRoom.bottom - LINE;
  if (Math.abs(now - wanted) >= 1) scrollBy({ top: now - wanted, behavior: 'instant' });
}

/** The place as it was last seen. A window that changes its size tells of it only afterwards. */
let noted: { place: Place | null; window: string } | null = null;
let isChanging = false;
/** Whether another view has taken the sheet from the screen since. */
let isAway = false;

/** Reads the place, after returning to the last one if the window's size has changed since or the sheet was out of sight. */
function note(): Place | null {
  const view = liveSheet()?.view;
  isAway ||= !!view && !isDrawn(view.dom);
  if (view && !isDrawn(view.dom)) return null;
  const window = `${innerWidth} × ${innerHeight}`;
  if (noted && (isAway || noted.window !== window)) returnTo(noted.place);
  isAway = false;
  noted = { place: readPlace(), window };
  return noted.place;
}

/** To be called by a view that has just given the screen back to the sheet, before anything else scrolls. */
export function sheetIsBack() {
  if (isAway) note();
}

/** Runs a change of the layout; afterwards the line that the author writes or reads stands at the same height in the window. */
export function keepingPlace(change: () => void) {
  if (isChanging) return change();
  const place = note();
  isChanging = true;
  try {
    change();
  } finally {
    isChanging = false;
  }
  returnTo(place);
  note();
}

const noteSoon = new Debounce(note);
const onSelection = () => noteSoon.start(200);

/** Keeps the author's place also when the window changes its size or another view takes the place of `sheets`. */
export function installPlaceKeeping(sheets: Element | null) {
  addEventListener('scroll', note, { passive: true });
  document.addEventListener('selectionchange', onSelection);
  addEventListener('resize', note);
  const watchSheet = new ResizeObserver(([sheet]) => {
    if (isAway !== !sheet!.contentRect.height) note();
  });
  if (sheets) watchSheet.observe(sheets);
  for (const type of ['pointerdown', 'pointerup', 'pointercancel', 'keydown']) addEventListener(type, onPointer, true);
}
