import type { SheetBlock } from '../../core/editor/published';
import {
  beginsAtMargin,
  isEmptyLine,
  joinLists,
  type ManuscriptBlock,
  renderBlocks,
  runsText,
  secondLines,
  textInLines,
} from '../../core/model/published';
import { Pace } from '../../lib/async/pause';
import { parseInert } from '../../lib/clean-html';
import { headingText } from '../../lib/text';
import { isBlankPage, isChapter, isOwnBreak, isPageBreak, isTitleLine } from './page-start';

/**
 * An ordinary paragraph: nothing in it has to be known before its page is reached. Most of a book is made of these, so they are
 * neither written nor parsed before then, and the first pages stand at once.
 */
export type LaterParagraph = () => string;

/** The book's text as it stands now. */
export interface Source {
  /** A text holds the HTML of whole blocks. */
  parts: readonly (string | LaterParagraph)[];
  /** The same text block by block; the objects of unchanged blocks stay the same. Null when the sheet does not hold the whole book. */
  sheetBlocks: readonly SheetBlock[] | null;
}

/** Reads from the editor or the manuscript, never from what the sheet shows: that has marks in it, and not always every block. */
export function readSource(): Source {
  const editor = window.EditorBridge?.getEditor();
  const holdsBook = editor && !window.TintenkateChapterMode?.isActive();
  const sheetBlocks = holdsBook ? editor.getBlocks() : null;
  const parts = (sheetBlocks && sheetParts(sheetBlocks)) ?? wholeBook() ?? window.serializePages?.() ?? [];
  return { parts: parts.some(part => typeof part !== 'string' || part.trim()) ? parts : ['<p><br></p>'], sheetBlocks };
}

/** Fonts are loaded before the first page, so the first paragraph with each can't wait. The result tells whether styles bring one. */
function watchFonts(): (styles: readonly (string | undefined)[]) => boolean {
  const known = new Set<string>();
  return styles => {
    const before = known.size;
    for (const style of styles) if (style?.includes('font-family')) known.add(style);
    return known.size > before;
  };
}

function sheetParts(blocks: readonly SheetBlock[]): Source['parts'] {
  const bringsFont = watchFonts();
  const canWait = (html: string) =>
    html.startsWith('<p>') || html.startsWith('<p ')
      ? !/<img|<br>(?!<\/p>)|data-tk-(toc-role|frontmatter-gap)|(?:[^>]|<\/\w+>)\t/.test(html) &&
        !bringsFont(html.match(/ style="[^"]*"/g) ?? [])
      : false;
  return blocks.map(({ html }) => (canWait(html) ? () => html : html));
}

/** In chapter mode only the manuscript holds the book. */
function wholeBook(): Source['parts'] | undefined {
  if (!window.TintenkateChapterMode?.isActive()) return undefined;
  if (window.TintenkateSession?.mayCapture()) window.TintenkateChapterMode.flush();
  const bringsFont = watchFonts();
  const canWait = ({ type, within, tocRole, frontMatterGapMm, runs = [] }: ManuscriptBlock) =>
    type === 'paragraph' &&
    !within &&
    !tocRole &&
    frontMatterGapMm === undefined &&
    !/.\t|\n/.test(runsText(runs)) &&
    !bringsFont(runs.map(run => run.marks.style));
  return window.ManuscriptCore?.getState()?.blocks.map(block =>
    canWait(block) ? once(() => renderBlocks([block])) : renderBlocks([block]),
  );
}

/** What tells signs and dates from text reads a paragraph before it is laid out. */
function once(write: LaterParagraph): LaterParagraph {
  let html: string | undefined;
  return () => (html ??= write());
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

/** A block that is there, or a paragraph that will be with its place among the manuscript's top-level blocks. */
export type SourceBlock = HTMLElement | { index: number; html: LaterParagraph };

/**
 * Makes a copy of the text with the book's other parts around it: `box` holds what is there already, `blocks` lists everything in
 * order. Nothing in it can act before it joins the page.
 */
export async function buildSource({ parts, sheetBlocks }: Source): Promise<{ box: HTMLElement; blocks: SourceBlock[] }> {
  const box = document.implementation.createHTMLDocument().createElement('div');
  const runs: LaterParagraph[][] = [];
  const pace = new Pace(40);
  let html = '';
  for (const [index, part] of parts.entries()) {
    if (typeof part === 'string') html += part;
    else if (typeof parts[index - 1] === 'function') runs.at(-1)!.push(part);
    else html += `<p data-tk2-run="${runs.push([part]) - 1}"></p>`;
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
    const run = runOf(block);
    count += run?.length ?? 1;
    // Whether words stand here tells title pages from the author's text.
    if (run?.some(html => />[^<]*[^<\s]/.test(html()))) block.textContent = '…';
  }
  window.applyBookMatterToSourceBoxV48?.(box);
  const blocks = blocksOf(box).flatMap<SourceBlock>(block => {
    const first = Number(block.dataset.tk2DocIndex);
    const paragraphs = runOf(block)?.map((html, turn) => ({ index: first + turn, html }));
    return (block.dataset.v48Matter === 'front' ? paragraphs?.map(inFront) : paragraphs) ?? block;
  });
  return { box, blocks };
}

/** Counts a block among the pages before the main text. */
export function inFront(block: SourceBlock): SourceBlock {
  if ('html' in block) return { ...block, html: () => `<p data-v48-matter="front"${block.html().slice('<p'.length)}` };
  block.dataset.v48Matter = 'front';
  return block;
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
    const element = 'html' in block ? parseInert(block.html()).firstElementChild! : block;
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
  return textInLines(block.html());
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
        const paragraph = block.html();
        html += `<p data-tk2-doc-index="${block.index}" data-tk2-unit-start="0"${paragraph.slice('<p'.length)}`;
        length += paragraph.length;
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
