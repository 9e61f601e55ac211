interface Point {
  x: number;
  y: number;
}

interface Line {
  start: Point;
  end: Point;
  label: string;
}

interface Box {
  left: number;
  top: number;
  right: number;
  bottom: number;
}

const squareSize = 80;

/** What lies on the board, kept by squares, so that only neighbours are compared. */
class TakenRoom {
  readonly #squares = new Map<number, Box[]>();

  add(box: Box) {
    this.#someSquare(box, (boxes, square) => {
      if (boxes) boxes.push(box);
      else this.#squares.set(square, [box]);
      return false;
    });
  }

  isFree(box: Box): boolean {
    const covers = (other: Box) => other.left < box.right && box.left < other.right && other.top < box.bottom && box.top < other.bottom;
    return !this.#someSquare(box, boxes => boxes?.some(covers));
  }

  #someSquare({ left, top, right, bottom }: Box, isIt: (boxes: Box[] | undefined, square: number) => boolean | undefined): boolean {
    for (let x = Math.floor(left / squareSize); x * squareSize < right; x++) {
      for (let y = Math.floor(top / squareSize); y * squareSize < bottom; y++) {
        const square = x * 10_000 + y;
        if (isIt(this.#squares.get(square), square)) return true;
      }
    }
    return false;
  }
}

/** The middle of a line, then places along it, then around its middle as far as one still sees what belongs together. */
function* placesNear({ start, end }: Line): Generator<Point> {
  const at = (share: number) => ({ x: start.x + share * (end.x - start.x), y: start.y + share * (end.y - start.y) });
  const middle = at(0.5);
  yield middle;
  for (let away = 0.04; away < 0.45; away += 0.04) {
    yield at(0.5 - away);
    yield at(0.5 + away);
  }
  for (let radius = 12; radius <= 60; radius += 12) {
    for (let angle = 0; angle < 12; angle++) {
      const turn = (angle * Math.PI) / 6;
      yield { x: middle.x + radius * Math.cos(turn), y: middle.y + radius * Math.sin(turn) };
    }
  }
}

/** How far a label reaches above and below its baseline, and how wide one of its letters is at most on average. */
const [above, below, letter] = [10, 3, 6.2];

/**
 * Where the lines' labels stand, as the middles of their baselines: in the middle of its line, or as near to that as it can be read,
 * under no card and on no other label. Null where cards lie so close that there is no such place. The board is so wide.
 */
export function labelPlaces(
  lines: readonly Line[],
  cards: readonly Point[],
  card: { width: number; height: number },
  width: number,
): (Point | null)[] {
  const taken = new TakenRoom();
  for (const { x, y } of cards) taken.add({ left: x, top: y, right: x + card.width, bottom: y + card.height });
  return lines.map(line => {
    if (!line.label) return null;
    const half = (line.label.length * letter) / 2;
    for (const near of placesNear(line)) {
      const x = Math.max(half, Math.min(near.x, width - half));
      const y = Math.max(above, near.y - 3);
      const box = { left: x - half, top: y - above, right: x + half, bottom: y + below };
      if (!taken.isFree(box)) continue;
      taken.add(box);
      return { x, y };
    }
    return null;
  });
}
