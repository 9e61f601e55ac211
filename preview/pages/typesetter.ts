import { isEmptyLine } from '../../core/model/published';
import { el } from '../../lib/ui/dom';
import { cutBlock } from './cut';
import { linesOf, startOfLine } from './lines';
import { stayingBlocks, stayingLines } from './page-end';
import { controlsLines, isChapter, isOwnBreak, linesToFollow, type PageRules, startsPage } from './page-start';
import { emptyPage } from './pages';
import { areSideBySide, fillsPage, isCaptionOf, keepMarginOnPage, makeRoom } from './pictures';
import type { BlockSupply } from './source';

/** Text that is laid out ahead, in characters: first a few pages, which are to stand at once, then more, since every turn has its price. */
const laidOutAhead = { first: 16_000, most: 64_000 };
const tolerance = 0.5;
/** By so much the last line of a block may reach below its letters, where an author has given her text a smaller size. */
const hair = 8;

/** A whole block, or the deed that cuts the next piece off one. */
export type Piece = HTMLElement | (() => HTMLElement);

/**
 * Lays the coming text out on a bench that is as wide as a page's text, and measures there what fits on one page after another.
 * Nothing is moved or cut meanwhile, so every paragraph is laid out once, however the pages fall.
 */
export class Typesetter {
  readonly #bench: HTMLElement;
  readonly #column: HTMLElement;
  readonly #room: number;
  /** The blocks on the bench that no page has taken yet. */
  readonly #coming: HTMLElement[] = [];
  /** The upper edge of the first line that no page has taken, when the lines above it in its block are taken. */
  #restTop: number | null = null;
  /** How far that edge lies above the middle of the line's letters. */
  #restRise = 0;
  #mustClear = false;
  #ahead = laidOutAhead.first;
  #lastTaken = 0;

