import { beginsWithTime, mayEndParagraph, withoutLineEnd } from '../../core/model/published';
import { dropRunningHeads } from './pdf-heads';
import { bodySizeOf, type Line, linesOf, markup, type PdfTextItem } from './pdf-lines';

/** A line with the left edge of its page, and the place up to which it could have gone on. */
interface Row extends Line {
  left: number;
  limit: number;
}

/** A heading or a paragraph. */
interface Block {
  tag: 'h1' | 'h2' | 'p';
  lines: Row[];
  /** How far it stands below the line above it on its page. */
  gap: number;
}

/** What the whole book says about each of its pages. */
interface Setting {
  bodySize: number;
  /** How far apart the lines of a paragraph stand. Manuscripts are often set wide. */
  lineDistance: number;
  /** How wide the text is. A page of verse alone doesn't show it. */
  width: number;
  /** How far first lines of paragraphs are set in; null when they aren't. */
  indent: number | null;
  /** Where text ends that begins at these places: letters, and the speeches of a film script, are set in on both sides. */
  columns: ReadonlyMap<number, number>;
}

/** Puts the text together again: paragraphs, headings and scenes, from nothing but places and sizes. */
export function pdfToHtml(pages: readonly (readonly PdfTextItem[])[]): string {
  const bodySize = bodySizeOf(pages);
  const all = pages.map(items => linesOf(items, bodySize));
  dropRunningHeads(all, bodySize);
  const filled = all.filter(lines => lines.length);
  const setting: Setting = {
    bodySize,
    lineDistance: lineDistanceIn(filled) ?? 1.2 * bodySize,
    width: widthOf(filled),
    indent: indentIn(filled),
    columns: columnsIn(filled),
  };
  const blocks: Block[] = [];
  for (const lines of filled) addPage(blocks, lines, setting);
  const scenes = new Set(scenesIn(blocks, setting));
  return blocks.map(block => (scenes.has(block) ? '<p></p>' : '') + toHtml(block)).join('');
}

const leftOf = (lines: readonly Line[]) => Math.min(...lines.map(({ x }) => x));
const rightOf = (lines: readonly Line[]) => Math.max(...lines.map(({ end }) => end));

/** The smallest distance that is common. */
function lineDistanceIn(pages: readonly (readonly Line[])[]): number | undefined {
  const counts = new Map<number, number>();
  let all = 0;
  for (const lines of pages) {
    for (const [index, line] of lines.entries()) {
      const before = lines[index - 1];
      if (before?.size !== line.size) continue;
      const distance = Math.round(before.y - line.y);
      counts.set(distance, (counts.get(distance) ?? 0) + 1);
      all++;
    }
  }
  return [...counts.keys()].sort((a, b) => a - b).find(distance => counts.get(distance)! > all / 5);
}

/** That of the second widest page: a single one may have a table. */
function widthOf(pages: readonly (readonly Line[])[]): number {
  const widths = pages.map(lines => rightOf(lines) - leftOf(lines)).sort((a, b) => b - a);
  return widths[1] ?? widths[0] ?? 0;
}

/** A single indented line means little, many with the text's edge below them show the book's way to begin a paragraph. */
function indentIn(pages: readonly (readonly Line[])[]): number | null {
  const counts = new Map<number, number>();
  for (const lines of pages) {
    const left = leftOf(lines);
    for (const [index, { x, size }] of lines.entries()) {
      const next = lines[index + 1];
      const indent = Math.round(x - left);
      if (next && next.x - left < 1 && indent > 0.7 * size && indent < 4 * size) counts.set(indent, (counts.get(indent) ?? 0) + 1);
    }
  }
  const [indent, count] = [...counts].sort(([, a], [, b]) => b - a)[0] ?? [0, 0];
  return count > Math.max(2, pages.length / 2) ? indent : null;
}

/** The places at which most lines are as long as the longest there. In verses and lists they aren't, and an address is short. */
function columnsIn(pages: readonly (readonly Line[])[]): Map<number, number> {
  const lines = pages.flat();
  const ends = new Map<number, number>();
  for (const { x, end } of lines) ends.set(Math.round(x), Math.max(end, ends.get(Math.round(x)) ?? 0));
  const fullLines = new Map<number, number>();
  for (const [index, line] of lines.entries()) {
    const before = lines[index - 1];
    const column = Math.round(line.x);
    if (!before || Math.round(before.x) !== column || Math.abs(before.y - line.y) > 1.5 * line.size) continue;
    fullLines.set(column, (fullLines.get(column) ?? 0) + (hadRoom(before, line, ends.get(column)!) ? -1 : 1));
  }
  return new Map([...ends].filter(([column]) => (fullLines.get(column) ?? 0) > 4));
}

