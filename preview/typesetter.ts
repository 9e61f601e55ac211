import { el } from '../lib/dom';
import { cutBlock } from './cut';
import { linesOf, startOfLine } from './lines';
import { stayingBlocks, stayingLines } from './page-end';
import { controlsLines, linesToFollow, type PageRules, startsPage } from './page-start';

/** Text that is laid out ahead, in characters: a few pages, so that a turn is short and pages cost no layout of their own. */
const laidOutAhead = 6000;
const tolerance = 0.5;

/**
 * Lays the coming text out on a bench that is as wide as a page's text, and takes one page after another off its top. So every
 * paragraph is laid out once, however the pages fall.
 */
export class Typesetter {
  readonly #bench: HTMLElement;
  readonly #column: HTMLElement;
  readonly #room: number;
  /** The blocks on the bench. */
  readonly #coming: HTMLElement[] = [];
  #next: number;

  constructor(
    stack: HTMLElement,
    typography: string,
    private readonly blocks: readonly HTMLElement[],
    private readonly rules: PageRules,
    /** The first block to lay out. */
    from = 0,
  ) {
    this.#next = from;
    this.#column = el('div', { class: 'page-editor preview-page-editor', style: typography, lang: 'de' });
    const page = el('article', { class: 'paper preview-paper' }, this.#column);
    // Left and right pages differ in their margins, but not in the width of their text.
    window.applyBookLayoutPageMarginsV2?.(page, 1);
    this.#bench = el('div', { class: 'preview-bench', style: stack.getAttribute('style'), inert: true, 'aria-hidden': 'true' }, page);
    this.#bench.style.zoom = '1';
    stack.after(this.#bench);
    this.#room = this.#column.getBoundingClientRect().height;
    this.#bench.classList.add('ready');
  }

  /** The block that comes next, whole or the rest of one; undefined at the end of the book. */
  get first(): HTMLElement | undefined {
    return this.#at(0);
  }

  /** How many blocks of the book have been looked at so far. */
  get position(): number {
    return this.#next - this.#coming.length;
  }

  skip() {
    if (this.first) this.#coming.shift()!.remove();
  }

  /** What stands on the next page, and the last block that its end depended on; none at the end of the book. */
  takePage(): { content: HTMLElement[]; seen: HTMLElement | undefined } {
    const limit = this.#column.getBoundingClientRect().top + this.#room + tolerance;
    let count = 0;
    for (let block = this.first; block; block = this.#at(++count)) {
      if (count && startsPage(block, this.#coming[count - 1]!, this.rules)) break;
      if (bottomOf(block) > limit) return { content: this.#endPage(count, limit), seen: block };
      if (block.tagName === 'IMG') keepMarginOnPage(block, limit);
    }
    const seen = this.#coming[count];
    return { content: this.#coming.splice(0, count), seen };
  }

  /** Takes the whole blocks before the one that does not fit, and as much of it as may stay. */
  #endPage(whole: number, limit: number): HTMLElement[] {
    const block = this.#coming[whole]!;
    const lines = linesOf(block);
    const paragraphs = lines.map(line => line.paragraph);
    const control = (paragraph: unknown) => controlsLines(paragraph as Element | null, this.rules);
    const firstBelow = lines.findIndex(line => line.bottom > limit);
    const initial = initialOf(block);
    const fitting = firstBelow < 0 || (initial && initial.getBoundingClientRect().bottom > limit) ? 0 : firstBelow;
    const isHeading = /^H[1-6]$/.test(block.tagName);
    let staying = isHeading ? 0 : stayingLines(paragraphs, fitting, control);
    const follow = this.#coming.slice(0, whole).map(before => linesToFollow(before, this.rules));
    const kept = stayingBlocks(follow, staying, Math.max(1, lines.length));
    if (kept < whole) return this.#coming.splice(0, kept);

    // At the top of a page there is no better place to go to.
    if (!whole) staying ||= fitting;
    if (staying) {
      const line = lines[staying]!;
      const first = cutBlock(block, line.text, startOfLine(line, lines[staying - 1]!));
      return [...this.#coming.splice(0, whole), first];
    }
    if (!whole) {
      block.classList.add('oversized-page-content');
      return this.#coming.splice(0, 1);
    }
    return this.#coming.splice(0, whole);
  }

  /** A block on the bench, which is filled up when it has run out. */
  #at(index: number): HTMLElement | undefined {
    if (index >= this.#coming.length && this.#next < this.blocks.length) {
      const start = this.#coming.length;
      for (let length = 0; length < laidOutAhead && this.#next < this.blocks.length; this.#next++) {
        const block = this.blocks[this.#next]!;
        length += (block.textContent?.length ?? 0) + 100;
        this.#coming.push(block);
      }
      this.#column.append(...this.#coming.slice(start));
    }
    return this.#coming[index];
  }

  close() {
    this.#bench.remove();
  }
}

/** The space below a picture beside the text may reach over the edge of the page, where it has no use. */
function keepMarginOnPage(picture: HTMLElement, limit: number) {
  const margin = Number.parseFloat(getComputedStyle(picture).marginBottom);
  if (picture.getBoundingClientRect().bottom + margin > limit) picture.style.marginBottom = '0';
}

const initialOf = (block: HTMLElement) => (block.firstElementChild?.classList.contains('drop-cap') ? block.firstElementChild : null);

/** The lower edge of a block; an initial may reach further down than the lines beside it. */
function bottomOf(block: HTMLElement): number {
  return Math.max(block.getBoundingClientRect().bottom, initialOf(block)?.getBoundingClientRect().bottom ?? 0);
}
