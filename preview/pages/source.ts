import type { SheetBlock } from '../../core/editor/published';
import { beginsAtMargin, frontElement, joinLists, longestFront, renderBlocks, secondLines, textInLines } from '../../core/model/published';
import { Pace } from '../../lib/async/pause';
import { parseInert } from '../../lib/clean-html';
import { headingText } from '../../lib/text';
import { isBlankPage, isChapter, isPageBreak, isTitleLine } from './page-start';

/** The book's text as it stands now. */
export interface Source {
  /** HTML of one block each. */
  parts: readonly string[];
  /** The sheet's blocks; the objects of unchanged ones stay the same. Null when it does not hold the whole book. */
  sheetBlocks: readonly SheetBlock[] | null;
}

/** Reads the manuscript, never what the sheet shows: that has marks in it, and not always every block. */
export function readSource(): Source {
  const core = window.ManuscriptCore;
  const blocks = (core?.syncFromEditor() ?? core?.getState())?.blocks ?? [];
  const editor = window.TintenkateChapterMode?.isActive() ? null : window.EditorBridge?.getEditor();
  return { parts: blocks.map(block => renderBlocks([block])), sheetBlocks: editor?.getBlocks() ?? null };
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

/** A block that is there, or an ordinary paragraph that will be with its place among the manuscript's top-level blocks. */
export type SourceBlock = HTMLElement | { index: number; html: string };

/**
 * Makes a copy of the text with the book's other parts around it: `box` holds what is there already, `blocks` lists everything in
 * order. Nothing in it can act before it joins the page.
 */
export async function buildSource(parts: readonly string[]): Promise<{ box: HTMLElement; blocks: SourceBlock[] }> {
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
  joinLists(box);
  const runOf = (block: Element) => runs[Number(block.getAttribute('data-tk2-run') ?? -1)];
  let count = 0;
  for (const block of box.children) {
    block.setAttribute('data-tk2-doc-index', String(count));
    block.setAttribute('data-tk2-unit-start', '0');
    count += runOf(block)?.length ?? 1;
  }
  window.applyBookMatterToSourceBoxV48?.(box);
  const blocks = ([...box.children] as HTMLElement[]).flatMap<SourceBlock>(block => {
    const first = Number(block.dataset.tk2DocIndex);
    return runOf(block)?.map((html, turn) => ({ index: first + turn, html })) ?? block;
  });
  return { box, blocks };
}

const isHeading = (block: SourceBlock): block is HTMLElement => block instanceof HTMLElement && isChapter(block);

/** Marks the headings that go on with the one right above them, and those of the title pages. Answers their places in the manuscript. */
export function markSecondLines(blocks: readonly SourceBlock[], titlePagesEnd: number): number[] {
  const headingOf = (block: SourceBlock) =>
    isHeading(block) ? { level: Number(block.tagName[1]), text: headingText(block), isTitleLine: isTitleLine(block) } : null;
  const elementOf = (block: SourceBlock) => ('html' in block ? parseInert(block.html).firstElementChild! : block);
  const second = secondLines(blocks, headingOf, block => frontElement(elementOf(block)));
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
  // Most of a novel has no line breaks, and to ask about each paragraph takes its time.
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
