import { plainTitle } from '../lib/text';

/** What a chapter is known by, also when it has moved or was renamed. */
export interface ChapterMark {
  /** The id of its heading's block; empty for text before the first heading. */
  id: string;
  /** The id of the block below, empty without one: a chapter that is begun above the open section's heading takes over that one's id. */
  bodyId: string;
  title: string;
}

/** What is known of each chapter, by its position. */
type ByPosition<T> = Record<string, T>;

/** Stands in for chapters that older records marked beyond the end of the book. */
const nameless: ChapterMark = { id: '-', bodyId: '', title: '' };

type Comparison = (before: ChapterMark, now: ChapterMark) => boolean;

/** The surest first. */
const sameChapter: Comparison[] = [
  (before, now) => before.id === now.id && (before.bodyId === now.bodyId || plainTitle(before.title) === plainTitle(now.title)),
  (before, now) => !!before.bodyId && before.bodyId === now.bodyId,
  (before, now) => before.id === now.id,
];

const sameTitle: Comparison = (before, now) => plainTitle(before.title) === plainTitle(now.title);

/** Where a chapter stands now, -1 when it is gone. */
export function findChapter(chapter: ChapterMark, now: readonly ChapterMark[]): number {
  return sameChapter.map(isSame => now.findIndex(each => isSame(chapter, each))).find(index => index >= 0) ?? -1;
}

/** Where each earlier chapter stands now. One that was cut and pasted, or brought back, has new ids and is known by its title. */
function placesNow(earlier: readonly ChapterMark[], now: readonly ChapterMark[]): Map<number, number> {
  const places = new Map<number, number>();
  const free = new Set(now.keys());
  for (const isSame of [...sameChapter, sameTitle]) {
    for (const [position, chapter] of earlier.entries()) {
      if (places.has(position)) continue;
      const place = [...free].find(index => isSame(chapter, now[index]!));
      if (place === undefined) continue;
      places.set(position, place);
      free.delete(place);
    }
  }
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
  const chapters = now.map(({ id, bodyId, title }) => ({ id, bodyId, title }));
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
  const isChapter = (value: Partial<ChapterMark> | null) =>
    [value?.id, value?.bodyId, value?.title].every(text => typeof text === 'string');
  return Array.isArray(stored) && stored.every(isChapter) ? stored : null;
}
