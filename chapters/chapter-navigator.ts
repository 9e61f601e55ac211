import { goBelowHeading } from '../core/editor/published';
import { publish } from '../lib/publish';
import { holdsSearched, inWords } from '../lib/text';
import { byId, el } from '../lib/ui/dom';
import { Drawer } from '../lib/ui/drawer';
import { drawRows } from '../lib/ui/rows';
import {
  addNewChapter,
  deleteChapter,
  duplicateChapter,
  extractChapters,
  isInChapterMode,
  moveByClick,
  onChapterModeChange,
  withChapter,
} from './chapter-engine';
import type { ChapterInfo } from './published';
import { measureSheetPages } from './sheet-pages';
import { showPosition } from './show-position';
import { onTextPause } from './text-pause';

let drawer: Drawer;

/** The drawer that lists the chapters, leads to them and changes their order. */
export function installChapterNavigator() {
  const element = byId('chapterNavModal')!;
  drawer = new Drawer(element, {
    bodyClass: 'chapter-nav-open',
    onOpen() {
      drawList();
      // What it was searched for last time is no part of the next name.
      byId('chapterNavSearch')?.focus();
      byId<HTMLInputElement>('chapterNavSearch')?.select();
    },
    onClose: () => window.EditorBridge?.getEditor()?.view.focus(),
  });
  byId('chapterNavSearch')?.addEventListener('input', filter);
  for (const id of ['navAddNewChapterBtn', 'sidebarAddNewChapterBtn']) byId(id)?.addEventListener('click', () => addNewChapter());
  onChapterModeChange(() => drawer.isOpen && drawList());
  onTextPause(() => drawer.isOpen && drawList());
  publish({ openChapterDrawer, closeChapterDrawer: () => drawer.close(), scanAllChaptersForNav: drawList });
}

function openChapterDrawer() {
  if (drawer.isOpen) drawList();
  else drawer.open();
}

function drawList() {
  const list = byId('chapterNavList')!;
  const hadFocus = list.contains(document.activeElement);
  drawRows(list, entries(), rowOf);
  // The row with the pressed button may be gone, but Escape shall still close the drawer.
  if (hadFocus && !list.contains(document.activeElement)) byId('chapterNavSearch')?.focus();
  filter();
}

function entries() {
  const chapters = extractChapters();
  const pages = pageNumbers(chapters);
  return chapters.map(({ id, bodyId, title, wordCount, isFrontMatter }, index) => ({
    id,
    bodyId,
    title,
    meta: `${pages[index] ? `Seite ${pages[index]} · ` : ''}${inWords(wordCount)}`,
    locked: isInChapterMode(),
    // No chapter goes before the title pages.
    isFirst: index === 0 || !!chapters[index - 1]!.isFrontMatter,
    isLast: index === chapters.length - 1 || !!isFrontMatter,
  }));
}

function rowOf(chapter: ReturnType<typeof entries>[number]) {
  const { title, meta, locked, isFirst, isLast } = chapter;
  const action = (sign: string, name: string, use: (index: number, event: MouseEvent) => unknown, disabled = false) =>
    el(
      'button',
      {
        type: 'button',
        class: 'tk-icon tk-small btn-chap-action',
        title: locked ? 'Kapiteloperationen nur in der Gesamtansicht verfügbar' : name,
        disabled: locked || disabled,
        onclick: (event: MouseEvent) => withChapter(chapter, index => use(index, event)),
      },
      sign,
    );
  return el(
    'div',
    { class: 'tk-row chapter-nav-item' },
    el(
      'button',
      { type: 'button', class: 'chapter-nav-left', onclick: () => withChapter(chapter, goToChapter) },
      el('span', { class: 'chapter-nav-title' }, `§ ${title}`),
      el('small', { class: 'chapter-nav-meta' }, meta),
    ),
    el(
      'span',
      { class: 'chapter-nav-actions' },
      action('⬆️', 'Kapitel nach oben verschieben', (index, event) => moveByClick(index, -1, event), isFirst),
      action('⬇️', 'Kapitel nach unten verschieben', (index, event) => moveByClick(index, 1, event), isLast),
      action('📋', 'Kapitel duplizieren', duplicateChapter),
      action('🗑️', 'Kapitel löschen', deleteChapter),
    ),
  );
}

/** On which page of the sheet each chapter begins, by the page lines that it shows; nothing without such lines. */
function pageNumbers(chapters: ChapterInfo[]): number[] {
  const editor = window.EditorBridge?.getEditor();
  if (isInChapterMode()) return [];
  if (!editor) return chapters.map(chapter => chapter.pageIndex + 1);
  const pageAt = measureSheetPages();
  if (!pageAt) return [];
  return window.EditorBridge!.findChapterRanges(editor).map(({ from }) => {
    const heading = editor.view.nodeDOM(from);
    return pageAt(heading instanceof Element ? heading.getBoundingClientRect().top : 0);
  });
}

/** Shows the beginning of the chapter at this position of the whole book. */
export function goToChapter(index: number) {
  if (isInChapterMode()) {
    const chapter = window.ManuscriptCore?.listChapters()[index];
    if (chapter) void window.TintenkateChapterMode?.enter(chapter.key);
    return;
  }
  const editor = window.EditorBridge?.getEditor();
  if (editor) {
    const range = window.EditorBridge!.findChapterRanges(editor)[index];
    if (!range) return;
    showPosition(editor.view, range.from + 1, { block: 'start' });
    goBelowHeading();
    return;
  }
  const paper = document.querySelectorAll('#pagesStack .paper')[extractChapters()[index]?.pageIndex ?? -1];
  paper?.scrollIntoView({ behavior: 'smooth', block: 'center' });
  paper?.querySelector<HTMLElement>('.page-editor')?.focus({ preventScroll: true });
}

function filter() {
  const wanted = byId<HTMLInputElement>('chapterNavSearch')?.value ?? '';
  for (const item of document.querySelectorAll<HTMLElement>('.chapter-nav-item')) {
    item.hidden = !holdsSearched(item.querySelector('.chapter-nav-title')!.textContent!, wanted);
  }
}