/** Whether the first word of a line would have fitted behind the line before it, which could go on up to this place. */
function hadRoom(before: Line, line: Line, limit: number): boolean {
  const signWidth = (line.end - line.x) / line.text.length;
  const firstWord = /^\S+/.exec(line.text)![0].length;
  return before.end + (firstWord + 1) * signWidth < limit - line.size;
}

function addPage(blocks: Block[], lines: readonly Line[], setting: Setting) {
  const left = leftOf(lines);
  const right = Math.max(left + setting.width, rightOf(lines));
  for (const [index, line] of lines.entries()) {
    const row = { ...line, left, limit: setting.columns.get(Math.round(line.x)) ?? right };
    const tag = tagOf(line, setting.bodySize);
    const block = blocks.at(-1);
    if (block?.tag === tag && goesOn(block, row, !index, setting)) block.lines.push(row);
    else blocks.push({ tag, lines: [row], gap: index ? lines[index - 1]!.y - line.y : 0 });
  }
}

/** Guides number their headings, which may be as large as the text. The days of a diary are none: each would begin a page. */
const isNumberedHeading = (text: string) => /^\d+\.\s+[\p{L}\d_][^.!?]{0,80}$/u.test(text) && !beginsWithTime(text);

function tagOf({ text, size, isBold }: Line, bodySize: number): Block['tag'] {
  const ratio = size / bodySize;
  if (ratio >= 1.45 || (isBold && ratio >= 1.3)) return 'h1';
  return ratio >= 1.25 || (isBold && (ratio >= 1.12 || isNumberedHeading(text))) ? 'h2' : 'p';
}

const bullet = /^[■•●◆▶►▪]/;
const number = /^\d+[.)]\s/;
const isItem = (text: string) => bullet.test(text) || number.test(text) || /^[–*-]\s/.test(text);

/** Whether a line belongs to the block above it, which may have begun on the page before. */
function goesOn({ tag, lines }: Block, line: Row, isOverleaf: boolean, { lineDistance, indent }: Setting): boolean {
  const [first, before] = [lines[0]!, lines.at(-1)!];
  const gap = before.y - line.y;
  if (tag !== 'p') return !isOverleaf && before.size === line.size && gap < 1.5 * line.size;
  if (hadRoom(before, line, before.limit) || bullet.test(line.text)) return false;
  const setIn = line.x - line.left;
  if (isOverleaf) return indent === null ? !mayEndParagraph(before.text) : setIn < 1;
  if (gap > 1.3 * lineDistance) return false;
  if (number.test(line.text) && number.test(first.text) && Math.abs(line.x - first.x) <= 1) return false;
  if (setIn <= 0.7 * line.size) return true;
  // The text of an item may stand to the right of its sign.
  if (Math.abs(line.x - before.x) > 1) return lines.length === 1 && line.x > first.x && isItem(first.text);
  // A letter may be set in as far as a first line. Its second line goes on with the sentence, and from then on it is known.
  const isFirstLine = Math.abs(setIn - (indent ?? 0)) <= 1;
  return !isFirstLine || lines.length > 1 || !mayEndParagraph(before.text);
}

/** The paragraphs with an empty line above them, as between scenes and stanzas. Where most stand so far apart, it means nothing. */
function scenesIn(blocks: readonly Block[], { lineDistance }: Setting): Block[] {
  // A sign between scenes says it already.
  const isText = (block?: Block) => block?.tag === 'p' && /\p{L}/u.test(block.lines[0]!.text);
  const below = blocks.filter((block, index) => block.gap && isText(block) && isText(blocks[index - 1]));
  const apart = below.filter(({ gap }) => gap > 1.8 * lineDistance);
  return apart.length < below.length / 2 ? apart : [];
}

function toHtml({ tag, lines }: Block): string {
  if (tag !== 'p') return `<${tag}>${markup(lines.map(({ text }) => text).join(' '))}</${tag}>`;
  const text = lines
    .slice(1)
    .reduce((text, { rich }) => withoutLineEnd(text, rich) + rich, lines[0]!.rich.replace(/^([■•●◆▶►▪])\s*/, '$1 '));
  // The sign of a list, or the number of a step, stands out.
  const sign = /^(?:■ schritt\s*\d+[^:]*:|[■•●◆▶►▪] )/i.exec(text)?.[0] ?? '';
  return `<p>${sign && `<b>${markup(sign)}</b>`}${markup(text.slice(sign.length))}</p>`;
}
