import { frontBlock, isChapterHeading, isEmptyBlock, type ManuscriptBlock, runsText, secondLines } from '../../core/model/published';
import type { PageMargins } from '../../frame/published';
import { mostCommon } from '../../lib/most-common';
import { byId, el } from '../../lib/ui/dom';
import { booksetDefaults, pageSize } from '../../typesetting/published';
import { currentPageCount } from '../pages/build';
import type { PlannedPage } from '../published';

const PIXELS_PER_MM = 96 / 25.4;

/** What a line of the contents takes with the space around it, and a heading above it or above another part. */
const contentsLine = 1.4;
const headingLines = 5;

/** A page, measured in the lines and characters of the book's own type. */
interface PageRoom {
  lines: number;
  charactersPerLine: number;
  /** The line height of the type, as a factor. Paragraphs may have another. */
  lineHeight: number;
  /** What the gap after a paragraph and the space above a chapter take. */
  gapLines: number;
  chapterTopLines: number;
}

function estimatePages(blocks: readonly ManuscriptBlock[], room: PageRoom): number {
  const parts = otherParts(blocks);
  const around = (matter: string) =>
    parts.filter(part => part.dataset.v48Matter === matter).reduce((sum, part) => sum + pagesOfPart(part, room), 0);
  const front = around('front');
  const isOdd = front % 2 && (window.TintenkateBookMatter?.load().mainTextStartsRight ?? true);
  return pagesOfText(blocks, room, isOdd ? front + 1 : front) + around('back');
}

/** Title page, imprint, contents and what else the book has beside its text. */
function otherParts(blocks: readonly ManuscriptBlock[]): HTMLElement[] {
  const headings = blocks.flatMap(({ type, runs }) =>
    type === 'h1' || type === 'h2' || type === 'h3' ? el(type, {}, runsText(runs)) : [],
  );
  const contents = blocks.flatMap(({ tocRole, runs }) => (tocRole ? el('p', { 'data-tk-toc-role': tocRole }, runsText(runs)) : []));
  const book = el('div', {}, ...headings, ...contents);
  window.applyBookMatterToSourceBoxV48?.(book);
  return [...book.querySelectorAll<HTMLElement>(':scope > section')];
}

/** Each begins a page of its own. */
function pagesOfPart(part: HTMLElement, { lines, charactersPerLine }: PageRoom): number {
  let taken = 0;
  for (const { textContent, className } of part.querySelectorAll('p'))
    taken += className === 'v48-toc-line' ? contentsLine : Math.ceil((textContent?.length ?? 0) / charactersPerLine);
  return Math.max(1, Math.ceil((taken + headingLines) / lines));
}

/** The pages up to the end of the text, with those `before` it. */
function pagesOfText(blocks: readonly ManuscriptBlock[], room: PageRoom, before: number): number {
  const { chapterNewPage, chapterRightPage } = rules();
  let pages = before;
  let lines = 0;
  let emptyLines = 0;
  const endPage = () => {
    pages += Math.ceil(lines / room.lines);
    lines = emptyLines = 0;
  };
  const headingOf = (block: ManuscriptBlock) =>
    isChapterHeading(block) ? { level: Number(block.type[1]), text: runsText(block.runs), isTitleLine: block.titleLine } : null;
  const second = secondLines(blocks, headingOf, frontBlock);
  for (const block of blocks) {
    const { type, runs, pageBreakBefore, lineHeight } = block;
    const isChapter = isChapterHeading(block) && !second.has(block);
    if (/^(page-break|blank-page)$/.test(type) || pageBreakBefore || (isChapter && chapterNewPage)) endPage();
    if (isEmptyBlock(block)) {
      // Those that only lead up to a new page take no room.
      emptyLines += 1 + room.gapLines;
      continue;
    }
    if (isChapter && chapterNewPage && chapterRightPage) pages += pages % 2;
    lines += emptyLines;
    emptyLines = 0;
    if (type === 'blank-page') pages++;
    else if (type === 'image') lines += room.lines / 2;
    else if (isChapter) lines += room.chapterTopLines + 2;
    else if (type !== 'page-break') {
      lines += room.gapLines;
      const height = (Number(lineHeight) || room.lineHeight) / room.lineHeight;
      for (const line of runsText(runs).split('\n')) lines += height * Math.max(1, Math.ceil(line.length / room.charactersPerLine));
    }
  }
  endPage();
  return Math.max(1, pages);
}

