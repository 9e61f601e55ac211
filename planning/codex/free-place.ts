interface Point {
  x: number;
  y: number;
}

/** The room that a card of the board takes, with a gap; three of them fit the panel's width. */
const card = { width: 92, height: 44 };
const columns = 3;
const edge = 6;

/** The wished place for a new card, or the first free one of the board when it would cover another card there. */
export function freePlace(wished: Point, others: readonly Point[]): Point {
  const isFree = ({ x, y }: Point) => others.every(other => Math.abs(other.x - x) >= card.width || Math.abs(other.y - y) >= card.height);
  let place = wished;
  for (let cell = 0; !isFree(place); cell++) {
    place = { x: edge + (cell % columns) * card.width, y: edge + Math.floor(cell / columns) * card.height };
  }
  return place;
}
