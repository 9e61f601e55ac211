import { hide, show } from './dom';
import { rememberFocus } from './focus';
import { keepTabInside, openLayer } from './layers';

/** Where something floats in relation to its anchor. Lengths are screen pixels. */
export interface Placement {
  /** Below the anchor, or above it when only there is room; to its right, or to its left when only there is room. */
  side?: 'below' | 'right';
  /** Which edges of the two are flush. */
  align?: 'start' | 'end';
  /** Between anchor and element; negative lets them overlap. */
  gap?: number;
  /** Moves the element along the anchor's edge. */
  shift?: number;
}

type Box = Pick<DOMRect, 'left' | 'top' | 'right' | 'bottom'>;
type Size = Pick<DOMRect, 'width' | 'height'>;

const EDGE = 8;

const inside = (start: number, length: number, room: number) => Math.max(EDGE, Math.min(start, room - length - EDGE));

function across(start: number, end: number, length: number, room: number, gap: number): number {
  const fitsAfter = end + gap + length <= room - EDGE;
  const before = start - gap - length;
  return inside(fitsAfter || before < EDGE ? end + gap : before, length, room);
}

/** The top left corner for an element of this size beside the anchor, inside a window of that size. */
export function cornerBeside(anchor: Box, { width, height }: Size, room: Size, placement: Placement = {}): { left: number; top: number } {
  const { side = 'below', align = 'start', gap = 6, shift = 0 } = placement;
  const along = (start: number, end: number, length: number, space: number) =>
    inside((align === 'start' ? start : end - length) + shift, length, space);
  return side === 'below'
    ? { left: along(anchor.left, anchor.right, width, room.width), top: across(anchor.top, anchor.bottom, height, room.height, gap) }
    : { left: across(anchor.left, anchor.right, width, room.width, gap), top: along(anchor.top, anchor.bottom, height, room.height) };
}

/** Moves a shown element with `position: fixed` beside its anchor, inside the window, whatever zoom it is drawn with. */
export function placeBeside(element: HTMLElement, anchor: Element | Box, placement?: Placement) {
  const box = anchor instanceof Element ? anchor.getBoundingClientRect() : anchor;
  const { left, top } = cornerBeside(box, element.getBoundingClientRect(), { width: innerWidth, height: innerHeight }, placement);
  const zoom = element.currentCSSZoom || 1;
  element.style.left = `${left / zoom}px`;
  element.style.top = `${top / zoom}px`;
}

interface PopoverOptions extends Placement {
  /** The element's `display` while it is open. */
  display?: string;
  /** Every key but Escape, while nothing lies above. Prevent its default when it was meant for the popover. */
  onKey?: (event: KeyboardEvent) => void;
  /** Called once, however it was closed. */
  onClose?: () => void;
}

const closers = new WeakMap<HTMLElement, () => void>();

/**
 * Shows an element with `position: fixed` beside the control that opened it, and keeps it there. Escape and a press outside of both
 * close it; so does a dialog that opens. A focus that was in either goes back as `rememberFocus` says. Returns the closer.
 */
export function openPopover(element: HTMLElement, anchor: HTMLElement, options: PopoverOptions = {}): () => void {
  closePopover(element);
  const giveFocusBack = rememberFocus();
  const listeners = new AbortController();
  const { signal } = listeners;
  const place = () => placeBeside(element, anchor, options);
  const leaveLayer = openLayer({
    element,
    giveWay: close,
    onKey(event) {
      if (event.key === 'Escape') {
        event.preventDefault();
        return close();
      }
      options.onKey?.(event);
      // From its control Tab leads into it, wherever it stands in the page.
      const { activeElement } = document;
      if (!event.defaultPrevented && (activeElement === anchor || element.contains(activeElement))) keepTabInside(element, event);
    },
  });
  const onPress = ({ target }: Event) => {
    if (!element.contains(target as Node) && !anchor.contains(target as Node)) close();
  };
  document.addEventListener('pointerdown', onPress, { capture: true, signal });
  window.addEventListener('resize', place, { signal });
  window.addEventListener('scroll', place, { capture: true, passive: true, signal });
  show(element, options.display);
  if (element.popover) element.showPopover();
  anchor.setAttribute('aria-expanded', 'true');
  place();

  function close() {
    if (closers.get(element) !== close) return;
    closers.delete(element);
    listeners.abort();
    leaveLayer();
    const hadFocus = element.contains(document.activeElement) || anchor === document.activeElement;
    if (element.matches(':popover-open')) element.hidePopover();
    hide(element);
    anchor.setAttribute('aria-expanded', 'false');
    if (hadFocus) giveFocusBack();
    options.onClose?.();
  }
  closers.set(element, close);
  return close;
}

/** Closes what `openPopover` opened; nothing otherwise. */
export function closePopover(element: HTMLElement | null) {
  if (element) closers.get(element)?.();
}
