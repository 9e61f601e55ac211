import { type ChapterMark, findChapter, moveMarks, savedChapters, storedChapters } from '../../chapters/published';
import { activeWorkId, readText, textKeys, textOr } from '../../lib/store/key-value';
import { studioKeys, workKeys } from '../../lib/store/stored-keys';
import { isObject, WorkRecordStore } from '../../lib/store/work-record';
import { Plan, storedEntries, storedText } from '../plan';
import type { ChapterSubplotMap, Storycard, Subplot } from '../published';
import { shownWork } from '../shown-work';
import { mainColour, phases, toggleMark } from './strands';

/** The strands that every work begins with. */
export const standardStrands = (): Subplot[] => [
  { id: 'sp_main', title: 'A-Plot (Hauptstrang)', color: mainColour, desc: 'Der zentrale Hauptkonflikt', phase: 'escalation' },
  { id: 'sp_b', title: 'B-Plot (Beziehung / Romanze)', color: '#b66d82', desc: 'Zwischenmenschliche Dynamik', phase: 'setup' },
  { id: 'sp_c', title: 'C-Plot (Geheimnis / Hinterhalt)', color: '#567b95', desc: 'Rätsel, Schatten und Gegenkräfte', phase: 'setup' },
];

/** The strands of a work. Whatever was stored, a colour is "#rrggbb" and may go into a style. */
export const subplots = new Plan<Subplot[]>({
  key: workKeys.subplots.key,
  what: 'deine Handlungsstränge',
  isShape: Array.isArray,
  normalise: list =>
    storedEntries<Subplot>(list, ['id', 'title', 'color', 'desc', 'phase']).map(strand => ({
      ...strand,
      color: /^#[\da-f]{6}$/i.test(strand.color) ? strand.color : mainColour,
      phase: Object.hasOwn(phases, strand.phase) ? strand.phase : 'setup',
    })),
  seed: standardStrands,
});

/** The scene cards of a work, in the order of the board. */
export const storycards = new Plan<Storycard[]>({
  key: workKeys.storycards.key,
  what: 'deine Storykarten',
  isShape: Array.isArray,
  normalise: list => storedEntries<Storycard>(list, ['id', 'title', 'text', 'subplotId', 'turningPoint']),
  seed: () => [
    {
      id: 'sc_1',
      title: 'Szene 1: Der Fund',
      text: 'Marcus entdeckt die verlassene Bibliothek im Nebel.',
      subplotId: 'sp_main',
      turningPoint: 'Auftakt',
    },
  ],
  unreadable: () => [],
  keepsRefused: true,
});

/** Which strands run in which chapter, by the chapters' positions. Read it through `strandMarksOf`, which has the marks go with them. */
export const strandMarks = new Plan<ChapterSubplotMap>({
  key: workKeys.chapterSubplots.key,
  what: 'die Handlungsstränge deiner Kapitel',
  isShape: stored => isObject(stored) && Object.values(stored).every(Array.isArray),
  normalise: (map: Record<string, unknown[]>) => Object.fromEntries(Object.entries(map).map(([at, ids]) => [at, ids.map(storedText)])),
  seed: () => ({}),
});

interface PlacedMarks {
  /** The marks as they were stored then. When they differ by now, another program or a restore has written them. */
  marks: ChapterSubplotMap;
  chapters: readonly ChapterMark[];
}

/** The chapters that had the positions in the map. */
const placed = new WorkRecordStore<PlacedMarks | null>({
  key: workKeys.strandChapters.key,
  isShape: isObject,
  normalise(stored) {
    const chapters = isObject(stored) && storedChapters(stored.chapters);
    return chapters ? { marks: (stored as unknown as PlacedMarks).marks, chapters } : null;
  },
});

const isSame = (one: unknown, other: unknown) => JSON.stringify(one) === JSON.stringify(other);

/** The chapters of a work; null while the manuscript holds another one. */
export function chaptersOf(workId: string) {
  return window.ManuscriptCore?.getState()?.workId === workId ? (window.extractChapters?.() ?? null) : null;
}

/** A work's marks, moved to where their chapters stand now. */
export function strandMarksOf(workId: string, chapters: readonly ChapterMark[] | null = chaptersOf(workId)): ChapterSubplotMap {
  const marks = strandMarks.read(workId);
  if (!chapters || !Object.keys(marks).length) return marks;
  const before = placed.of(workId).read();
  const earlier = before && isSame(before.marks, marks) ? before.chapters : chapters;
  const moved = moveMarks({ marks }, earlier, chapters);
  const now = { marks: moved.marks.marks, chapters: moved.chapters };
  if (isSame(before, now)) return now.marks;
  // In this order: marks whose chapters were not written belong to the present ones.
  if (isSame(now.marks, marks) || strandMarks.rewrite(workId, now.marks)) placed.of(workId).write(now);
  return now.marks;
}

/** After every save, in small steps: after days of rewriting, nothing would tell any more which chapter had been which. */
export function followSavedChapters() {
  const workId = activeWorkId();
  const chapters = window.ManuscriptCore?.getState()?.workId === workId ? savedChapters() : [];
  if (chapters.length) strandMarksOf(workId, chapters);
}

/** Sets a strand's mark in a chapter of the shown work, or takes it away. */
export function toggleStrand(chapter: ChapterMark, strandId: string) {
  const workId = shownWork();
  const present = chaptersOf(workId) ?? [];
  const position = findChapter(chapter, present);
  if (position < 0) return;
  strandMarksOf(workId, present);
  const chapters = placed.of(workId).read()?.chapters ?? present.map(({ id, bodyId, title }) => ({ id, bodyId, title }));
  if (!strandMarks.change(map => toggleMark(map, position, strandId))) return;
  placed.of(workId).write({ marks: strandMarks.read(workId), chapters });
}

/** The ids of a chapter's strands. Only a chapter that the map does not know takes the one that old versions stored for its position. */
export function strandIdsAt(map: ChapterSubplotMap, position: number): string[] {
  const marked = map[position];
  if (marked) return marked;
  const legacy = readText(`${studioKeys.legacyChapterStrand.name}.${position}`);
  return legacy.state === 'found' && legacy.value ? [legacy.value] : [];
}

/** The same for a project file, which takes those marks of old versions along. */
export function strandMarksInFile(workId: string): unknown {
  const prefix = `${studioKeys.legacyChapterStrand.name}.`;
  const legacy = textKeys(prefix).map(key => [key.slice(prefix.length), [textOr(key, '')]] as const);
  return { ...Object.fromEntries(legacy.filter(([, [strand]]) => strand)), ...(strandMarks.inFile(workId) as object) };
}

/** For each of a work's first chapters its strands, and the colour of the first of them. */
export function chapterStrands(workId: string, chapters: number): { ids: string[]; color: string }[] {
  const map = strandMarksOf(workId);
  const strands = subplots.read(workId);
  return Array.from({ length: chapters }, (_, position) => {
    const ids = strandIdsAt(map, position);
    const first = map[position] ? ids[0] : (ids[0] ?? 'sp_main');
    return { ids, color: (strands.find(({ id }) => id === first) ?? strands[0])?.color ?? mainColour };
  });
}
