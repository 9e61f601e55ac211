import { publish } from '../lib/publish';
import { inWords } from '../lib/text';
import { byId, el, fill } from '../lib/ui/dom';
import { Drawer } from '../lib/ui/drawer';
import {
  addNewChapter,
  deleteChapter,
  duplicateChapter,
  extractChapters,
  isInChapterMode,
  moveChapter,
  onChapterModeChange,
} from './chapter-engine';
import type { ChapterInfo } from './published';
import { measureSheetPages } from './sheet-pages';
import { showPosition } from './show-position';

let drawer: Drawer | null = null;

/** The drawer that lists the chapters, leads to them and changes their order. */
export function installChapterNavigator() {
  const element = byId('chapterNavModal');
  if (!element || drawer) return;
  drawer = new Drawer(element, {
    bodyClass: 'chapter-nav-open',
    onOpen() {
      drawList();
      byId('chapterNavSearch')?.focus();
    },
    onClose: () => window.EditorBridge?.getEditor()?.view.focus(),
  });
  byId('closeChapterNavBtn')?.addEventListener('click', closeChapterDrawer);
  byId('chapterNavSearch')?.addEventListener('input', filter);
  for (const id of ['navAddNewChapterBtn', 'sidebarAddNewChapterBtn']) byId(id)?.addEventListener('click', () => addNewChapter());
  onChapterModeChange(() => drawer?.isOpen && drawList());
  publish({ openChapterDrawer, closeChapterDrawer, scanAllChaptersForNav: drawList });
}

function openChapterDrawer() {
  if (drawer?.isOpen) drawList();
  else drawer?.open();
}

function closeChapterDrawer() {
  drawer?.close();
}

function drawList() {
  const list = byId('chapterNavList');
  if (!list) return;
  const chapters = extractChapters();
  const pages = pageNumbers(chapters);
  const hadFocus = list.contains(document.activeElement);
  fill(list, ...chapters.map((chapter, index) => entry(chapter, index, chapters.length, pages[index])));
  // The pressed button is gone with the old list, but Escape shall still close the drawer.
  if (hadFocus) byId('chapterNavSearch')?.focus();
  filter();
}

function entry({ title, wordCount }: ChapterInfo, index: number, count: number, page: number | undefined) {
  const meta = `${page ? `Seite ${page} · ` : ''}${inWords(wordCount)}`;
  const locked = isInChapterMode();
  const action = (sign: string, name: string, use: () => unknown, disabled = false) =>
    el(
      'button',
      {
        type: 'button',
        class: 'tk-icon tk-small btn-chap-action',
        title: locked ? 'Kapiteloperationen nur in der Gesamtansicht verfügbar' : name,
        disabled: locked || disabled,
        onclick: use,
      },
      sign,
    );
  return el(
    'div',
    { class: 'tk-row chapter-nav-item' },
    el(
      'button',
      { type: 'button', class: 'chapter-nav-left', onclick: () => goToChapter(index) },
      el('span', { class: 'chapter-nav-title' }, `§ ${title}`),
      el('small', { class: 'chapter-nav-meta' }, meta),
    ),
    el(
      'span',
      { class: 'chapter-nav-actions' },
      action('⬆️', 'Kapitel nach oben verschieben', () => moveChapter(index, -1), index === 0),
      action('⬇️', 'Kapitel nach unten verschieben', () => moveChapter(index, 1), index === count - 1),
      action('📋', 'Kapitel duplizieren', () => duplicateChapter(index)),
      action('🗑️', 'Kapitel löschen', () => deleteChapter(index)),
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
    if (range) showPosition(editor.view, range.from + 1, { block: 'start' });
    return;
  }
  const paper = document.querySelectorAll('#pagesStack .paper')[extractChapters()[index]?.pageIndex ?? -1];
  paper?.scrollIntoView({ behavior: 'smooth', block: 'center' });
  paper?.querySelector<HTMLElement>('.page-editor')?.focus({ preventScroll: true });
}

function filter() {
  const wanted = (byId<HTMLInputElement>('chapterNavSearch')?.value ?? '').toLowerCase();
  for (const item of document.querySelectorAll<HTMLElement>('.chapter-nav-item')) {
    item.hidden = !item.querySelector('.chapter-nav-title')!.textContent!.toLowerCase().includes(wanted);
  }
}