  constructor(
    stack: HTMLElement,
    typography: string,
    private readonly supply: BlockSupply,
    private readonly rules: PageRules,
  ) {
    // Left and right pages differ in their margins, but not in the width of their text.
    const page = emptyPage(1, typography);
    this.#column = page.firstElementChild as HTMLElement;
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

  /** Whether the first lines of that block stand on an earlier page. */
  get isRest(): boolean {
    return this.#restTop !== null || Number(this.first?.dataset.tk2UnitStart) > 0;
  }

  /** How many blocks of the book have been looked at so far. */
  get position(): number {
    return this.supply.position - this.#coming.length;
  }

  /** Whether what was taken has to leave the bench before the next page can be measured. */
  get mustClear(): boolean {
    return this.#mustClear;
  }

  /** Whether the bench will be filled up soon. Clearing it is cheapest then: what stays on it is styled anew, and looked at by each frame. */
  get isRunningOut(): boolean {
    return this.#coming.length <= 2 * this.#lastTaken + 2;
  }

  /** To be told when everything that was taken has left the bench. */
  cleared() {
    if (this.#mustClear) {
      // A book that has the bench cleared every few pages is better off with little on it.
      this.#ahead = Math.max(laidOutAhead.first, this.#ahead / 2);
      this.#restTop = null;
    } else if (this.#restTop !== null) {
      // Its own edge may lie a little higher or lower, when the letters around have another font or size. Then the pages would depend on
      // when the bench is cleared, and so on the speed of the computer.
      this.#restTop = linesOf(this.first!)[0]!.center - this.#restRise;
    }
    this.#mustClear = false;
  }

  skip() {
    if (this.first) this.#coming.shift()!.remove();
  }

  /**
   * Passes over empty lines that would have a page to themselves: they only lead up to the next one. Between two breaks of the author's own
   * they are meant; `isHers` says that she has begun the coming page, `isAskedFor` that it is to be empty. Where lines stay, the answer is
   * the place of the block that decided it, and infinity when the end of the book did.
   */
  skipEmptyLines(isHers: boolean, isAskedFor: boolean): number {
    for (; !this.isRest && this.first && isEmptyLine(this.first); isHers = false) {
      let lines = 1;
      const isNewPage = (block: HTMLElement) => startsPage(block, this.#coming[lines - 1]!, this.rules);
      let next = this.#at(lines);
      for (; next && isEmptyLine(next) && !isNewPage(next); next = this.#at(lines)) lines++;
      const isBegun = isHers || isOwnBreak(this.first);
      if (!next && isBegun) return Number.POSITIVE_INFINITY;
      if (next && (!isNewPage(next) || isAskedFor || (isBegun && isOwnBreak(next)))) return Number(next.dataset.tk2DocIndex);
      while (lines--) this.skip();
    }
    return 0;
  }

  /** What stands on the next page, and the last block that its end depended on; none at the end of the book. */
  takePage(): { content: Piece[]; seen: HTMLElement | undefined } {
    const page = this.#measurePage();
    this.#lastTaken = page.content.length;
    // Where a picture beside the text stands depends on the margins above it, which end with the page.
    this.#mustClear ||= this.first?.tagName === 'IMG';
    return page;
  }

  #measurePage(): { content: Piece[]; seen: HTMLElement | undefined } {
    const first = this.first;
    if (!first) return { content: [], seen: undefined };
    const top = this.#restTop ?? topOfPage(first);
    const limit = top + this.#room + tolerance;
    let count = 0;
    for (let block: HTMLElement | undefined = first; block; block = this.#at(++count)) {
      if (count && startsPage(block, this.#coming[count - 1]!, this.rules)) break;
      const edge = bottomOf(block);
      const isClose = edge > limit && edge - limit < hair && !initialOf(block);
      const bottom = isClose ? (linesOf(block).at(-1)?.bottom ?? edge) : edge;
      if (bottom > limit) {
        const content = this.#endPage(count, limit);
        return content ? { content, seen: block } : this.#measurePage();
      }
      if (block.tagName === 'IMG') keepMarginOnPage(block, limit);
    }
    return { content: this.#take(count), seen: this.#coming[0] };
  }

  #take(count: number): HTMLElement[] {
    const taken = this.#coming.splice(0, count);
    this.#restTop = null;
    // The next page's text must not flow around what stands on this one, nor be set as if it followed its last heading.
    const last = taken.at(-1);
    const isFollowed = !!last && (isChapter(last) || last.classList.contains('scene-divider'));
    this.#mustClear ||= isFollowed || taken.some(block => block.tagName === 'IMG' || initialOf(block));
    return taken;
  }

  /** Takes the whole blocks before the one that does not fit, and as much of it as may stay; null when a picture has made room for it. */
  #endPage(whole: number, limit: number): Piece[] | null {
    const block = this.#coming[whole]!;
    const taken = whole ? null : this.#restTop;
    const lines = linesOf(block).filter(line => taken === null || line.center > taken);
    const control = (paragraph: unknown) => controlsLines(paragraph as Element | null, this.rules);
    const below = lines.findIndex(line => line.bottom > limit);
    // When all lines fit, but not what ends the block below them, the last one goes on with that.
    const firstBelow = below < 0 ? lines.length - 1 : below;
    const initial = initialOf(block);
    const fitting = firstBelow < 0 || (initial && initial.getBoundingClientRect().bottom > limit) ? 0 : firstBelow;
    const isHeading = /^H[1-6]$/.test(block.tagName);
    const paragraphs = lines.map(line => line.paragraph);
    let staying = isHeading ? 0 : stayingLines(paragraphs, fitting, control);
    const above = this.#coming[whole - 1];
    const isTorn = staying < lines.length && !!above && isCaptionOf(block, above);
    const makesRoom = (share: number) => {
      const row = this.#coming.slice(0, whole).filter(picture => picture === above || areSideBySide(picture, above!));
      return makeRoom(row, bottomOf(block) - limit, share);
    };
    // A little smaller, a picture stays on its page. Otherwise it goes on with its caption, unless it has the page to itself.
    if (isTorn && makesRoom(1 / 6)) return null;
    const follow = (index: number) => (isTorn && index === whole - 1 ? lines.length : this.#linesToFollow(index));
    const kept = stayingBlocks(whole, follow, staying, Math.max(1, lines.length));
    if (kept < whole) return this.#take(kept);
    if (isTorn && makesRoom(1 / 2)) return null;
    if (above && follow(whole - 1) && this.#fitsBelowTitle(whole, limit)) return null;

    // At the top of a page there is no better place to go to.
    if (!whole) staying ||= fitting;
    if (staying) {
      const line = lines[staying]!;
      const isJustified = getComputedStyle(line.text.parentElement!).textAlign === 'justify';
      const { offset, isMoved } = startOfLine(line, lines[staying - 1]!, isJustified);
      // Counted from its end, a place in the text stays the same when earlier pieces have been cut off.
      const fromEnd = line.text.length - offset;
      const content: Piece[] = this.#take(whole);
      content.push(() => cutBlock(block, line.text, line.text.length - fromEnd, isJustified));
      this.#restTop = line.top;
      this.#restRise = line.center - line.top;
      this.#mustClear ||= isMoved || !!initial;
      return content;
    }
    if (whole) return this.#take(whole);
    block.classList.add('oversized-page-content');
    return this.#take(1);
  }

  /** How many lines must follow a block on its page, with a look at what stands above and below it. */
  #linesToFollow(index: number): number {
    const block = this.#coming[index]!;
    const above = this.#coming[index - 1];
    const below = this.#coming[index + 1]!;
    const own = areSideBySide(block, below) ? 1 : linesToFollow(block, this.rules);
    const asked = own || !above ? 0 : linesToFollow(above, this.rules);
    if (!asked) return own;
    // One empty line below a heading or divider doesn't part it from its text. With more of them the author has ended the page.
    if (isEmptyLine(block)) return isEmptyLine(above!) ? 0 : asked;
    // The date of a letter, below its title, is only one of the lines that have to follow that.
    const isDate = asked === 2 && /^H\d$/.test(above!.tagName) && linesOf(block).length === 1;
    return isDate && !linesToFollow(below, this.rules) ? 1 : 0;
  }

  /**
   * Makes an upright picture smaller that would leave the title above it a page to itself, and lets it take the next lines along where they
   * cost it little. Declines when it fills a page and no text follows, as in a comic.
   */
  #fitsBelowTitle(index: number, limit: number): boolean {
    const picture = this.#coming[index]!;
    if (picture.tagName !== 'IMG') return false;
    const next = () => {
      const below = this.#at(index + 1);
      return below && !startsPage(below, this.#coming[index]!, this.rules) ? below : null;
    };
    if (!next()?.textContent?.trim() && fillsPage(picture)) return false;
    const lowest = limit + picture.getBoundingClientRect().height / 4;
    let bottom = bottomOf(picture);
    for (let below = next(); below && bottomOf(below) <= lowest; below = next()) {
      // A subheading goes on with its text.
      if (!linesToFollow(below, this.rules)) bottom = Math.max(bottom, bottomOf(below));
      index++;
    }
    return makeRoom([picture], bottom - limit, 1 / 2);
  }

  /** A block on the bench, which is filled up when it has run out. */
  #at(index: number): HTMLElement | undefined {
    if (index >= this.#coming.length && this.supply.position < this.supply.total) {
      this.#coming.push(...this.supply.appendTo(this.#column, this.#ahead));
      this.#ahead = Math.min(2 * this.#ahead, laidOutAhead.most);
    }
    return this.#coming[index];
  }

  close() {
    this.#bench.remove();
  }
}

/** Where a page would begin for this to be its first block: above its margin, and that of its own first block. */
function topOfPage(first: HTMLElement): number {
  let margin = 0;
  for (let block: Element | null = first; block; block = block.firstElementChild) {
    const { display, marginTop, paddingTop } = getComputedStyle(block);
    if (display.startsWith('inline')) break;
    margin = Math.max(margin, Number.parseFloat(marginTop));
    if (paddingTop !== '0px') break;
  }
  return first.getBoundingClientRect().top - margin;
}

/** The initial beside the first lines of a block; a bold or italic one stands deeper in the markup. */
function initialOf(block: HTMLElement): Element | null {
  let first = block.firstElementChild;
  while (first && !first.classList.contains('drop-cap')) first = first.firstElementChild;
  return first && getComputedStyle(first).float !== 'none' ? first : null;
}

/** The lower edge of a block; an initial may reach further down than the lines beside it. */
function bottomOf(block: HTMLElement): number {
  const { bottom } = block.getBoundingClientRect();
  return Math.max(bottom, initialOf(block)?.getBoundingClientRect().bottom ?? bottom);
}
