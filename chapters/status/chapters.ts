/** Chapters with their status and point of view: choosing among them and counting them. */
import { holdsSearched } from '../../lib/text';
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
  /** Its place in the list of the whole book, whatever a filter leaves. */
  position: number;
  /** From 1. */
  number: number;
  wordCount: number;
  status: string;
  pov: string;
}

/** The chapters of a whole list with their places in it and their numbers. Title pages before them are none, unless nothing else is there. */
export function numberedChapters<Chapter extends Pick<ChapterInfo, 'isFrontMatter'>>(list: readonly Chapter[]) {
  const first = list.length > 1 && list[0]!.isFrontMatter ? 1 : 0;
  return list.slice(first).map((chapter, index) => ({ ...chapter, position: first + index, number: index + 1 }));
}

/** At least one chapter. */
export function withMarks(
  chapters: readonly Pick<ChapterInfo, keyof ChapterMark | 'wordCount' | 'isFrontMatter'>[],
  { state, pov }: ChapterMarks,
): MarkedChapter[] {
  return numberedChapters(chapters.length ? chapters : [{ id: '', bodyId: '', title: '', wordCount: 0 }]).map(
    ({ id, bodyId, title, wordCount, position, number }) => ({
      id,
      bodyId,
      position,
      number,
      title: title || `Kapitel ${number}`,
      wordCount,
      status: state[position] || 'draft',
      pov: pov[position]?.trim() ?? '',
    }),
  );
}

/** `term` may stand in the title or the point of view. */
export function isWanted({ status, title, pov }: MarkedChapter, filter: string, term: string): boolean {
  return (filter === 'all' || status === filter) && [title, pov].some(text => holdsSearched(text, term));
}

export const wordsOf = (chapters: readonly { wordCount: number }[]) => chapters.reduce((sum, { wordCount }) => sum + wordCount, 0);

/** Who tells how much, in the order of first appearance. The empty name stands for chapters without a point of view. */
export function povShares(chapters: readonly MarkedChapter[]) {
  const total = wordsOf(chapters);
  return [...new Set(chapters.map(({ pov }) => pov))].map(pov => {
    const own = chapters.filter(chapter => chapter.pov === pov);
    const words = wordsOf(own);
    return { pov, titles: own.map(({ title }) => title), words, share: total ? Math.round((words * 100) / total) : 0 };
  });
}
