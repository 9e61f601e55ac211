/** Chapters with their status and point of view: choosing among them and counting them. */
import type { ChapterMark } from '../moved-marks';
import type { ChapterInfo } from '../published';
import type { ChapterMarks } from './marks';

export const statuses = [
  { value: 'draft', sign: '🟡', name: 'Entwurf', counter: 'countDraft' },
  { value: 'revision', sign: '🟠', name: 'Überarbeiten', counter: 'countRevision' },
  { value: 'review', sign: '🔵', name: 'Lektorat', counter: 'countReview' },
  { value: 'done', sign: '🟢', name: 'Fertig', counter: 'countDone' },
  { value: 'idea', sign: '🔴', name: 'Idee', counter: 'countIdea' },
] as const;

export interface MarkedChapter extends ChapterMark {
  /** Its place in the whole book, whatever a filter leaves. */
  position: number;
  wordCount: number;
  status: string;
  pov: string;
}

/** At least one chapter. */
export function withMarks(
  chapters: readonly Pick<ChapterInfo, keyof ChapterMark | 'wordCount'>[],
  { state, pov }: ChapterMarks,
): MarkedChapter[] {
  return (chapters.length ? chapters : [{ id: '', bodyId: '', title: '', wordCount: 0 }]).map(
    ({ id, bodyId, title, wordCount }, position) => ({
      id,
      bodyId,
      position,
      title: title || `Kapitel ${position + 1}`,
      wordCount,
      status: state[position] || 'draft',
      pov: pov[position]?.trim() ?? '',
    }),
  );
}

/** `term` is in lower case and may stand in the title or the point of view. */
export function isWanted({ status, title, pov }: MarkedChapter, filter: string, term: string): boolean {
  return (filter === 'all' || status === filter) && [title, pov].some(text => text.toLowerCase().includes(term));
}

export const wordsOf = (chapters: readonly MarkedChapter[]) => chapters.reduce((sum, { wordCount }) => sum + wordCount, 0);

/** Who tells how much, in the order of first appearance. The empty name stands for chapters without a point of view. */
export function povShares(chapters: readonly MarkedChapter[]) {
  const total = wordsOf(chapters);
  return [...new Set(chapters.map(({ pov }) => pov))].map(pov => {
    const own = chapters.filter(chapter => chapter.pov === pov);
    const words = wordsOf(own);
    return { pov, titles: own.map(({ title }) => title), words, share: total ? Math.round((words * 100) / total) : 0 };
  });
}
