import { interfaceZoom } from './dom';

interface DragMove {
  /** Way since the start, in the unscaled pixels that styles use. */
  dx: number;
  dy: number;
  event: PointerEvent;
}

interface DragOptions {
  /** Answers false when this press starts no drag. */
  onStart?: (event: PointerEvent) => boolean | undefined;
  onMove: (move: DragMove) => void;
  /** The drag is over; `cancelled` when the system took the pointer away. */
  onEnd?: (move: DragMove, cancelled: boolean) => void;
  /** The factor that the element is drawn with; the interface zoom unless something else scales it. */
  scale?: () => number;
}

/** Lets the author drag something by this handle. The result takes the ability away. */
export function dragBy(handle: HTMLElement, { onStart, onMove, onEnd, scale = interfaceZoom }: DragOptions): () => void {
  const onDown = (down: PointerEvent) => {
    if (down.button !== 0 || onStart?.(down) === false) return;
    down.preventDefault();
    handle.setPointerCapture(down.pointerId);
    const factor = scale() || 1;
    const way = (event: PointerEvent): DragMove => ({
      dx: (event.clientX - down.clientX) / factor,
      dy: (event.clientY - down.clientY) / factor,
      event,
    });
    const move = (event: PointerEvent) => onMove(way(event));
    const end = (event: PointerEvent) => {
      handle.removeEventListener('pointermove', move);
      handle.removeEventListener('pointerup', end);
      handle.removeEventListener('pointercancel', end);
      onEnd?.(way(event), event.type === 'pointercancel');
    };
    handle.addEventListener('pointermove', move);
    handle.addEventListener('pointerup', end);
    handle.addEventListener('pointercancel', end);
  };
  handle.addEventListener('pointerdown', onDown);
  return () => handle.removeEventListener('pointerdown', onDown);
}
