import { mayEndParagraph, withoutLineEnd } from '../../core/model/published';
import { escapeXml } from '../../lib/text';

/** A stretch of text as it stands on a PDF page: `transform` holds its font size and place, y upwards. */
export interface PdfTextItem {
  str: string;
  transform: readonly number[];
  width?: number;
  height?: number;
  fontName?: string;
}

interface Piece {
  text: string;
  x: number;
  y: number;
  width: number;
  height: number;
  size: number;
  isBold: boolean;
}

interface Line {
  text: string;
  /** The same with its emphasis. */
  rich: string;
  x: number;
  end: number;
  y: number;
  height: number;
  size: number;
  isBold: boolean;
}

/** Emphasis begins and ends at these signs until the text becomes markup. */
const on = '\ue000';
const off = '\ue001';
const plain = (rich: string) => rich.replace(/[\ue000\ue001]/g, '');
/** The same with one emphasis where another goes on after the end of a line or of a stretch. */
const joined = (rich: string) => rich.replace(/\ue001(\s*)\ue000/g, '$1');
const markup = (rich: string) => escapeXml(rich).replaceAll(on, '<i>').replaceAll(off, '</i>');

const sizeOf = ({ transform, height }: PdfTextItem) => Math.hypot(transform[0] ?? 0, transform[1] ?? 0) || height || 12;

/** The size that most stretches of text have; the largest of several. */
function bodySizeOf(pages: readonly (readonly PdfTextItem[])[]): number {
  const counts = new Map<number, number>();
  for (const item of pages.flat()) {
    const size = Math.round(sizeOf(item));
    if (item.str.trim() && size > 5 && size < 90) counts.set(size, (counts.get(size) ?? 0) + 1);
  }
  return [...counts].sort(([a, countA], [b, countB]) => countB - countA || b - a)[0]?.[0] ?? 11;
}

/** Puts the text together again: words, lines, paragraphs and headings, from nothing but places and sizes. */
export function pdfToHtml(pages: readonly (readonly PdfTextItem[])[]): string {
  const bodySize = bodySizeOf(pages);
  const lines = pages.map(items => linesOf(placeInitials(items.filter(item => item.str).map(pieceOf), bodySize)));
  dropRunningHeads(lines, bodySize);
  const text = new Paragraphs(bodySize, lineDistance(lines), bookIndent(lines), sceneGap(lines), scriptColumns(lines));
  for (const page of lines) text.addPage(page);
  return text.take();
}

function pieceOf(item: PdfTextItem): Piece {
  const { str, transform, width = 0, height, fontName = '' } = item;
  const text = /ital|obli/i.test(fontName) ? plain(str).replace(/\S(.*\S)?/s, `${on}$&${off}`) : plain(str);
  const size = sizeOf(item);
  const [x = 0, y = 0] = transform.slice(4);
  return { text, x, y, width, height: height || size, size, isBold: /bold|black|heavy|demi/i.test(fontName) };
}

/**
 * A chapter's initial stands on the last of the lines beside it, but its word begins the first. It comes to its word, and the other
 * lines begin at the text's edge like all others.
 */
