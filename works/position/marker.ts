/*
 * Shows a short-lived marker beside the caret. The position is worked out by a pure function from
 * boxes in window pixels; the rest measures the caret, places the marker several times while the
 * window scrolls, and takes it away after a while or at the first input.
 */
import { byId, el, interfaceZoom } from '../../lib/ui/dom';

const markerId = 'lastWritingPositionMarker';

interface Box {
  left: number;
  right: number;
  top: number;
  height: number;
}

/** Left of the caret when there is room, else right of it, and never outside the window. */
export function placeBeside(caret: Box, marker: { width: number; height: number }, windowHeight: number) {
  const left = caret.left - marker.width - 16;
  const isRight = left < 8;
  const middle = caret.top + Math.max(0, caret.height / 2) - 14;
  // The upper limit wins when the window is too low for both margins.
  return {
    isRight,
    left: isRight ? caret.right + 16 : left,
    top: Math.max(12, Math.min(middle, windowHeight - marker.height - 12)),
  };
}

function caretBox(): Box | null {
  const selection = getSelection();
  if (!selection?.rangeCount) return null;
  const range = selection.getRangeAt(0);
  const box = range.getBoundingClientRect();
  // A collapsed range can have an empty box, for instance in an empty paragraph; the element
  // around it then stands in.
  if (box.width || box.height) return box;
  const { startContainer: node } = range;
  return (node instanceof Element ? node : node.parentElement)?.getBoundingClientRect() ?? null;
}

/** Points at the caret for a moment, until the author types. */
export function showPositionMarker() {
  // The timers of an earlier marker run on, but touch only their own element.
  byId(markerId)?.remove();
  if (!caretBox()) return;
  const marker = el(
    'div',
    { id: markerId, class: 'last-writing-position-marker', 'aria-hidden': 'true' },
    el('span', { class: 'tk-sign' }, '✒'),
    ' Hier hast du aufgehört',
  );
  document.body.append(marker);

  const place = () => {
    const caret = caretBox();
    if (!caret) return;
    const { left, top, isRight } = placeBeside(caret, marker.getBoundingClientRect(), innerHeight);
    marker.classList.toggle('marker-right', isRight);
    // Boxes are measured in window pixels while the style is subject to the zoom: at a zoom of 2,
    // 239 becomes 119.5px.
    const zoom = interfaceZoom();
    Object.assign(marker.style, { left: `${left / zoom}px`, top: `${top / zoom}px` });
  };
  const remove = () => {
    marker.remove();
    document.removeEventListener('input', remove);
  };
  document.addEventListener('input', remove);
  // The second frame comes after the marker was rendered without "show", so a transition has a
  // state to start from.
  requestAnimationFrame(() =>
    requestAnimationFrame(() => {
      place();
      marker.classList.add('show');
    }),
  );
  // The window is still scrolling to the caret.
  setTimeout(place, 220);
  setTimeout(place, 450);
  setTimeout(() => marker.classList.replace('show', 'hide'), 3200);
  // Leaves 350 ms for hiding. After an earlier input this does nothing more.
  setTimeout(remove, 3550);
}
