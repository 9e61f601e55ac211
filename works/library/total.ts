import { counted, inWords } from '../../lib/text';
import { byId } from '../../lib/ui/dom';
import type { WorkRecord } from '../published';
import { countWordsInHtml } from './library';

const counts = new Map<string, { length: number; words: number }>();

/** Entries of earlier versions hold their text and no count; reading all of it at every drawing would take too long. */
export function wordsOf(work: WorkRecord): number {
  if (Number.isFinite(work.wordCount)) return work.wordCount!;
  if (!Array.isArray(work.pages)) return 0;
  const length = work.pages.join('').length;
  const known = counts.get(work.id);
  if (known?.length === length) return known.words;
  const words = countWordsInHtml(work.pages);
  counts.set(work.id, { length, words });
  return words;
}

/** Says above the library how many works and words it holds. */
export function showTotal(works: readonly WorkRecord[]) {
  const badge = byId('worksStatsBadge');
  if (!badge) return;
  const words = works.reduce((sum, work) => sum + wordsOf(work), 0);
  badge.textContent = `${counted(works.length, 'Werk', 'Werke')} · ${inWords(words)}`;
}
