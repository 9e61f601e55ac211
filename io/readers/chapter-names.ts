import { toCardinal } from 'n2words/de-DE';
import {
  countedChapter,
  countedPart,
  isChapterHeading,
  longestVerse,
  type ManuscriptBlock,
  mayEndParagraph,
  runsText,
} from '../../core/model/published';
import { roman } from '../../lib/roman';

// Manuscripts without heading styles have chapters all the same: typed names, typed numbers, or titles that stand out atop pages.

const inLine = (names: string) => names.replaceAll(' ', String.raw`[^\S\n]+`);

/** A chapter's name alone, perhaps with who tells it in brackets and its title; "Kapitel 7 hatte sie nie gelesen." is none. */
const chapterName = new RegExp(
  String.raw`^(${inLine(countedChapter)}|Prolog|Epilog|Vorwort|Nachwort|Danksagung)(?:[^\S\n]*\([^()\n]+\))?(?:[^\S\n]*(?:[:.–—-]\n?|\n)(?:[^\n]{0,99}[^.\n])?)?$`,
  'iu',
);

/** The same without a sign between them: "Kapitel 7 Der Sturm". There only the title's capital tells it from a sentence. */
const numberAndTitle = /^((?:Kapitel|KAPITEL)[^\S\n]+\d+|\d+\.[^\S\n]+(?:Kapitel|KAPITEL))[^\S\n]+[„»"]?\p{Lu}(?:[^\n]{0,99}[^.\n])?$/u;

const nameIn = (text: string) => (chapterName.exec(text) ?? numberAndTitle.exec(text))?.[1]?.toLowerCase();
const isFrame = ({ text }: Line) => /^(?:prolog|epilog|vorwort|nachwort|danksagung)$/.test(nameIn(text) ?? '');

/** A part's name, perhaps with its title: "Zweiter Teil", "Buch 3: Die Flut". */
const partName = new RegExp(String.raw`^(?:${inLine(countedPart)})(?:[^\S\n]*(?:[:.–—-]|\n)(?:[^\n]{0,99}[^.\n])?)?$`, 'iu');

/** A line that is a number alone, as "12", "XII." or "Zwölf". "DREISSIG" has no ß. */
const plain = (text: string) => text.toLowerCase().replace('ß', 'ss').replace(/\.$/, '');
const waysToCount = [String, roman, toCardinal].map(write => {
  const numbers = new Map(Array.from({ length: 99 }, (_, index) => [plain(write(index + 1)), String(index + 1)]));
  return (text: string) => numbers.get(plain(text));
});

/** A paragraph that is not empty. */
interface Line {
  block: ManuscriptBlock;
  text: string;
  startsPage: boolean;
}

function linesOf(blocks: readonly ManuscriptBlock[]): Line[] {
  let startsPage = true;
  return blocks.flatMap(block => {
    startsPage ||= block.type === 'page-break' || !!block.pageBreakBefore;
    const text = runsText(block.runs).trim();
    if (!text) return [];
    const line = { block, text, startsPage };
    startsPage = false;
    return line;
  });
}

const isHeading = ({ block }: Line) => isChapterHeading(block);
const isTyped = ({ block }: Line) => block.type === 'paragraph' && !block.within;
const lengthOf = (part: readonly Line[]) => part.reduce((length, { text }) => length + text.length, 0);

interface Chapter {
  /** The place of its first line among all. */
  index: number;
  /** How much text follows, up to the next chapter. A heading right below it is its title. */
  length: number;
}

/** A line that may begin a chapter, by its name or number. */
interface Start extends Chapter {
  name: string;
}

function startsIn(lines: readonly Line[], nameOf: (text: string) => string | undefined): Start[] {
  const starts: Start[] = [];
  let last: Start | undefined;
  for (const [index, line] of lines.entries()) {
    const name = isHeading(line) || isTyped(line) ? nameOf(line.text) : undefined;
    if (name) {
      last = { name, index, length: 0 };
      starts.push(last);
    } else if (!isHeading(line)) {
      if (last) last.length += line.text.length;
    } else if (last?.index !== index - 1) {
      last = undefined;
    }
  }
  return starts;
}

/**
 * The typed lines that have a chapter's text below them. The same names have hardly any in a table of contents, an overview or notes. Where
 * each stands below a heading, they are the second lines of titles.
 */
function typedStarts(lines: readonly Line[], nameOf: (text: string) => string | undefined): Start[] {
  const starts = startsIn(lines, nameOf);
  const longest = new Map<string, Start>();
  for (const start of starts) if (start.length >= (longest.get(start.name)?.length ?? 0)) longest.set(start.name, start);
  const hasText = (start: Start) => start === longest.get(start.name) || start.length > longest.get(start.name)!.length / 6;
  const typed = starts.filter(start => isTyped(lines[start.index]!) && hasText(start));
  return typed.length > 2 && typed.every(({ index }) => index && isHeading(lines[index - 1]!)) ? [] : typed;
}

/** How long a chapter is that stands in the middle of all, by length. */
const usualLength = (starts: readonly Chapter[]) => starts.map(({ length }) => length).sort((a, b) => a - b)[starts.length >> 1] ?? 0;

/** "Kapitel 1", "Zweites Kapitel: Flut", "Prolog". Not so where an introduction tells what the chapters hold, which have headings. */
function namedChapters(lines: readonly Line[]): Start[] {
  const names = typedStarts(lines, nameIn);
  const titles = new Set(names.map(({ index }) => index + 1));
  const headings = lines.filter((line, index) => isHeading(line) && !titles.has(index)).length;
  const own = names.reduce((sum, { length }) => sum + length, 0);
  const isOverview = names.length > 1 && headings >= names.length / 2 && usualLength(names) < (lengthOf(lines) - own) / headings / 4;
  return isOverview ? [] : names;
}

/** The numbers that count the chapters from 1, perhaps in each part anew. One may be missing or there twice. */
function countedChapters(lines: readonly Line[], numberIn: (text: string) => string | undefined): Start[] {
  const numbers = typedStarts(lines, numberIn);
  let last = 0;
  const chapters = numbers.filter(({ name, index }) => {
    if (name === '1' && index && partName.test(lines[index - 1]!.text)) last = 0;
    const step = Number(name) - last;
    if (last ? step < 0 || step > 2 : step !== 1) return false;
    last += step;
    return true;
  });
  const isCount = chapters.length > 2 && chapters.length > 0.8 * numbers.length;
  return isCount && fillBook(lines, chapters) && !arePageNumbers(lines, chapters) ? chapters : [];
}

/** Letters on a printed page. */
const pageLength = 1500;
const isLong = ({ length }: Pick<Chapter, 'length'>) => length > pageLength;

/** Whether chapters make up the book. Poems, riddles and scenes of a film are shorter, and the sections of one story leave the others. */
function fillBook(lines: readonly Line[], chapters: readonly Chapter[]): boolean {
  const usual = usualLength(chapters);
  const own = chapters.reduce((sum, { length }) => sum + Math.min(length, 2 * usual), 0);
  return usual > pageLength && own > 0.6 * lengthOf(lines);
}

/** In text that was taken over from a printed book, numbers part sentences or stand right above a new page. */
function arePageNumbers(lines: readonly Line[], numbers: readonly Start[]): boolean {
  const onEdges = numbers.filter(({ index }) => {
    const [before, own, after] = [lines[index - 1], lines[index]!, lines[index + 1]];
    const isInSentence = !!before && before.text.length > longestVerse && !mayEndParagraph(before.text);
    return isInSentence || (!own.startsPage && !!after?.startsPage);
  });
  return onEdges.length > numbers.length / 3;
}

const isCentred = ({ align }: ManuscriptBlock) => align === 'center';
const isBold = ({ runs = [] }: ManuscriptBlock) => runs.every(({ text, marks }) => marks.bold || !text.trim());

/** Short lines atop pages, in bold or in the middle as the text is not. A part's name may stand above that of its first chapter. */
function titledChapters(lines: readonly Line[]): Chapter[] {
  const isAbove = (index: number) => partName.test(lines[index]!.text) && lines[index + 1]?.startsPage === false;
  const starts = lines.flatMap(({ startsPage }, index) => (startsPage ? index + Number(isAbove(index)) : []));
  // Headings on the title page don't count.
  if (lines.slice(starts[1]).some(line => isHeading(line) && !isFrame(line))) return [];
  const text = lines.filter(line => line.text.length > longestVerse);
  const looks = [isBold, isCentred].filter(isSo => text.filter(({ block }) => isSo(block)).length < text.length / 2);
  const titled = starts
    .map((index, turn) => ({ index, length: lengthOf(lines.slice(index + 1, starts[turn + 1])) }))
    .filter(({ index }) => lines[index]!.text.length <= 60 && isTyped(lines[index]!) && looks.some(isSo => isSo(lines[index]!.block)));
  if (titled.length < 3 || !fillBook(lines, titled)) return [];
  // Above the first chapter stand title page, imprint and dedication, and below the last one "Ende".
  const [first, last] = [titled.findIndex(isLong), titled.findLastIndex(isLong)];
  return titled.filter(({ length }, turn) => turn >= first && (turn <= last || length > 150));
}

/**
 * The names of parts right above a typed chapter, perhaps with a title between them: else they would stand below the end of the chapter
 * before. What stands above the first chapter alone, as "Band 1", is the whole book's.
 */
function partsAbove(lines: readonly Line[], chapters: ReadonlySet<Line>): Line[] {
  const parts = lines.filter((line, index) => {
    const [below, next] = [lines[index + 1], lines[index + 2]];
    if (!below || !isTyped(line) || !partName.test(line.text)) return false;
    return chapters.has(below) || (!!next && chapters.has(next) && below.text.length <= 60 && !mayEndParagraph(below.text));
  });
  const isInBook = lines.indexOf(parts.at(-1)!) > lines.findIndex(line => chapters.has(line));
  return isInBook ? parts : [];
}

/** Headings are bold anyway, and set in by the book. */
function asHeading({ firstLineIndentMm: _, ...block }: ManuscriptBlock): ManuscriptBlock {
  const runs = block.runs!.map(({ text, marks: { bold, ...marks } }, index, all) => {
    const start = index ? text : text.trimStart();
    return { text: index < all.length - 1 ? start : start.trimEnd(), marks };
  });
  return { ...block, type: 'h1', runs: runs.filter(({ text }) => text) };
}

/**
 * Makes headings of the lines that begin the chapters of a typed manuscript: of all or of none. A line that is none would begin a new page
 * in the printed book: in doubt it stays text.
 */
export function nameChapters(blocks: ManuscriptBlock[]): ManuscriptBlock[] {
  const lines = linesOf(blocks);
  const isChapter = (line: Line) => (isHeading(line) || chapters.has(line)) && !isFrame(line);
  const at = (starts: readonly Chapter[]) => starts.map(({ index }) => lines[index]!);
  const chapters = new Set(at([...namedChapters(lines), ...waysToCount.flatMap(numberIn => countedChapters(lines, numberIn))]));
  if (![...chapters].some(isChapter)) for (const line of at(titledChapters(lines))) chapters.add(line);
  // A prologue alone would have the rest of the book in it.
  if (!chapters.size || !lines.some(isChapter)) return blocks;
  const typed = new Set([...chapters, ...partsAbove(lines, chapters)].map(({ block }) => block));
  return blocks.map(block => (typed.has(block) ? asHeading(block) : block));
}