function placeInitials(pieces: Piece[], bodySize: number): Piece[] {
  for (const initial of pieces) {
    if (initial.size < 1.8 * bodySize || !/^\s*["„“«»‚‘']?\p{L}\s*$/u.test(plain(initial.text))) continue;
    const top = initial.y + 0.85 * initial.size - 0.6 * bodySize;
    const beside = pieces.filter(
      ({ text, size, x, y }) => text.trim() && size < 1.5 * bodySize && x > initial.x && y > initial.y - 0.3 * bodySize && y < top,
    );
    const starts = beside.filter(piece => !beside.some(other => Math.abs(other.y - piece.y) < 3 && other.x < piece.x));
    const first = starts.reduce<Piece | null>((highest, piece) => (highest && highest.y >= piece.y ? highest : piece), null);
    if (!first || first.x - initial.x > 2 * initial.size) continue;
    for (const piece of starts) {
      if (piece === first) continue;
      piece.width += piece.x - initial.x;
      piece.x = initial.x;
    }
    const { y, height, size } = first;
    Object.assign(initial, { text: initial.text.trim(), y, height, size, width: first.x - initial.x });
  }
  return pieces;
}

/** How far apart the lines of a paragraph stand: the smallest distance that is common. Manuscripts are often set wide. */
function lineDistance(pages: readonly (readonly Line[])[]): number {
  const counts = new Map<number, number>();
  let all = 0;
  for (const lines of pages) {
    for (const [index, line] of lines.entries()) {
      const before = lines[index - 1];
      if (!before || before.size !== line.size) continue;
      const distance = Math.round(before.y - line.y);
      counts.set(distance, (counts.get(distance) ?? 0) + 1);
      all++;
    }
  }
  const common = [...counts].filter(([, count]) => count > all / 5).map(([distance]) => distance);
  return common.length ? Math.min(...common) : 0;
}

/**
 * From what distance on two lines have an empty one between them, which ends a scene. That is rare; where many stand so far apart, the
 * paragraphs do.
 */
function sceneGap(pages: readonly (readonly Line[])[]): number {
  const gap = 1.8 * lineDistance(pages);
  const distances = pages.flatMap(lines => lines.slice(1).map((line, index) => lines[index]!.y - line.y));
  return gap && distances.filter(distance => distance > gap).length < distances.length / 10 ? gap : Number.POSITIVE_INFINITY;
}

/** The first or last of a page's lines. */
interface OuterLine extends Line {
  page: number;
  /** How far out on the page it lies, and the line next to it. */
  out: number;
  nextOut: number;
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
    out: place ? -line.y : line.y,
    nextOut: place ? -lines.at(-2)!.y : lines[1]!.y,
    words: isNumber ? '' : line.text.replace(/\d+/g, '#'),
    numbers: (line.text.match(/\d+/g) ?? []).map(Number),
  };
}

/**
 * How often a line stands in the midst of pages, as large and as far from the line next to it: a play's running head may be the name of
 * its hero. Two lines at either end may be a head of two lines.
 */
function countWithin(pages: readonly (readonly Line[])[], place: 0 | -1, { text, size, out, nextOut }: OuterLine): number {
  const isAlike = (line: Line, next: Line) =>
    line.text === text && line.size === size && Math.abs(Math.abs(line.y - next.y) - (out - nextOut)) < 2;
  const alike = pages.flatMap(lines => lines.slice(2, -2).filter((line, index) => isAlike(line, lines[index + (place ? 1 : 3)]!)));
  return alike.length;
}

/**
 * Page numbers and running heads belong to the pages, not to the text. They are first or last lines that count along with the pages, or
 * come again on the pages nearby; a speaker's name in a play and a refrain come again within these pages as well.
 */
function dropRunningHeads(pages: Line[][], bodySize: number) {
  for (const place of [0, -1] as const) {
    const outer = pages.map((lines, page) => outerLine(lines, place, page));
    const counting = wordsThatCountPages(outer);
    for (const [page, line] of outer.entries()) {
      if (!line) continue;
      const nearby = [Math.max(0, page - 4), page + 5] as const;
      const alike = outer.slice(...nearby).flatMap(other => (other?.words === line.words ? other : []));
      if (line.words && countWithin(pages.slice(...nearby), place, line) >= alike.length) continue;
      if (isRunningHead(line, alike, counting.has(line.words), bodySize)) pages[page]!.splice(place, 1);
    }
  }
}

/** Whether the numbers of two lines differ as their pages do, or not at all. */
const keepsStep = (line: OuterLine, other: OuterLine) =>
  line.numbers.every((number, index) => [0, line.page - other.page].includes(number - other.numbers[index]!));

/** The words whose lines nearly all keep step with the one before. Days and chapters do so for a while only. */
function wordsThatCountPages(outer: readonly (OuterLine | null)[]): Set<string> {
  const byWords = new Map<string, OuterLine[]>();
  for (const line of outer) {
    if (!line) continue;
    const alike = byWords.get(line.words);
    if (alike) alike.push(line);
    else byWords.set(line.words, [line]);
  }
  const inStep = (lines: readonly OuterLine[]) => lines.filter((line, index) => index && keepsStep(line, lines[index - 1]!));
  return new Set([...byWords].filter(([, lines]) => inStep(lines).length > 0.9 * (lines.length - 1)).map(([words]) => words));
}

/** Its number is never that of the page, although it counts along where each chapter has a single one. */
const chapterNumber = /^(Kapitel #|#\. Kapitel)$/i;

/** `alike` are the lines with the same words on the pages nearby, this one among them. */
function isRunningHead(line: OuterLine, alike: readonly OuterLine[], countsPages: boolean, bodySize: number): boolean {
  const others = alike.filter(other => other !== line && keepsStep(line, other));
  if ((line.words ? alike.length : others.length + 1) < 3) return false;
  // The first may be the chapter's name, which the heads repeat: larger or bold, or where their pages have text.
  const repeats = others.filter(({ text }) => text === line.text);
  if (repeats.some(other => other.page < line.page)) return true;
  if (others.length && !repeats.length && chapterNumber.test(line.words)) return false;
  const isNumbered = countsPages && others.length > repeats.length;
  if (isNumbered && line.words) return true;
  const heads = isNumbered ? others : repeats;
  const usualSize = heads.length ? Math.max(...heads.map(({ size }) => size)) : bodySize;
  const isSetApart = line.size > 1.2 * usualSize || (line.isBold && !heads.some(({ isBold }) => isBold));
  const isInText = repeats.length > 0 && repeats.every(({ nextOut }) => line.out < nextOut + 1);
  return !isSetApart && !isInText;
}

/** Rows first, then from left to right: raised signs and uneven lines make any single order contradict itself. */
function linesOf(pieces: readonly Piece[]): Line[] {
  const rows: Piece[][] = [];
  for (const piece of [...pieces].sort((a, b) => b.y - a.y)) {
    const main = rows.at(-1)?.reduce((tallest, each) => (each.height > tallest.height ? each : tallest));
    const limit = Math.max(3, 0.55 * Math.max(piece.height, main?.height ?? 0)) || 4;
    if (main && main.y - piece.y <= limit) rows.at(-1)!.push(piece);
    else rows.push([piece]);
  }
  return rows.flatMap(row => {
    row.sort((a, b) => a.x - b.x);
    const words = row.filter(piece => piece.text.trim());
    if (!words.length) return [];
    // An initial or a raised sign says nothing about its line.
    const main = words.reduce((longest, piece) => (piece.text.length > longest.text.length ? piece : longest));
    const rich = joinSpread(lineText(row));
    return {
      text: plain(rich),
      rich,
      x: words[0]!.x,
      end: Math.max(...words.map(piece => piece.x + piece.width)),
      y: main.y,
      height: main.height,
      size: main.size,
      isBold: words.some(piece => piece.isBold),
    };
  });
}

function lineText(row: readonly Piece[]): string {
  let text = '';
  let end = 0;
  for (const piece of row) {
    const isApart = piece.x - end > Math.max(3.2, 0.28 * piece.size);
    text += text && isApart && !/\s$/.test(text) && !/^\s/.test(piece.text) ? ` ${piece.text}` : piece.text;
    end = piece.x + piece.width;
  }
  // The number at the beginning of a note stands close to its first word.
  return joined(text.replace(/^(\d+)(?=\p{Lu}\p{Ll})/u, '$1 '));
}

/**
 * Joins letters that the PDF has set apart: "f ü r", "gl ü cklich", "K a p i t e l". Only a letter that stands alone can be one of
 * them, so that whole words keep their distance. That of "geht’s" belongs to its word, those of "daß K." and "z. B." are words.
 */
export function joinSpread(line: string): string {
  return line
    .replace(/([a-zäöüß])\s+([äöüßÄÖÜ])\s+([a-zäöüß])/gi, '$1$2$3')
    .replace(/(?<!\p{L}|\p{L}['’])([a-zäöüß])\s+([äöüß])/giu, '$1$2')
    .replace(/([a-zäöüß])\s+([äöüß])(?!\p{L})/giu, '$1$2')
    .replace(/(?<!\p{L})([äöüß])\s+([a-zäöüß])/giu, '$1$2')
    .replace(/([äöüß]\s+[a-zäöüß]|[ÄÖÜ]\s+[A-Z])(?![\p{L}'’-]|\.\s?\p{L}\.)/gu, letters => letters.replace(/\s+/, ''))
    .replace(/(?<![\p{L}\p{N}_]|\p{L}['’])[a-zäöüß](?:\s+[a-zäöüß](?![\p{L}\p{N}_]))+/giu, letters => letters.replace(/\s+/g, ''))
    .trim();
}

const bulletOrStep = /^[■•●◆▶►▪]|^schritt\b\s*\d+:/i;
/** Signs of a list with which a line of running text may begin as well: "– und", "3. Mai". */
const listSigns = [/^[–\-*]/, /^\d+[.)]\s/];
const numberedHeading = /^\d+\.\s+[a-zäöü\d_][^.!?]*$/i;

interface Edges {
  left: number;
  right: number;
  /** How far first lines of paragraphs are indented; null when nothing says so. */
  indent: number | null;
}

/** A single indented line means little, several with the text's edge below them show the book's way to begin a paragraph. */
function usualIndent(lines: readonly Line[]): number | null {
  const left = Math.min(...lines.map(line => line.x));
  const counts = new Map<number, number>();
  for (const [index, line] of lines.entries()) {
    const next = lines[index + 1];
    const isFirst = line.x - left > 0.7 * line.size && next && next.x - left < 1;
    const indent = Math.round(line.x - left);
    if (isFirst) counts.set(indent, (counts.get(indent) ?? 0) + 1);
  }
  const [indent, count] = [...counts].sort(([, a], [, b]) => b - a)[0] ?? [0, 0];
  return count >= 3 ? indent : null;
}

/** The indent for pages whose paragraphs are too long to show it, when enough of the others do. */
function bookIndent(pages: readonly (readonly Line[])[]): number | null {
  const indents = pages.map(usualIndent).filter(indent => indent !== null);
  return indents.length > pages.length / 5 ? indents.sort((a, b) => a - b)[indents.length >> 1]! : null;
}

/** The chords above a song have no letter behind H. */
const isInCapitals = (text: string) => /(?![A-H])\p{Lu}/u.test(text) && !/\p{Ll}/u.test(text);

/** Who speaks in a film script: the speeches are set in, and the names above them further. */
function speakersOf(lines: readonly Line[]): string[] {
  const left = Math.min(...lines.map(({ x }) => x));
  return lines.flatMap(({ text, x, size }, index) => {
    const below = lines[index + 1];
    const isSpeech = below && isInCapitals(text) && !below.text.startsWith('(') && x - below.x > size && below.x - left > 2 * size;
    return isSpeech ? text : [];
  });
}

/** Whether the first word of a line would have fitted behind the line before it. */
function hadRoom(before: Line, line: Line, end: number): boolean {
  const signWidth = (line.end - line.x) / line.text.length;
  const firstWord = /^\S+/.exec(line.text)![0].length;
  return before.end + (firstWord + 1) * signWidth < end - line.size;
}

/**
 * Where the columns of a film script end, by the places where they begin: directions and speeches are narrower than the page, which may have
 * the scenes' numbers in its margins. Null for other books, where lines that are set in may be verses.
 */
function scriptColumns(pages: readonly (readonly Line[])[]): Map<number, number> | null {
  const speakers = pages.flatMap(speakersOf);
  const lines = pages.flat();
  // Chapters with the names of their narrators, "ZUTATEN" and the titles of poems stand there as well, but not all the time.
  if (speakers.length - new Set(speakers).size < Math.max(4, lines.length / 20)) return null;
  const ends = new Map<number, number>();
  for (const { x, end } of lines) ends.set(Math.round(x), Math.max(end, ends.get(Math.round(x)) ?? 0));
  const fullLines = new Map<number, number>();
  for (const [index, line] of lines.entries()) {
    const before = lines[index - 1];
    const column = Math.round(line.x);
    if (!before || Math.round(before.x) !== column || Math.abs(before.y - line.y) > 1.5 * line.size) continue;
    fullLines.set(column, (fullLines.get(column) ?? 0) + (hadRoom(before, line, ends.get(column)!) ? -1 : 1));
  }
  // In verses and lists most lines have room for more, and an address is short.
  return new Map([...ends].filter(([column]) => (fullLines.get(column) ?? 0) > 4));
}

class Paragraphs {
  #html = '';
  #paragraph = '';
  #before: Line | null = null;
  /** Where the present paragraph's first line begins, and how many lines it has. */
  #start = 0;
  #lines = 0;

  constructor(
    private readonly bodySize: number,
    private readonly lineDistance: number,
    private readonly indent: number | null,
    private readonly sceneGap: number,
    private readonly scriptColumns: ReadonlyMap<number, number> | null,
  ) {}

  addPage(lines: readonly Line[]) {
    this.#before = null;
    const left = Math.min(...lines.map(line => line.x));
    const right = Math.max(...lines.map(line => line.end));
    // A few lines may all be indented, and then the page doesn't show its edge.
    const indent = this.scriptColumns ? null : (usualIndent(lines) ?? (lines.length > 5 ? this.indent : null));
    const edges = { left, right, indent };
    if (lines[0] && !this.#goesOn(lines[0], edges)) this.#close();
    for (const line of lines) {
      if (/^_{3,}$/.test(line.text)) this.#close();
      else this.#add(line, edges);
    }
  }

  /** Whether a page begins in the middle of a paragraph: by its indent when the book has any, else by the sentence. */
  #goesOn(first: Line, { left, indent }: Edges): boolean {
    const before = plain(this.#paragraph);
    const isInColumn = this.scriptColumns?.has(Math.round(first.x)) && Math.abs(first.x - this.#start) <= 1;
    if (this.scriptColumns && (!isInColumn || isInCapitals(first.text))) return false;
    if (indent !== null && /\p{L}/u.test(before)) return first.x - left < 1;
    return !mayEndParagraph(before);
  }

  #add(line: Line, edges: Edges) {
    const ratio = line.size / this.bodySize;
    const isNumbered = numberedHeading.test(line.text) && line.text.length < 90;
    if (ratio >= 1.25 || (line.isBold && (ratio >= 1.12 || isNumbered))) {
      this.#close();
      const tag = ratio >= 1.45 || (line.isBold && ratio >= 1.3) ? 'h1' : 'h2';
      const end = `</${tag}>`;
      const goesOn = this.#before?.size === line.size && this.#before.y - line.y < 1.5 * line.size && this.#html.endsWith(end);
      this.#html = goesOn ? `${this.#html.slice(0, -end.length)} ` : `${this.#html}<${tag}>`;
      this.#html += escapeXml(line.text) + end;
    } else {
      if (this.#isApart(line, edges) || this.#isItem(line, edges)) this.#close();
      if (!this.#paragraph) {
        // A sign between scenes says it already.
        const isBetweenTexts = this.#html.endsWith('</p>') && [this.#before, line].every(each => /\p{L}/u.test(each?.text ?? ''));
        if (isBetweenTexts && this.#before!.y - line.y > this.sceneGap) this.#html += '<p></p>';
        this.#start = line.x;
        this.#lines = 0;
      }
      this.#lines++;
      this.#paragraph = joined((this.#paragraph && withoutLineEnd(this.#paragraph, line.rich)) + line.rich);
    }
    this.#before = line;
  }

  /** Whether a line begins a paragraph: by the space above it, by its indent, or because its first word had found room before. */
  #isApart(line: Line, { left, right, indent }: Edges): boolean {
    const before = this.#before;
    if (!before) return false;
    if (before.y - line.y > Math.max(1.55 * (before.height || this.bodySize), 1.3 * this.lineDistance)) return true;
    if (line.x - left > 0.7 * line.size) {
      if (Math.abs(line.x - before.x) > 1) return true;
      // A letter may be set in as far as a first line. Its second line goes on with the sentence, and from then on it is known.
      const isFirstLine = Math.abs(line.x - left - (indent ?? 0)) <= 1;
      if (isFirstLine && this.#lines < 2 && mayEndParagraph(before.text)) return true;
    }
    return hadRoom(before, line, this.scriptColumns ? (this.scriptColumns.get(Math.round(line.x)) ?? Number.POSITIVE_INFINITY) : right);
  }

  /** Whether a line begins an item of a list although the line before it is full. */
  #isItem({ text, x }: Line, { indent }: Edges): boolean {
    if (bulletOrStep.test(text)) return true;
    const sign = listSigns.find(each => each.test(text));
    if (!sign) return false;
    const before = plain(this.#paragraph);
    return (sign.test(before) && Math.abs(x - this.#start) < 1) || (indent === null && mayEndParagraph(before));
  }

  #close() {
    if (this.#paragraph.trim()) this.#html += `<p>${markSign(this.#paragraph.trim())}</p>`;
    this.#paragraph = '';
  }

  take(): string {
    this.#close();
    return this.#html;
  }
}

/** The sign of a list, or the number of a step, stands out. */
function markSign(paragraph: string): string {
  const sign = /^■\s*schritt\s*\d+[^:]*:/i.exec(paragraph)?.[0];
  if (sign) return `<b>${markup(sign)}</b>${markup(paragraph.slice(sign.length))}`;
  const dot = /^([■•●◆▶►▪])\s*/.exec(paragraph);
  return dot ? `<b>${dot[1]} </b>${markup(paragraph.slice(dot[0].length))}` : markup(paragraph);
}
