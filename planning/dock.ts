import { jsonOr, writeJson } from '../lib/store/key-value';
import { interfaceZoom } from '../lib/ui/dom';
import { dragBy } from '../lib/ui/drag';
import { focusHome } from '../lib/ui/focus';

export interface Place {
  left: number;
  top: number;
}

interface DockOptions {
  /** Where its place is stored, in pixels of the window. */
  key: string;
  /** Where it stands without a stored place. Asked when it is shown, with its width. */
  home(width: number): Place;
  /** The least distance from the window's top, which keeps it below the bars. */
  highest: number;
  /** Whether a stored place is used at all. */
  accepts?: (stored: Place) => boolean;
}

/** A press that moves no further than this many pixels is a click. */
export const isDrag = ({ dx, dy }: { dx: number; dy: number }) => Math.abs(dx) > 3 || Math.abs(dy) > 3;

/** The value within its limits; when they contradict each other the lower one wins. */
export const within = (lowest: number, value: number, highest: number) => Math.max(lowest, Math.min(value, highest));

/** A small panel that floats beside the text and is dragged by its head. It is drawn with the interface zoom, and so are its limits. */
export class Dock {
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
        if (isCancelled || isDrag(way)) writeJson(options.key, scaled(this.#place, interfaceZoom()));
      },
    });
    addEventListener('resize', () => this.isPinned && this.#moveTo(this.#place, 10));
  }

  get isPinned(): boolean {
    return !this.element.hidden;
  }

  /** Shows or hides it. `draw` fills it before it is placed, because its size decides where it fits. */
  toggle(draw: () => void) {
    if (this.element.contains(document.activeElement)) focusHome();
    this.element.hidden = this.isPinned;
    if (!this.isPinned) return;
    draw();
    const { key, home, accepts = () => true } = this.options;
    const stored = jsonOr<Place | null>(key, null);
    const isUsable = stored && Number.isFinite(stored.left) && Number.isFinite(stored.top) && accepts(stored);
    this.#moveTo(isUsable ? scaled(stored, 1 / interfaceZoom()) : home(this.element.offsetWidth), 20);
  }

  get #place(): Place {
    return { left: Number.parseFloat(this.element.style.left), top: Number.parseFloat(this.element.style.top) };
  }

  #moveTo({ left, top }: Place, margin: number) {
    const { style, offsetWidth, offsetHeight } = this.element;
    const zoom = interfaceZoom();
    style.left = `${within(10, left, innerWidth / zoom - offsetWidth - margin)}px`;
    style.top = `${within(this.options.highest, top, innerHeight / zoom - offsetHeight - margin)}px`;
  }
}

/** To the right of the sheet where there is room, else to its left, over the tools: never over the text. */
export function besideSheet(width: number): number {
  const sheet = document.querySelector('#pagesStack .paper')?.getBoundingClientRect();
  if (!sheet) return 590;
  const zoom = interfaceZoom();
  const right = sheet.right / zoom + 10;
  return right + width + 20 <= innerWidth / zoom ? right : sheet.left / zoom - width - 10;
}

const scaled = ({ left, top }: Place, factor: number): Place => ({ left: Math.round(left * factor), top: Math.round(top * factor) });
