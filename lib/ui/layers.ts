import { isShown } from './dom';
import { endClick } from './second-click';
import { isForText } from './writing-pause';

/** Something that lies over the page and takes the keys while nothing newer lies over it. */
export interface Layer {
  element: HTMLElement;
  /**
   * A higher one stays on top of what is opened after it: 1 for questions to the author, 2 for the one about rescued text, 3 for what
   * stands in for a box of the browser.
   */
  level?: 1 | 2 | 3;
  /** A key was pressed anywhere. Prevent its default when it was meant for this layer. */
  onKey(event: KeyboardEvent): void;
  /** Makes it a dialog, which covers all that was opened before it. Puts the focus into it. */
  takeFocus?(): void;
  /** Closes what only floats, because a dialog opens. */
  giveWay?(): void;
}

const layers: Layer[] = [];
let listening = false;

/** Puts a layer on top; the result takes it away again. */
export function openLayer(layer: Layer): () => void {
  if (!listening) {
    listening = true;
    window.addEventListener('keydown', passKey, true);
  }
  if (layer.takeFocus) raise(layer);
  layers.push(layer);
  endClick();
  return () => {
    const index = layers.indexOf(layer);
    if (index < 0) return;
    layers.splice(index, 1);
    endClick();
  };
}

/** Elements that were hidden or removed by others don't count. */
const openLayers = () => layers.filter(({ element }) => element.isConnected && !element.hidden);

/** Closes the menus and popovers that a dialog is about to cover. */
export function clearForDialog() {
  for (const layer of openLayers()) layer.giveWay?.();
}

const heightOf = (element: Element) => Number(getComputedStyle(element).zIndex) || 0;

/** What takes the keys must also be seen on top, wherever it stands in the page. */
function raise({ element, level }: Layer) {
  element.style.zIndex = '';
  const below = openLayers().filter(other => (other.level ?? 0) <= (level ?? 0) && other.element !== element);
  if (!below.length) return;
  const highest = Math.max(...below.map(other => heightOf(other.element)));
  if (highest >= heightOf(element)) element.style.zIndex = String(highest + 1);
}

/** The uppermost of the open dialogs. */
export const topDialog = () => topLayer(openLayers().filter(({ takeFocus }) => takeFocus));

/** The layer that takes the keys now. */
function topLayer(open = openLayers()): Layer | undefined {
  const highest = Math.max(...open.map(({ level = 0 }) => level));
  return open.findLast(({ level = 0 }) => level === highest);
}

const openThings = '.char-modal-backdrop,[role=dialog][aria-modal=true],.cover-3d-modal,.wine-safe-select-menu.open,.menu-dropdown-panel';

/** Whether a dialog or a menu is open, to which the Escape key belongs. */
export function isAnythingOpen(): boolean {
  return [...document.querySelectorAll<HTMLElement>(openThings)].some(thing => isShown(thing) && thing.style.visibility !== 'hidden');
}

function passKey(event: KeyboardEvent) {
  const top = topLayer();
  if (!top || event.isComposing) return;
  // Meant for the text from which a dialog has not taken the keyboard yet; it answers nothing.
  if (top.takeFocus && isForText(event) && !top.element.contains(event.target as Node)) return;
  top.onKey(event);
  // Nothing below may answer the same key: Escape closes one thing at a time.
  if (event.defaultPrevented) event.stopImmediatePropagation();
}

/** Keeps the Tab key inside an element that covers the rest of the page. */
export function keepTabInside(element: HTMLElement, event: KeyboardEvent) {
  if (event.key !== 'Tab') return;
  const stops = [...element.querySelectorAll<HTMLElement>('a[href],button,input,select,textarea,[tabindex]')].filter(
    stop => stop.tabIndex >= 0 && !(stop as HTMLButtonElement).disabled && stop.getClientRects().length > 0,
  );
  const first = stops[0];
  const last = stops.at(-1);
  if (!first || !last) return;
  const leaving = document.activeElement === (event.shiftKey ? first : last) || !element.contains(document.activeElement);
  if (!leaving) return;
  event.preventDefault();
  (event.shiftKey ? last : first).focus();
}
