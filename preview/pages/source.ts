import type { SheetBlock } from '../../core/editor/published';
import { beginsAtMargin, isEmptyLine, joinLists, longestFront, renderBlocks, secondLines, textInLines } from '../../core/model/published';
import { Pace } from '../../lib/async/pause';
import { parseInert } from '../../lib/clean-html';
import { headingText } from '../../lib/text';
import { isBlankPage, isChapter, isOwnBreak, isPageBreak, isTitleLine } from './page-start';

/** The book's text as it stands now. */
export interface Source {
  /** HTML of whole blocks; one of each, unless the sheet has no editor. */
  parts: readonly string[];
  /** The same text block by block; the objects of unchanged blocks stay the same. Null when the sheet does not hold the whole book. */
  sheetBlocks: readonly SheetBlock[] | null;
}

/** Reads from the editor or the manuscript, never from what the sheet shows: that has marks in it, and not always every block. */
export function readSource(): Source {
  const editor = window.EditorBridge?.getEditor();
  const holdsBook = editor && !window.TintenkateChapterMode?.isActive();
  const sheetBlocks = holdsBook ? editor.getBlocks() : null;
  const parts = sheetBlocks?.map(({ html }) => html) ?? wholeBook() ?? window.serializePages?.() ?? [];
  return { parts: parts.some(part => part.trim()) ? parts : ['<p><br></p>'], sheetBlocks };
}

/** In chapter mode only the manuscript holds the book. */
function wholeBook(): string[] | undefined {
  if (!window.TintenkateChapterMode?.isActive()) return undefined;
  if (window.TintenkateSession?.mayCapture()) window.TintenkateChapterMode.flush();
  return window.ManuscriptCore?.getState()?.blocks.map(block => renderBlocks([block]));
}

/**
 * Tells the ordinary paragraphs, of which nothing has to be known before their page is reached. Most of a book is made of these, so they are
 * not parsed before then, and the first pages stand at once. The first one with each font can't wait: that is loaded before them.
 */
