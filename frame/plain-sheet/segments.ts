/** What the cutting needs to know of a top-level node of the manuscript. */
export interface Piece {
  words: number;
  isHeading: boolean;
}

const longestSegment = 6600;
const shortestBeforeHeading = 400;
const shortSegment = 800;

/**
 * Cuts a very long manuscript into editable elements of about one to a few chapters each, so that the browser never has to lay out
 * the whole book for one letter. Always at least one segment, in the order of the pieces.
 */
export function groupIntoSegments<T extends Piece>(pieces: readonly T[]): T[][] {
  const segments: { pieces: T[]; words: number }[] = [];
  let open = true;
  for (const piece of pieces) {
    const last = segments.at(-1);
    if (!last || !open || (piece.isHeading && last.words >= shortestBeforeHeading)) segments.push({ pieces: [], words: 0 });
    const segment = segments.at(-1)!;
    segment.pieces.push(piece);
    segment.words += piece.words;
    open = piece.isHeading || segment.words <= longestSegment;
  }
  const joined: typeof segments = [];
  for (const segment of segments) {
    const last = joined.at(-1);
    if (last && last.words < shortSegment && segment.words < shortSegment) {
      last.pieces.push(...segment.pieces);
      last.words += segment.words;
    } else joined.push(segment);
  }
  return joined.length ? joined.map(segment => segment.pieces) : [[]];
}
