interface Point {
  x: number;
  y: number;
}

/** The room that a card of the board takes, with a gap for the lines to its neighbours and what is written on them. */
const card = { width: 172, height: 66 };
const edge = 6;

/**
 * The wished place for a new card, or the first free one of a board of this width when it would lie on another card there, or too close
 * to one. A narrow board has two cards beside each other.
 */
export function freePlace(wished: Point, others: readonly Point[], width: number): Point {
  const columns = Math.max(2, Math.floor((width - edge + 80) / card.width));
  const isFree = ({ x, y }: Point) => others.every(other => Math.abs(other.x - x) >= card.width || Math.abs(other.y - y) >= card.height);
  let place = wished;
  for (let cell = 0; !isFree(place); cell++) {
    place = { x: edge + (cell % columns) * card.width, y: edge + Math.floor(cell / columns) * card.height };
  }
  return place;
}
