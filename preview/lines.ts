import { softHyphen } from './hyphens';

/** A line of a block as the window has broken it. */
export interface Line {
  top: number;
  bottom: number;
  center: number;
  /** The innermost block that it belongs to. */
  paragraph: Element | null;
  /** The text in which it begins. */
  text: Text;
}

const paragraphs = 'p,li,h1,h2,h3,h4,h5,h6,pre,blockquote,div,section';

let shared: Range | undefined;

/** One range for all measuring: the window keeps every range that exists up to date with every change of the page. */
export function measuringRange(): Range {
  shared ??= document.createRange();
  return shared;
}

/** The lines of a laid-out block from top to bottom. Text that floats beside them is none of them. */
export function linesOf(block: Element): Line[] {
  const lines: Line[] = [];
  const texts = document.createTreeWalker(block, NodeFilter.SHOW_TEXT);
  const range = measuringRange();
  let last: Line | undefined;
  for (let text = texts.nextNode() as Text | null; text; text = texts.nextNode() as Text | null) {
    const parent = text.parentElement!;
    if (!text.length || parent.closest('.drop-cap')) continue;
    const lineHeight = Number.parseFloat(getComputedStyle(parent).lineHeight);
    range.selectNodeContents(text);
    for (const rect of range.getClientRects()) {
      if (!rect.height) continue;
      const center = (rect.top + rect.bottom) / 2;
      const half = (lineHeight || rect.height) / 2;
      // Raised and lowered signs belong to the line beside them.
      if (last && Math.abs(center - last.center) < Math.min(half, (last.bottom - last.top) / 2)) {
        last.top = Math.min(last.top, center - half);
        last.bottom = Math.max(last.bottom, center + half);
      } else {
        last = { top: center - half, bottom: center + half, center, paragraph: parent.closest(paragraphs), text };
        lines.push(last);
      }
    }
  }
  // The number of an item can make its line higher than the text in it, above or below.
  for (let index = 1; index < lines.length; index++) {
    const line = lines[index - 1]!;
    const next = lines[index]!;
    const gap = next.top - line.bottom;
    if (gap <= 0 || gap >= (line.bottom - line.top) / 2) continue;
    line.bottom += gap;
    next.top -= gap;
  }
  return lines;
}

/**
 * Where in its text a line begins, or the word that was divided before it; `before` is the line above. A justified line would be torn
 * apart without that part of the word, so there it stays when it ends with a soft hyphen.
 */
export function startOfLine(line: Line, before: Line, isJustified: boolean): { offset: number; isMoved: boolean } {
  const { text } = line;
  const start = firstBelow(text, (line.center + before.center) / 2);
  if (isJustified && text.data[start - 1] === softHyphen) return { offset: start, isMoved: false };
  const offset = beforeWord(text.data, start);
  // A word that fills whole lines is divided, or a page could remain without any text.
  const isMoved = offset !== start && (before.text !== text || offset > firstBelow(text, before.top));
  return { offset: isMoved ? offset : start, isMoved };
}

/** The first character of a text that stands below a border. */
function firstBelow(text: Text, border: number): number {
  const range = measuringRange();
  let low = 0;
  let high = text.length;
  while (low < high) {
    const middle = (low + high) >> 1;
    range.setStart(text, middle);
    range.setEnd(text, middle + 1);
    // The first letter after a hyphen has the hyphen's place too, on the line above.
    const { top, bottom } = [...range.getClientRects()].at(-1) ?? range.getBoundingClientRect();
    if ((top + bottom) / 2 > border) high = middle;
    else low = middle + 1;
  }
  return low;
}

const breaks = /[\s\-–—,.;:!?)/\u00ad]/;

/**
 * The window divides words with a hyphen that the text does not have, which would be lost between two pages. So the whole word goes
 * to the next page, unless it is very long.
 */
export function beforeWord(text: string, offset: number): number {
  for (let start = offset; start > 0 && offset - start <= 40; start--) {
    const sign = text[start - 1]!;
    if (breaks.test(sign) && sign !== softHyphen) return start;
  }
  if (offset <= 40) return 0;
  const isHalf = /[\udc00-\udfff]/.test(text[offset] ?? '') && /[\ud800-\udbff]/.test(text[offset - 1]!);
  return isHalf ? offset - 1 : offset;
}