function ordinaryParagraphs(): (html: string) => boolean {
  const fonts = new Set<string>();
  return html => {
    if (!/^<p[ >]/.test(html) || /<img|<br>(?!<\/p>)|data-tk-toc-role|(?:[^>]|<\/\w+>)\t/.test(html)) return false;
    const before = fonts.size;
    for (const [font] of html.matchAll(/font-family:[^;"]*/g)) fonts.add(font);
    return fonts.size === before;
  };
}

const marks = '.rep-inline-mark, .spell-inline-mark, .search-highlight, [data-diagnostic], [data-transient-mark]';

/**
 * Puts a font and a size that lie around the same words into one element, as the manuscript has them. Of two elements the outer one makes
 * the lines higher when it has another font than the page.
 */
export function joinFonts(block: HTMLElement) {
  for (const sized of block.querySelectorAll('[style^="font-family"] > [style^="font-size"]')) {
    const around = sized.parentElement!;
    sized.setAttribute('style', `${around.getAttribute('style')}; ${sized.getAttribute('style')}`);
    if (sized.nextSibling) {
      const rest = around.cloneNode() as Element;
      while (sized.nextSibling) rest.append(sized.nextSibling);
      around.after(rest);
    }
    if (sized.previousSibling) around.after(sized);
    else around.replaceWith(sized);
  }
}

/** A block that is there, or an ordinary paragraph that will be with its place among the manuscript's top-level blocks. */
export type SourceBlock = HTMLElement | { index: number; html: string };

/**
 * Makes a copy of the text with the book's other parts around it: `box` holds what is there already, `blocks` lists everything in
 * order. Nothing in it can act before it joins the page.
 */
export async function buildSource({ parts, sheetBlocks }: Source): Promise<{ box: HTMLElement; blocks: SourceBlock[] }> {
  const box = document.implementation.createHTMLDocument().createElement('div');
  const isOrdinary = ordinaryParagraphs();
  const runs: string[][] = [];
  let run: string[] | null = null;
  const pace = new Pace(40);
  let html = '';
  for (const [index, part] of parts.entries()) {
    // The first blocks may be title pages, which are told by how they look.
    if (index < longestFront || !isOrdinary(part)) {
      html += part;
      run = null;
    } else if (run) run.push(part);
    else html += `<p data-tk2-run="${runs.push((run = [part])) - 1}"></p>`;
    if (html.length < 200_000 && index < parts.length - 1) continue;
    box.insertAdjacentHTML('beforeend', html);
    html = '';
    await pace.next();
  }
  if (!sheetBlocks) {
    joinLists(box);
    for (const guide of box.querySelectorAll('.continuous-page-guides, .writing-ornament')) guide.remove();
    for (const mark of box.querySelectorAll(marks)) mark.replaceWith(...mark.childNodes);
  }
  const runOf = (block: Element) => runs[Number(block.getAttribute('data-tk2-run') ?? -1)];
  let count = 0;
  for (const block of box.children) {
    block.setAttribute('data-tk2-doc-index', String(count));
    block.setAttribute('data-tk2-unit-start', '0');
    count += runOf(block)?.length ?? 1;
  }
  window.applyBookMatterToSourceBoxV48?.(box);
  const blocks = blocksOf(box).flatMap<SourceBlock>(block => {
    const first = Number(block.dataset.tk2DocIndex);
    return runOf(block)?.map((html, turn) => ({ index: first + turn, html })) ?? block;
  });
  return { box, blocks };
}

const ownPage = '[data-manual-page-break], [data-intentional-blank], .scene-divider, .book-section-break';

/** The blocks to lay out, in order. A container with a page break in it is taken apart, so that the break can act. */
function blocksOf(container: Element): HTMLElement[] {
  return [...container.childNodes].flatMap(node => {
    if (node instanceof HTMLElement) {
      const holdsBreak = /^(DIV|P|SECTION)$/.test(node.tagName) && !node.matches(ownPage) && node.querySelector(ownPage);
      return holdsBreak ? blocksOf(node) : [node];
    }
    if (!(node instanceof Text) || !node.data.trim()) return [];
    const paragraph = container.ownerDocument.createElement('p');
    paragraph.append(node);
    return [paragraph];
  });
}

const isHeading = (block: SourceBlock): block is HTMLElement => block instanceof HTMLElement && isChapter(block);

/** Marks the headings that go on with the one right above them, and those of the title pages. Answers their places in the manuscript. */
export function markSecondLines(blocks: readonly SourceBlock[], titlePagesEnd: number): number[] {
  const headingOf = (block: SourceBlock) =>
    isHeading(block) ? { level: Number(block.tagName[1]), text: headingText(block), isTitleLine: isTitleLine(block) } : null;
  const second = secondLines(blocks, headingOf, block => {
    const element = 'html' in block ? parseInert(block.html).firstElementChild! : block;
    return !isOwnBreak(element) && isEmptyLine(element);
  });
  return blocks.filter(isHeading).flatMap(heading => {
    const place = Number(heading.dataset.tk2DocIndex);
    if (heading.dataset.tkPageBreakBefore === '1' || (place >= titlePagesEnd && !second.has(heading))) return [];
    heading.dataset.secondLine = '1';
    return place;
  });
}

function paragraphText(block: SourceBlock | undefined): string | undefined {
  if (!block || !('html' in block)) return block?.tagName === 'P' ? textInLines(block.innerHTML) : undefined;
  return textInLines(block.html);
}

const hasBreak = (block: SourceBlock | undefined) => block instanceof HTMLElement && block.getElementsByTagName('br').length > 0;

/** Lets the lines of a list or stanza begin below each other, as on the sheet. */
function markVerses(blocks: readonly SourceBlock[], index: number, block: HTMLElement) {
  if (!blocks.slice(Math.max(0, index - 2), index + 3).some(hasBreak)) return;
  if (block.tagName === 'BLOCKQUOTE') {
    const lines = [...block.children] as HTMLElement[];
    for (const [place, line] of lines.entries()) markVerses(lines, place, line);
  } else if (block.tagName === 'P' && beginsAtMargin(offset => paragraphText(blocks[index + offset]))) block.classList.add('verses');
}

/** Hands out a book's blocks from front to back, a few pages at a time. */
export class BlockSupply {
  /** How many have been handed out or passed over. */
  position = 0;

  constructor(
    private readonly blocks: readonly SourceBlock[],
    /** Is given every block before it is measured. */
    private readonly prepare: (block: HTMLElement) => void,
  ) {}

  get total(): number {
    return this.blocks.length;
  }

  /** Goes on at this top-level block of the manuscript. */
  skipTo(index: number) {
    this.position = this.blocks.findIndex(block => ('html' in block ? block.index : Number(block.dataset.tk2DocIndex)) === index);
  }

  /** The author's page breaks and blank pages right before the next block. */
  get breaksBefore(): HTMLElement[] {
    const breaks: HTMLElement[] = [];
    for (let place = this.position - 1; place >= 0; place--) {
      const block = this.blocks[place]!;
      if (!(block instanceof HTMLElement) || !(isPageBreak(block) || isBlankPage(block))) break;
      breaks.unshift(block);
    }
    return breaks;
  }

  /** Puts the next blocks with about so many characters at the end of an element, and answers them. */
  appendTo(column: HTMLElement, characters: number): HTMLElement[] {
    const before = column.lastElementChild;
    const start = this.position;
    let html = '';
    const writeParagraphs = () => {
      if (html) column.insertAdjacentHTML('beforeend', html);
      html = '';
    };
    for (let length = 0; length < characters && this.position < this.blocks.length; length += 100) {
      const block = this.blocks[this.position++]!;
      if ('html' in block) {
        html += `<p data-tk2-doc-index="${block.index}" data-tk2-unit-start="0"${block.html.slice('<p'.length)}`;
        length += block.html.length;
      } else {
        writeParagraphs();
        column.append(block);
        length += block.textContent?.length ?? 0;
      }
    }
    writeParagraphs();
    const added: HTMLElement[] = [];
    for (let block = before ? before.nextElementSibling : column.firstElementChild; block; block = block.nextElementSibling) {
      markVerses(this.blocks, start + added.length, block as HTMLElement);
      this.prepare(block as HTMLElement);
      added.push(block as HTMLElement);
    }
    return added;
  }
}
