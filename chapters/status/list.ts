import { publish } from '../../lib/publish';
import { activeWorkId } from '../../lib/store/key-value';
import { inWords, plainTitle } from '../../lib/text';
import { byId, el, fill, setText } from '../../lib/ui/dom';
import { drawRows } from '../../lib/ui/rows';
import { filterPills } from '../../lib/ui/tabs';
import { extractChapters, isInChapterMode, onChapterModeChange, savedChapters } from '../chapter-engine';
import { onTextPause } from '../text-pause';
import { isWanted, type MarkedChapter, statuses, withMarks, wordsOf } from './chapters';
import { openChapterManager } from './manager';
import { followActiveWork, readMarks } from './marks';
import { showPovStatistics } from './pov-statistics';
import { chapterRow } from './row';

let activeChapterStatusFilter = 'all';
let activeChapterSearchTerm = '';

function markedChapters(chapters = extractChapters()): MarkedChapter[] {
  return withMarks(
    chapters.map(chapter => ({ ...chapter, title: plainTitle(chapter.title) })),
    readMarks(chapters),
  );
}

/** The words are those of the whole book, as everywhere in the window. */
function drawTotals(chapters: readonly MarkedChapter[], words: number) {
  setText('countAll', `(${chapters.length})`);
  for (const { value, name, counter } of statuses) setText(counter, `${name} (${chapters.filter(each => each.status === value).length})`);
  setText('novelChapterCountSummary', `📖 ${chapters.length} Kapitel`);
  setText('novelWordCountSummary', `📝 ${inWords(words)}`);
}

const isWorkInManuscript = () => window.ManuscriptCore?.getState()?.workId === activeWorkId();

function scanChapters() {
  const list = byId('chapterListContainer')!;
  // Showing the panel or its tab asks again, and so does the load that ends a change of works.
  if (list.closest('[hidden]') || !isWorkInManuscript()) return;
  const book = extractChapters();
  const chapters = markedChapters(book);
  drawTotals(chapters, wordsOf(book));
  const names = window.getCodex?.().chars.map(({ name }) => name) ?? [];
  const strands = window.getChapterStrands?.(chapters.at(-1)!.position + 1) ?? [];
  const rows = chapters
    .filter(chapter => isWanted(chapter, activeChapterStatusFilter, activeChapterSearchTerm))
    .map(chapter => ({
      ...chapter,
      workId: activeWorkId(),
      isLast: chapter.number === chapters.length,
      isLocked: isInChapterMode(),
      canSnap: !!window.createNewSnapshot,
      names: [...new Set([...names, 'Auktorial', chapter.pov].filter(Boolean))],
      color: strands[chapter.position]?.color ?? '#c5a45c',
    }));
  if (rows.length) drawRows(list, rows, chapterRow);
  else fill(list, el('div', { class: 'chapter-empty-state' }, 'Keine Kapitel mit diesem Filter gefunden.'));
}

/** Leaves a list alone in which the author is just choosing. */
const isChoosing = () => !!document.activeElement?.closest('#chapterListContainer select');

/** The list in which every chapter gets a status and a point of view. */
export function installStatusList() {
  const search = byId<HTMLInputElement>('chapterSearchInput')!;
  publish({ scanChapters });
  addEventListener('tintenkate:work-changed', followActiveWork);
  // In small steps: after days of rewriting, nothing would tell any more which chapter had been which.
  addEventListener('tintenkate:saved', () => {
    const chapters = isWorkInManuscript() ? savedChapters() : [];
    if (chapters.length) readMarks(chapters);
  });
  onChapterModeChange(scanChapters);
  onTextPause(() => isChoosing() || scanChapters());
  filterPills(byId('chapterStatusFilterRow')!, {
    attribute: 'data-chapfilter',
    onChoose(filter) {
      activeChapterStatusFilter = filter;
      scanChapters();
    },
  });
  search.addEventListener('input', () => {
    activeChapterSearchTerm = search.value.trim();
    scanChapters();
  });
  byId('refreshChaptersBtn')?.addEventListener('click', scanChapters);
  byId('openChapterManagerBtn')?.addEventListener('click', openChapterManager);
  byId('openPovStatsBtn')?.addEventListener('click', () => showPovStatistics(markedChapters()));
}
