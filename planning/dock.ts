import { oncePerFrame } from '../lib/async/once-per-frame';
import { jsonOr, writeJson } from '../lib/store/key-value';
import { interfaceZoom, isShown } from '../lib/ui/dom';
import { dragBy } from '../lib/ui/drag';
import { focusHome } from '../lib/ui/focus';
import { type Box, freePlace, type Place } from './dock-place';

interface DockOptions {
  /** Where its place is stored, in pixels of the window. */
  key: string;
  /** How far from the window's top it stands beside the text, without a stored place. */
  top: number;
  /** The least distance from the window's top, which keeps it below the bars. */
  highest: number;
  /** Whether a stored place is used at all. */
  accepts?: (stored: Place) => boolean;
}

/** A press that moves no further than this many pixels is a click. */
export const isDrag = ({ dx, dy }: { dx: number; dy: number }) => Math.abs(dx) > 3 || Math.abs(dy) > 3;

/** The value within its limits; when they contradict each other the lower one wins. */
export const within = (lowest: number, value: number, highest: number) => Math.max(lowest, Math.min(value, highest));

/**
 * A small panel that floats beside the text and is dragged by its head. Until the author has given it a place, it makes way for the text
 * and for what was pinned before it. It is drawn with the interface zoom, and so are its limits.
 */
export class Dock {
  /** In the order in which they were pinned. */
  static #pinned: Dock[] = [];
  static readonly #onResize = () => {
    Dock.#settle();
    Dock.#settleLater();
  };
  /** The sheet itself finds its place only a frame after some views have been left. */
  static readonly #settleLater = oncePerFrame(() => requestAnimationFrame(() => Dock.#settle()));
  static #settle() {
    for (const dock of Dock.#pinned.filter(({ element }) => isShown(element))) {
      if (dock.#isAtHome) dock.#goHome();
      else dock.#moveTo(dock.#place, 10);
    }
  }
  #isAtHome = false;

  constructor(
    private readonly element: HTMLElement,
    private readonly options: DockOptions,
  ) {
    let start: Place;
    dragBy(element.querySelector<HTMLElement>('.pinned-dock-head')!, {
      onStart: ({ target }) => {
        if ((target as Element).closest('button')) return false;
        start = this.#place;
        element.classList.add('is-dragging');
        return true;
      },
      onMove: ({ dx, dy }) => this.#moveTo({ left: start.left + dx, top: start.top + dy }, 10),
      onEnd: (way, isCancelled) => {
        element.classList.remove('is-dragging');
        if (!isCancelled && !isDrag(way)) return;
        this.#isAtHome = false;
        if (element.style.maxHeight) this.#endInWindow();
        writeJson(options.key, scaled(this.#place, interfaceZoom()));
      },
    });
    addEventListener('resize', Dock.#onResize);
  }

  get isPinned(): boolean {
    return !this.element.hidden;
  }

  /** Shows or hides it. `draw` fills it before it is placed, because its size decides where it fits. */
  toggle(draw: () => void) {
    if (this.element.contains(document.activeElement)) focusHome();
    this.element.hidden = this.isPinned;
    Dock.#pinned = Dock.#pinned.filter(dock => dock !== this);
    if (!this.isPinned) return;
    Dock.#pinned.push(this);
    this.element.style.maxHeight = '';
    draw();
    const { key, accepts = () => true } = this.options;
    const stored = jsonOr<Place | null>(key, null);
    const isUsable = stored && Number.isFinite(stored.left) && Number.isFinite(stored.top) && accepts(stored);
    this.#isAtHome = !isUsable;
    if (isUsable) this.#moveTo(scaled(stored, 1 / interfaceZoom()), 20);
    else this.#goHome();
  }

  get #place(): Place {
    return { left: Number.parseFloat(this.element.style.left), top: Number.parseFloat(this.element.style.top) };
  }

  get #box(): Box {
    return { ...this.#place, width: this.element.offsetWidth, height: this.element.offsetHeight };
  }

  #goHome() {
    const { element, options } = this;
    element.style.maxHeight = '';
    const others = Dock.#pinned.filter((dock, index, all) => dock !== this && (!dock.#isAtHome || index < all.indexOf(this)));
    const size = { width: element.offsetWidth, height: element.offsetHeight, top: options.top };
    const boxes = others.map(dock => dock.#box);
    const place = freePlace(size, textBox(), boxes, endOfDesk());
    if (place.top > options.top) this.#endInWindow(place.top);
    this.#moveTo(place, 20);
  }

  /** One that stood below another has less room for its content, now and when it gets more. */
  #endInWindow(top = this.#place.top) {
    this.element.style.maxHeight = `${endOfDesk().top - top}px`;
  }

  #moveTo({ left, top }: Place, margin: number) {
    const { style, offsetWidth, offsetHeight } = this.element;
    const zoom = interfaceZoom();
    style.left = `${within(10, left, innerWidth / zoom - offsetWidth - margin)}px`;
    style.top = `${within(this.options.highest, top, innerHeight / zoom - offsetHeight - margin)}px`;
  }
}

/** The sheet, as long as it may get. */
function textBox(): Box {
  const sheet = document.querySelector('#pagesStack .paper')?.getBoundingClientRect();
  const zoom = interfaceZoom();
  return { left: (sheet?.left ?? 0) / zoom, width: (sheet?.width ?? 580) / zoom, top: 0, height: Infinity };
}

/** The lower right corner of the window, or of what a drawer leaves of it. */
function endOfDesk(): Place {
  const taken = Number.parseFloat(document.documentElement.style.getPropertyValue('--kt-content-right')) || 0;
  const zoom = interfaceZoom();
  return { left: (innerWidth - Math.max(20, taken)) / zoom, top: innerHeight / zoom - 20 };
}

const scaled = ({ left, top }: Place, factor: number): Place => ({ left: Math.round(left * factor), top: Math.round(top * factor) });