const rules = () => window.TintenkateBookset?.settings ?? booksetDefaults;

const sample = 'Am anderen Morgen, als die Sonne schon über dem See stand, ging sie noch einmal hinunter und sah sich nach ihm um. ';

/** The font and the size that the author has given to most of the text; empty for those of the book. */
function usualType(blocks: readonly ManuscriptBlock[]): { family?: string; size?: string } {
  const runs = blocks.flatMap(({ type, runs = [] }) => (type === 'paragraph' ? runs : []));
  const style = mostCommon(runs.map(({ text, marks }) => [marks.style ?? '', text.length] as const)) ?? '';
  return { family: /font-family:\s*([^;]+)/.exec(style)?.[1], size: /font-size:\s*([^;]+)/.exec(style)?.[1] };
}

function pageRoom(
  sheet: HTMLElement,
  { family, size }: ReturnType<typeof usualType>,
  { width, height }: { width: number; height: number },
  margins: PageMargins,
): PageRoom {
  const sides = margins.left + margins.right;
  const { fontSize, fontFamily, lineHeight } = getComputedStyle(sheet);
  const canvas = new OffscreenCanvas(1, 1).getContext('2d')!;
  canvas.font = `${fontSize} ${fontFamily}`;
  // What the canvas can't read leaves the font as it is.
  canvas.font = `${size ?? fontSize} ${family ?? fontFamily}`;
  const character = canvas.measureText(sample).width / sample.length;
  // Larger letters than those of the book push the lines apart, smaller ones leave them where they are.
  const enlarged = Math.max(1, Number.parseFloat(/[\d.]+px/.exec(canvas.font)![0]) / Number.parseFloat(fontSize));
  const line = enlarged * (Number.parseFloat(lineHeight) || 1.3 * Number.parseFloat(fontSize));
  const paragraph = sheet.querySelector(':scope > p:not([data-tk-frontmatter-gap-mm], [data-tk-toc-role])');
  const { marginTop = '', marginBottom = '' } = paragraph ? getComputedStyle(paragraph) : {};
  const gap = Math.max(Number.parseFloat(marginTop) || 0, Number.parseFloat(marginBottom) || 0);
  // A line ends before the word that does not fit any more, a page before a lone line.
  return {
    lines: Math.max(1, (Math.max(30, height - margins.top - margins.bottom) * PIXELS_PER_MM) / line - 0.6),
    charactersPerLine: Math.max(1, (Math.max(30, width - sides) * PIXELS_PER_MM) / character - 2),
    lineHeight: line / enlarged / Number.parseFloat(fontSize),
    gapLines: gap / line,
    chapterTopLines: (rules().chapterTopSpaceMm * PIXELS_PER_MM) / line,
  };
}

/**
 * The pages of the page view while they are current, else an estimate from the whole manuscript, also in chapter mode. With a planned
 * page: about how many of those it would be.
 */
export function bookPageCount(planned?: PlannedPage): number {
  const laidOut = currentPageCount();
  if (laidOut && !planned) return laidOut;
  const sheet = window.EditorBridge?.getElement();
  const blocks = window.ManuscriptCore?.getState()?.blocks;
  if (!sheet || !blocks) return laidOut || 1;
  const choice = (id: string) => byId<HTMLSelectElement>(id)?.value;
  const size = pageSize(choice('pageSize'), choice('orientation'));
  const margins = window.getPageMargins?.() ?? { top: 18, right: 16, bottom: 18, left: 18 };
  const type = usualType(blocks);
  const now = estimatePages(blocks, pageRoom(sheet, type, size, margins));
  const then = planned ? estimatePages(blocks, pageRoom(sheet, type, pageSize(planned.format, 'portrait'), planned.margins)) : now;
  return laidOut ? Math.ceil((laidOut * then) / now) : then;
}
