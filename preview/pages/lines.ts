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
  /** About where in that text, judged by the width of the lines before. */
  guess: number;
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
    const paragraph = parent.closest(paragraphs);
    const firstLine = lines.length;
    const rects = range.getClientRects();
    let covered = 0;
    for (let index = 0, count = rects.length; index < count; index++) {
      const { top, width, height } = rects[index]!;
      covered += width;
      if (!height) continue;
      const center = top + height / 2;
      const half = (lineHeight || height) / 2;
      // Raised and lowered signs belong to the line beside them.
      if (last && Math.abs(center - last.center) < Math.min(half, (last.bottom - last.top) / 2)) {
        last.top = Math.min(last.top, center - half);
        last.bottom = Math.max(last.bottom, center + half);
      } else {
        last = { top: center - half, bottom: center + half, center, paragraph, text, guess: covered - width };
        lines.push(last);
      }
    }
    const { length } = text;
    for (const line of lines.slice(firstLine)) line.guess = Math.round((length * line.guess) / (covered || 1));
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
  const start = firstBelow(text, (line.center + before.center) / 2, line.guess);
  if (isJustified && text.data[start - 1] === softHyphen) return { offset: start, isMoved: false };
  const offset = beforeWord(text.data, start);
  // A word that fills whole lines is divided, or a page could remain without any text.
  const isMoved = offset !== start && (before.text !== text || (offset > 0 && isBelow(text, offset - 1, before.top)));
  return { offset: isMoved ? offset : start, isMoved };
}

function isBelow(text: Text, offset: number, border: number): boolean {
  const range = measuringRange();
  range.setStart(text, offset);
  range.setEnd(text, offset + 1);
  // The first letter after a hyphen has the hyphen's place too, on the line above.
  const rects = range.getClientRects();
  const { top, bottom } = rects[rects.length - 1] ?? range.getBoundingClientRect();
  return (top + bottom) / 2 > border;
}

/** The place after a blank or soft hyphen that is nearest to an offset. */
function nearestBreak(text: string, offset: number): number {
  const isBreak = (place: number) => text[place - 1] === ' ' || text[place - 1] === softHyphen;
  for (let distance = 0; distance < 12; distance++) {
    if (isBreak(offset - distance)) return offset - distance;
    if (isBreak(offset + distance)) return offset + distance;
  }
  return offset;
}

/** The first character of a text that stands below a border. Each look costs, so the search begins where a line is likely to. */
function firstBelow(text: Text, border: number, guess: number): number {
  let low = 0;
  let high = text.length;
  const look = (offset: number) => {
    if (offset < low || offset >= high) return;
    if (isBelow(text, offset, border)) high = offset;
    else low = offset + 1;
  };
  const likely = nearestBreak(text.data, guess);
  for (const step of [0, -1, 8, -9]) look(likely + step);
  while (low < high) look((low + high) >> 1);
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
