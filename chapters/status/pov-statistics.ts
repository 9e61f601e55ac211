import { germanNumber, inWords } from '../../lib/text';
import { byId, el, fill } from '../../lib/ui/dom';
import { openModal } from '../../lib/ui/modal';
import { type MarkedChapter, povShares, wordsOf } from './chapters';

function entry({ pov, titles, words, share }: ReturnType<typeof povShares>[number]) {
  const bar = el('div');
  bar.style.width = `${share}%`;
  return el(
    'div',
    { class: pov ? 'pov-entry' : 'pov-entry is-unassigned' },
    el(
      'div',
      { class: 'chart-head' },
      el('span', {}, pov ? '👤 ' : '⚪ ', el('b', {}, pov || 'Nicht zugewiesen'), ` (${titles.length} Kapitel)`),
      el('span', {}, `${germanNumber(words)} W. (${share} %)`),
    ),
    el('div', { class: 'tk-bar' }, bar),
    el('small', {}, `In: ${titles.join(', ')}`),
  );
}

/** Shows how the book's words are spread over the points of view. */
export function showPovStatistics(chapters: readonly MarkedChapter[]) {
  const summary = el(
    'div',
    { class: 'chart-head' },
    el('span', {}, '📖 ', el('b', {}, 'Gesamtumfang:'), ` ${chapters.length} Kapitel`),
    el('b', {}, `📝 ${inWords(wordsOf(chapters))}`),
  );
  fill(byId('povStatsContent')!, summary, ...povShares(chapters).map(entry));
  openModal(byId('povStatsModal')!, { focus: byId('closePovStatsBtn') });
}
