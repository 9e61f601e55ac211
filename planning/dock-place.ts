export interface Place {
  left: number;
  top: number;
}

export interface Box extends Place {
  width: number;
  height: number;
}

const GAP = 10;
/** A dock whose content scrolls is of use down to this height. */
const LEAST_HEIGHT = 220;

const overlap = (a: Box, b: Box) =>
  a.left < b.left + b.width && b.left < a.left + a.width && a.top < b.top + b.height && b.top < a.top + a.height;

/**
 * Where a new dock has room: to the right of the text, else to its left, over the tools; where others lie, below or to the left of those,
 * and never over the text. `end` is the lower right corner of what it may cover.
 */
export function freePlace({ width, height, top }: Omit<Box, 'left'>, text: Box, others: readonly Box[], end: Place): Place {
  const leftOf = (box: Box) => ({ left: box.left - width - GAP, top });
  const below = (box: Box, left: number) => ({ left, top: box.top + box.height + GAP });
  const places = [
    { left: text.left + text.width + GAP, top },
    leftOf(text),
    ...others.flatMap(box => [below(box, box.left), below(box, box.left + box.width - width), leftOf(box)]),
  ];
  const isFree = (place: Place) => {
    const box = { ...place, width, height: Math.min(height, end.top - place.top) };
    const fits = box.left >= GAP && box.left + width <= end.left && box.height >= Math.min(height, LEAST_HEIGHT);
    return fits && ![text, ...others].some(other => overlap(box, other));
  };
  return places.find(isFree) ?? leftOf(text);
}
