import { publish } from '../../lib/publish';
import { activeWorkId } from '../../lib/store/key-value';
import { inWords, plainTitle } from '../../lib/text';
import { byId, el, fill, setText } from '../../lib/ui/dom';
import { filterPills } from '../../lib/ui/tabs';
import { extractChapters, isInChapterMode, onChapterModeChange } from '../chapter-engine';
import { isWanted, type MarkedChapter, statuses, withMarks } from './chapters';
import { openChapterManager } from './manager';
import { followActiveWork, readMarks } from './marks';
import { showPovStatistics } from './pov-statistics';
import { chapterRow } from './row';

let activeChapterStatusFilter = 'all';
let activeChapterSearchTerm = '';

function markedChapters(): MarkedChapter[] {
  // There the chapters come from the manuscript, which gets the last words only with the next save.
  if (isInChapterMode()) window.ManuscriptCore?.syncFromEditor();
  return withMarks(
    extractChapters().map(({ title, wordCount }) => ({ title: plainTitle(title), wordCount })),
    readMarks(),
  );
}

let counted = { text: '', words: 0 };

/** Counted again only when the text has changed: every letter in the search field draws the list. */
function wordsInBook(): number {
  const text = window.fullText?.() ?? '';
  if (text !== counted.text) counted = { text, words: text.match(/\S+/g)?.length ?? 0 };
  return counted.words;
}

function drawTotals(chapters: readonly MarkedChapter[]) {
  setText('countAll', `(${chapters.length})`);
  for (const { value, name, counter } of statuses) setText(counter, `${name} (${chapters.filter(each => each.status === value).length})`);
  setText('novelChapterCountSummary', `📖 ${chapters.length} Kapitel`);
  setText('novelWordCountSummary', `📝 ${inWords(wordsInBook())}`);
}

/** Draws anew and gives the keyboard back to the same control of the same row. */
function keepingFocus(list: HTMLElement, draw: () => void) {
  const controls = (position: string | undefined) => [
    ...list.querySelectorAll<HTMLElement>(`[data-position="${position}"] :is(button,select)`),
  ];
  const position = document.activeElement?.closest<HTMLElement>('.chapter-row-modern')?.dataset.position;
  const index = controls(position).indexOf(document.activeElement as HTMLElement);
  draw();
  controls(position)[index]?.focus({ preventScroll: true });
}

function scanChapters() {
  const list = byId('chapterListContainer');
  // Showing the panel or its tab asks again.
  if (!list || list.closest('[hidden]')) return;
  const chapters = markedChapters();
  drawTotals(chapters);
  const context = {
    workId: activeWorkId(),
    count: chapters.length,
    characters: window.getCodex?.().chars.map(({ name }) => name) ?? [],
    strands: window.getChapterStrands?.(chapters.length) ?? [],
  };
  const rows = chapters
    .filter(chapter => isWanted(chapter, activeChapterStatusFilter, activeChapterSearchTerm))
    .map(chapter => chapterRow(chapter, context));
  const none = !rows.length && el('div', { class: 'chapter-empty-state' }, 'Keine Kapitel mit diesem Filter gefunden.');
  keepingFocus(list, () => fill(list, ...rows, none));
}

/** The list in which every chapter gets a status and a point of view. */
export function installStatusList() {
  const filters = byId('chapterStatusFilterRow');
  const search = byId<HTMLInputElement>('chapterSearchInput');
  if (!filters || !search || window.scanChapters) return;
  publish({ scanChapters });
  addEventListener('tintenkate:work-changed', followActiveWork);
  onChapterModeChange(scanChapters);
  filterPills(filters, {
    attribute: 'data-chapfilter',
    onChoose(filter) {
      activeChapterStatusFilter = filter;
      scanChapters();
    },
  });
  search.addEventListener('input', () => {
    activeChapterSearchTerm = search.value.trim().toLowerCase();
    scanChapters();
  });
  byId('refreshChaptersBtn')?.addEventListener('click', scanChapters);
  byId('openChapterManagerBtn')?.addEventListener('click', openChapterManager);
  byId('openPovStatsBtn')?.addEventListener('click', () => showPovStatistics(markedChapters()));
}
