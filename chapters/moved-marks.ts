/** How marks on chapters remember one: by the id of its heading's block, which is empty for text before the first heading. */
export interface ChapterMark {
  id: string;
  title: string;
}

/** What is known of each chapter, by its position. */
type ByPosition<T> = Record<string, T>;

/** Stands in for chapters that older records marked beyond the end of the book. */
const nameless: ChapterMark = { id: '-', title: '' };

/** Where each earlier chapter stands now. A heading that was cut and pasted, or brought back, has a new id and is known by its title. */
function placesNow(earlier: readonly ChapterMark[], now: readonly ChapterMark[]): Map<number, number> {
  const places = new Map<number, number>();
  const free = new Set(now.keys());
  const find = (isSame: (before: ChapterMark, after: ChapterMark) => boolean) => {
    for (const [position, chapter] of earlier.entries()) {
      if (places.has(position)) continue;
      const place = [...free].find(index => isSame(chapter, now[index]!));
      if (place === undefined) continue;
      places.set(position, place);
      free.delete(place);
    }
  };
  find((before, after) => before.id === after.id);
  find((before, after) => before.title === after.title);
  return places;
}

/**
 * Has marks go with their chapters. Those of a chapter that is gone wait behind the last one, with its heading at the end of the
 * list, and return with it.
 */
export function moveMarks<Marks extends Record<string, ByPosition<unknown>>>(
  marks: Marks,
  earlier: readonly ChapterMark[],
  now: readonly ChapterMark[],
): { marks: Marks; chapters: ChapterMark[] } {
  const marked = new Set(Object.values(marks).flatMap(byPosition => Object.keys(byPosition).map(Number)));
  const known = Array.from(
    { length: Math.max(earlier.length, ...[...marked].map(position => position + 1)) },
    (_, position) => earlier[position] ?? nameless,
  );
  const places = placesNow(known, now);
  const chapters = now.map(({ id, title }) => ({ id, title }));
  for (const [position, chapter] of known.entries()) {
    if (places.has(position) || !marked.has(position)) continue;
    places.set(position, chapters.length);
    chapters.push(chapter);
  }
  const move = <T>(byPosition: ByPosition<T>) =>
    Object.fromEntries(Object.entries(byPosition).map(([position, value]) => [places.get(Number(position))!, value]));
  return { marks: Object.fromEntries(Object.entries(marks).map(([kind, byPosition]) => [kind, move(byPosition)])) as Marks, chapters };
}

/** A stored list of chapters; null when it is none. */
export function storedChapters(stored: unknown): ChapterMark[] | null {
  const isChapter = (value: Partial<ChapterMark> | null) => typeof value?.id === 'string' && typeof value.title === 'string';
  return Array.isArray(stored) && stored.every(isChapter) ? stored : null;
}
