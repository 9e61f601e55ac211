import { measureSheetPages } from '../../chapters/published';
import { commentsOn, type ManuscriptBlock, runsText } from '../../core/model/published';
import { plainTitle } from '../../lib/text';
import { connectedEditor } from '../desk/sheet-text';

const lengthOf = (blocks: readonly ManuscriptBlock[]) => blocks.reduce((length, { runs }) => length + runsText(runs).length, 0);

/** About the page of the book that shows this share of what is in the sheet. */
function estimatedPage(share: number): number {
  const blocks = window.ManuscriptCore?.getState()?.blocks ?? [];
  const mounted = window.TintenkateChapterMode?.mountedBlocks() ?? blocks;
  const before = lengthOf(blocks.slice(0, blocks.indexOf(mounted[0]!))) + share * lengthOf(mounted);
  const pages = window.bookPageCount?.() ?? 1;
  return Math.min(pages, 1 + Math.floor((pages * before) / (lengthOf(blocks) || 1)));
}

/** The page of the book on which the selection begins: as the sheet numbers it when it holds the whole book, else about that. */
export function activePage(): number {
  const view = connectedEditor();
  if (view) {
    const { selection, doc } = view.state;
    const pageAt = window.TintenkateChapterMode?.isActive() ? null : measureSheetPages();
    return pageAt ? pageAt(view.coordsAtPos(selection.from).top) : estimatedPage(selection.from / doc.content.size);
  }
  const paper = document.querySelector<HTMLElement>('.paper.active-page') ?? document.querySelector<HTMLElement>('.paper');
  return Number.parseInt(paper?.dataset.page ?? '', 10) || 1;
}

/** Where the passages of the comments stand now, by the comments' ids: on which page as the sheet numbers it, or in which chapter. */
export function placesOfComments(): ReadonlyMap<string, string> {
  return window.TintenkateChapterMode?.isActive() ? chaptersOfComments() : pagesOfComments();
}

/** A section in the sheet has no page numbers of the book to look for. */
function chaptersOfComments() {
  const chapters = new Map<string, string>();
  const blocks = window.ManuscriptCore?.getState()?.blocks ?? [];
  for (const { start, end, title } of window.ManuscriptCore?.listChapters() ?? []) {
    const ids = blocks.slice(start, end).flatMap(({ runs = [] }) => runs.flatMap(({ marks }) => commentsOn(marks)));
    for (const id of ids) if (!chapters.has(id)) chapters.set(id, plainTitle(title) || title);
  }
  return chapters;
}

function pagesOfComments() {
  const pages = new Map<string, string>();
  const pageAt = measureSheetPages();
  if (!pageAt) return pages;
  for (const mark of document.querySelectorAll<HTMLElement>('#pagesStack mark[data-comment-id]')) {
    const id = mark.dataset.commentId!;
    const [line] = mark.getClientRects();
    if (line && !pages.has(id)) pages.set(id, `Seite ${pageAt(line.top)}`);
  }
  return pages;
}
