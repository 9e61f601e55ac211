import { isChapterHeading, type ManuscriptBlock, runsText } from '../../core/model/published';
import { roman } from '../../lib/roman';
import { endsSentence } from './line-ends';

/** A chapter's name alone, perhaps with its title; "Kapitel 7 hatte sie nie gelesen." is none. */
const chapterName =
  /^((?:\d+\.|[IVXLC]+\.|\p{L}+tes)[^\S\n]+Kapitel|Kapitel[^\S\n]+(?:\d+|[IVXLC]+|\p{L}+)|Prolog|Epilog)(?:[^\S\n]*(?:[:.–—-]\n?|\n)(?:[^\n]{0,99}[^.\n])?)?$/iu;

/** The same without a sign between them: "Kapitel 7 Der Sturm". There only the title's capital tells it from a sentence. */
const numberAndTitle = /^((?:Kapitel|KAPITEL)[^\S\n]+\d+|\d+\.[^\S\n]+(?:Kapitel|KAPITEL))[^\S\n]+[„»"]?\p{Lu}(?:[^\n]{0,99}[^.\n])?$/u;

const nameIn = (text: string) => (chapterName.exec(text) ?? numberAndTitle.exec(text))?.[1]?.toLowerCase();

const digitsIn = (text: string) => /^([1-9]\d{0,2})\.?$/.exec(text)?.[1];
const numerals = new Map(Array.from({ length: 99 }, (_, index) => [roman(index + 1), String(index + 1)]));
const numeralIn = (text: string) => numerals.get(text.replace(/\.$/, ''));

/** A paragraph that is not empty. */
interface Line {
  block: ManuscriptBlock;
  text: string;
  startsPage: boolean;
}

function linesOf(blocks: readonly ManuscriptBlock[]): Line[] {
  let startsPage = false;
  return blocks.flatMap(block => {
    startsPage ||= block.type === 'page-break' || !!block.pageBreakBefore;
    const text = runsText(block.runs).trim();
    if (!text) return [];
    const line = { block, text, startsPage };
    startsPage = false;
    return line;
  });
}

interface Name {
  name: string;
  /** The place of its line among all. */
  index: number;
  /** How much text follows, up to the next name or heading. */
  length: number;
}

/** So much text stands between two chapters' names, and not between the lines of a table of contents or of a table. */
const shortestChapter = 150;

/** The names in rows with hardly any text between them. A new page, a heading, a prologue, and a name that comes again begin the next row. */
function rowsOfNames(lines: readonly Line[], nameOf: (text: string) => string | undefined): Name[][] {
  const rows: Name[][] = [];
  const inRow = new Set<string>();
  let last: Name | undefined;
  let isNewRow = true;
  for (const [index, { block, text, startsPage }] of lines.entries()) {
    isNewRow ||= startsPage;
    const name = block.type === 'paragraph' && !block.within ? nameOf(text) : undefined;
    if (name) {
      if (isNewRow || inRow.has(name) || name === 'prolog') {
        rows.push([]);
        inRow.clear();
      }
      inRow.add(name);
      last = { name, index, length: 0 };
      rows.at(-1)!.push(last);
      isNewRow = false;
    } else if (isChapterHeading(block)) {
      last = undefined;
      isNewRow = true;
    } else if (last) {
      last.length += text.length;
      isNewRow ||= last.length >= shortestChapter;
    }
  }
  return rows;
}

/**
 * The lines that name chapters. In a typed table of contents they stand close together, or come again with their text. Where each
 * stands below a heading, they are the second lines of titles.
 */
function namedChapters(lines: readonly Line[]): Name[] {
  const rows = rowsOfNames(lines, nameIn);
  const names = rows.flat();
  if (names.length > 2 && names.every(({ index }) => index && isChapterHeading(lines[index - 1]!.block))) return [];
  const places = lines.map(({ text }, index) => [nameIn(text), index] as const);
  const lastOf = new Map(places);
  const firstOf = new Map(places.reverse());
  const lastHeading = lines.findLastIndex(({ block }) => isChapterHeading(block));
  // Chapters wait for their text at the end of a book, or among others. In an outline each has a sentence.
  const isPlan = (row: Name[]) => {
    const { index: end, length } = row.at(-1)!;
    const isAmongOthers = () => names.some(other => other.name.includes('kapitel') && !row.includes(other));
    const isOutline = () => lines.slice(row[0]!.index, end).some(({ text }) => /.{40}\.$/.test(text));
    const isInPlace = length < shortestChapter ? row === rows.at(-1) && lastHeading < end : isAmongOthers() || isOutline();
    return isInPlace && row.every(({ name, index }) => firstOf.get(name) === index && lastOf.get(name) === index);
  };
  return rows.flatMap(row =>
    row.length < 3 || isPlan(row) ? row.filter(({ name, index, length }) => length >= shortestChapter || lastOf.get(name) === index) : [],
  );
}

/** The numbers that count the chapters from 1, of which one may be missing or there twice; none when they count anything else. */
function numberedChapters(lines: readonly Line[], numberIn: (text: string) => string | undefined): Name[] {
  const numbers = rowsOfNames(lines, numberIn).flatMap(row => (row.length < 3 ? row : []));
  let last = 0;
  const chapters = numbers.filter(({ name }) => {
    const step = Number(name) - last;
    if (last ? step < 0 || step > 2 : step !== 1) return false;
    last += step;
    return true;
  });
  const isCount = chapters.length > 2 && chapters.length > 0.8 * numbers.length && numbers.filter(({ name }) => name === '1').length === 1;
  return isCount && !arePageNumbers(lines, chapters) && areChapters(lines, chapters) ? chapters : [];
}

/** Of a printed page. */
const pageLength = 1500;

const lengthOf = (part: readonly Line[]) => part.reduce((length, { text }) => length + text.length, 0);

/** Page numbers often part a sentence, or stand right above a new page. In a picture book the last one ends the text. */
function arePageNumbers(lines: readonly Line[], numbers: readonly Name[]): boolean {
  const usual = numbers.reduce((sum, { length }) => sum + length, 0) / numbers.length;
  const isBelowText = numbers.at(-1)!.length < shortestChapter && lengthOf(lines.slice(0, numbers[0]!.index)) > usual / 2;
  if (isBelowText && usual < pageLength) return true;
  const onEdges = numbers.filter(({ index }) => {
    const [before, own, after] = [lines[index - 1], lines[index]!, lines[index + 1]];
    const isInSentence = !!before && !endsSentence(before.text) && (before.text.length > 80 || /^\p{Ll}/u.test(after?.text ?? ''));
    return isInSentence || (!own.startsPage && !!after?.startsPage);
  });
  return onEdges.length > numbers.length / 3;
}

/** How much of a text stands in short lines that end no sentence. */
const verseIn = ({ text }: Line) =>
  text.split('\n').reduce((sum, line) => sum + (line.length > 80 || endsSentence(line) ? 0 : line.length), 0);

/**
 * Whether the numbers fill the book, and not only one of its chapters or stories; between them there are only the headings of a few parts.
 * Those above poems, and above the short sections of a single story, count no chapters.
 */
function areChapters(lines: readonly Line[], numbers: readonly Name[]): boolean {
  const first = numbers[0]!.index;
  const last = numbers.at(-1)!.index;
  // A heading right below a number is its title.
  const titles = new Set(numbers.map(({ index }) => index + 1));
  const headings = [...lines.keys()].filter(index => index > first && isChapterHeading(lines[index]!.block) && !titles.has(index));
  const between = headings.filter(index => index < last);
  const ownLines = lines.slice(first, headings[between.length]);
  const own = lengthOf(ownLines);
  const isShort = own < pageLength * Math.min(20, 2 * numbers.length);
  const isStory = isShort && !headings.length && lines.slice(0, first).some(({ block }) => isChapterHeading(block));
  if (isStory || ownLines.reduce((sum, line) => sum + verseIn(line), 0) > own / 3) return false;
  return own >= lengthOf(lines) / 2 && between.length <= numbers.length / 3 && !between.some(index => nameIn(lines[index]!.text));
}

/** Headings are bold anyway. */
function asHeading(block: ManuscriptBlock): ManuscriptBlock {
  const runs = block.runs!.map(({ text, marks: { bold, ...marks } }, index, all) => {
    const start = index ? text : text.trimStart();
    return { text: index < all.length - 1 ? start : start.trimEnd(), marks };
  });
  return { ...block, type: 'h1', runs: runs.filter(({ text }) => text) };
}

function withHeadings(blocks: ManuscriptBlock[], chaptersIn: (lines: readonly Line[]) => Name[]): ManuscriptBlock[] {
  const lines = linesOf(blocks);
  const chapters = new Set(chaptersIn(lines).map(({ index }) => lines[index]!.block));
  return chapters.size ? blocks.map(block => (chapters.has(block) ? asHeading(block) : block)) : blocks;
}

/**
 * Makes headings of the lines that name or count the chapters of a typed manuscript. A line that is none would begin a new page in the
 * printed book: in doubt it stays text.
 */
export function nameChapters(blocks: ManuscriptBlock[]): ManuscriptBlock[] {
  const named = withHeadings(blocks, namedChapters);
  return withHeadings(named, lines => [digitsIn, numeralIn].flatMap(numberIn => numberedChapters(lines, numberIn)));
}
