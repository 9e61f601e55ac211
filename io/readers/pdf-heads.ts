import type { Line } from './pdf-lines';

/** The first or last of a page's lines. */
interface OuterLine extends Line {
  page: number;
  /** How far from the line next to it. */
  gap: number;
  words: string;
  numbers: number[];
}

/** Null for a line that can't be a running head: a repeated "* * *" is a break between scenes. */
function outerLine(lines: readonly Line[], place: 0 | -1, page: number): OuterLine | null {
  if (lines.length < 2) return null;
  const line = lines.at(place)!;
  const isNumber = /^\W*\d+\W*$/.test(line.text);
  if (!isNumber && !/\p{L}|\d\s*\/\s*\d/u.test(line.text)) return null;
  return {
    ...line,
    page,
    gap: Math.abs(line.y - lines.at(place ? -2 : 1)!.y),
    words: isNumber ? '' : line.text.replace(/\d+/g, '#'),
    numbers: (line.text.match(/\d+/g) ?? []).map(Number),
  };
}

/** Whether two lines stand at the same height, and their numbers differ as their pages do, or not at all. */
const keepsStep = (line: OuterLine, other: OuterLine) =>
  Math.abs(line.y - other.y) < 2 * line.size &&
  line.numbers.every((number, index) => [0, line.page - other.page].includes(number - other.numbers[index]!));

/**
 * How often a line stands within pages, as large and as far from the line next to it: there it is a speaker of a play or a refrain. Two lines
 * at either end may be a head of two lines.
 */
function countWithin(pages: readonly (readonly Line[])[], place: 0 | -1, { text, size, gap }: OuterLine): number {
  const isAlike = (line: Line, next: Line) => line.text === text && line.size === size && Math.abs(Math.abs(line.y - next.y) - gap) < 2;
  return pages.flatMap(lines => lines.slice(2, -2).filter((line, index) => isAlike(line, lines[index + (place ? 1 : 3)]!))).length;
}

/**
 * Removes page numbers and running heads, which belong to the pages and not to the text: first or last lines that come again on the pages
 * nearby, or count along with all pages. What is larger than the text, or the only one in bold, is the name of a chapter or a day.
 */
export function dropRunningHeads(pages: Line[][], bodySize: number) {
  for (const place of [0, -1] as const) {
    const outer = pages.flatMap((lines, page) => outerLine(lines, place, page) ?? []);
    for (const line of outer) {
      const sameWords = outer.filter(({ words }) => words === line.words);
      const inStep = sameWords.filter(other => keepsStep(line, other));
      const nearby = inStep.filter(({ page }) => Math.abs(page - line.page) < 5);
      // Days and scenes keep step with the pages for a while only.
      if (nearby.length < 3 || (line.numbers.length && 2 * inStep.length < sameWords.length)) continue;
      const isAloneInBold =
        line.isBold && !nearby.some(other => other !== line && other.isBold && (other.text === line.text || !line.words));
      if (line.size > 1.2 * bodySize || isAloneInBold) continue;
      const around = pages.slice(Math.max(0, line.page - 4), line.page + 5);
      if (line.words && countWithin(around, place, line) >= nearby.length) continue;
      pages[line.page]!.splice(place, 1);
    }
  }
}
