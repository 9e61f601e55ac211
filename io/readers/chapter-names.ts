import { endsSentence, isChapterHeading, type ManuscriptBlock, runsText } from '../../core/model/published';
import { roman } from '../../lib/roman';

/** A chapter's name alone, perhaps with who tells it in brackets and its title; "Kapitel 7 hatte sie nie gelesen." is none. */
const chapterName =
  /^((?:\d+\.|[IVXLC]+\.|\p{L}+tes)[^\S\n]+Kapitel|Kapitel[^\S\n]+(?:\d+|[IVXLC]+|\p{L}+)|Prolog|Epilog)(?:[^\S\n]*\([^()\n]+\))?(?:[^\S\n]*(?:[:.–—-]\n?|\n)(?:[^\n]{0,99}[^.\n])?)?$/iu;

/** The same without a sign between them: "Kapitel 7 Der Sturm". There only the title's capital tells it from a sentence. */
const numberAndTitle = /^((?:Kapitel|KAPITEL)[^\S\n]+\d+|\d+\.[^\S\n]+(?:Kapitel|KAPITEL))[^\S\n]+[„»"]?\p{Lu}(?:[^\n]{0,99}[^.\n])?$/u;

const nameIn = (text: string) => (chapterName.exec(text) ?? numberAndTitle.exec(text))?.[1]?.toLowerCase();
const isFrame = (text: string) => /^(?:prolog|epilog)$/.test(nameIn(text) ?? '');

/** A part's name, perhaps with its title: "Zweiter Teil", "Buch 3: Die Flut". */
const partName =
  /^(?:(?:\d+\.|[IVXLC]+\.|\p{L}+te[rs])[^\S\n]+(Th?eil|Buch|Band)|(Th?eil|Buch|Band)[^\S\n]+(?:\d+|[IVXLC]+|eins|zwei|drei|vier|fünf))(?:[^\S\n]*(?:[:.–—-]|\n)(?:[^\n]{0,99}[^.\n])?)?$/iu;

/** Of which kind a part is: "teil", "buch" or "band". */
function partIn(text: string): string | undefined {
  const [, behind, before] = partName.exec(text) ?? [];
  return (behind ?? before)?.toLowerCase();
}

const digitsIn = (text: string) => /^([1-9]\d{0,2})\.?$/.exec(text)?.[1];
const numerals = new Map(Array.from({ length: 99 }, (_, index) => [roman(index + 1), String(index + 1)]));
const numeralIn = (text: string) => numerals.get(text.replace(/\.$/, ''));

const units = ['', 'ein', 'zwei', 'drei', 'vier', 'fünf', 'sechs', 'sieben', 'acht', 'neun', 'zehn', 'elf', 'zwölf'];
const tens = ['', 'zehn', 'zwanzig', 'dreissig', 'vierzig', 'fünfzig', 'sechzig', 'siebzig', 'achtzig', 'neunzig'];

function inWords(number: number): string {
  if (number === 1) return 'eins';
  if (number < units.length) return units[number]!;
  const [ten, unit] = [tens[Math.floor(number / 10)]!, units[number % 10]!];
  if (number < 20) return unit.replace('sechs', 'sech').replace('sieben', 'sieb') + ten;
  return unit ? `${unit}und${ten}` : ten;
}

const words = new Map(Array.from({ length: 99 }, (_, index) => [inWords(index + 1), String(index + 1)]));
/** "DREISSIG" has no ß. */
const wordIn = (text: string) => (text.length < 20 ? words.get(text.toLowerCase().replace('ß', 'ss').replace(/\.$/, '')) : undefined);

/** A paragraph that is not empty. */
interface Line {
  block: ManuscriptBlock;
  text: string;
  startsPage: boolean;
  /** Whether it was typed, and has become a heading here. */
  isTyped?: boolean;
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
  if (areOverview(lines, names)) return [];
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
  const isChapter = ({ name, index, length }: Name) => length >= shortestChapter || lastOf.get(name) === index;
  return rows.flatMap(row => (row.length < 3 || isPlan(row) ? row.filter(isChapter) : []));
}

/**
 * Whether the names stand above a few sentences each, as in an introduction that tells what the chapters hold or among notes, and the chapters
 * have headings themselves. A single name is that of a chapter whose heading was forgotten.
 */
function areOverview(lines: readonly Line[], names: readonly Name[]): boolean {
  const headings = lines.filter(({ block }) => isChapterHeading(block)).length;
  const own = names.reduce((sum, { length }) => sum + length, 0);
  return names.length > 1 && headings >= names.length && own / names.length < (lengthOf(lines) - own) / headings / 4;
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
  return isCount && !areSections(chapters) && !arePageNumbers(lines, chapters) && areChapters(lines, chapters) ? chapters : [];
}

/** Behind the last section of one of many stories comes all the rest of the book. */
function areSections(numbers: readonly Name[]): boolean {
  const lengths = numbers.map(({ length }) => length);
  const last = lengths.pop()!;
  return last > 3 * Math.max(...lengths) && last > lengths.reduce((sum, length) => sum + length, 0);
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
 * Whether the numbers fill the book, with its prologue and epilogue, and not only one of its chapters or stories; between them there are only
 * the headings of a few parts. Those above poems, and above the short sections of a single story, count no chapters.
 */
function areChapters(lines: readonly Line[], numbers: readonly Name[]): boolean {
  const first = numbers[0]!.index;
  const last = numbers.at(-1)!.index;
  // A heading right below a number is its title.
  const titles = new Set(numbers.map(({ index }) => index + 1));
  const headings = [...lines.keys()].filter(index => isChapterHeading(lines[index]!.block) && !titles.has(index));
  const others = headings.filter(index => !isFrame(lines[index]!.text));
  const between = others.filter(index => index > first && index < last);
  const end = others.find(index => index > last);
  const prologue = headings.find(index => index < first && !others.includes(index));
  const ownLines = lines.slice(prologue ?? first, end);
  const own = lengthOf(ownLines);
  const page = lines.findLastIndex(({ startsPage }, index) => startsPage && index <= first);
  const isBelowTitle = others.some(index => index >= page && index < first);
  const isStory = isBelowTitle && !between.length && !end && own < pageLength * Math.min(20, 2 * numbers.length);
  if (isStory || ownLines.reduce((sum, line) => sum + verseIn(line), 0) > own / 3) return false;
  return own >= 0.75 * lengthOf(lines) && between.length <= numbers.length / 3 && !between.some(index => nameIn(lines[index]!.text));
}

/**
 * The names that only their looks tell, each atop a page, where such pages make up the book. Where most of them are short, they hold poems,
 * recipes or the days of a diary; where other lines look the same, they are no chapters' either.
 */
function titledChapters(lines: readonly Line[]): Name[] {
  // A part's name may stand above that of its first chapter.
  const isAbove = (index: number) => !!partIn(lines[index]!.text) && lines[index + 1]?.startsPage === false;
  const starts = lines.flatMap(({ startsPage }, index) => (startsPage ? index + Number(isAbove(index)) : []));
  // Headings on the title page don't count.
  if (lines.slice(starts[1]).some(({ block, text }) => isChapterHeading(block) && !isFrame(text))) return [];
  const pages = starts.map((index, turn): Name => ({ name: '', index, length: lengthOf(lines.slice(index + 1, starts[turn + 1])) }));
  const standOut = standingOut(lines);
  const titled = pages.filter(({ index }) => standOut[index]);
  const chapters = titled.filter(({ length }) => length > pageLength / 2);
  const alike = standOut.filter((isTitle, index) => isTitle && !standOut[index - 1]);
  if (chapters.length < 3 || chapters.length < (2 / 3) * alike.length || arePageNumbers(lines, chapters)) return [];
  const own = pages.filter(({ index }) => standOut[index] || isChapterHeading(lines[index]!.block));
  if (own.reduce((sum, { length }) => sum + length, 0) < 0.8 * lengthOf(lines)) return [];
  const [first, last] = [chapters[0]!.index, chapters.at(-1)!.index];
  // Above the first one stand title page, imprint and dedication, and below the last one "Ende".
  return titled.filter(({ index, length }) => index >= first && (index <= last || length >= shortestChapter));
}

const noTitle = /[.,;:]$|^[^\p{L}\d]*$|^\p{L}\)|^(?:impressum|inhalt)/iu;

/** Whether each line is a short one in bold or in the middle, as most of the text is not. */
function standingOut(lines: readonly Line[]): boolean[] {
  const text = lines.filter(line => line.text.length > 80);
  const isUnusual = (isSo: (block: ManuscriptBlock) => boolean) => text.filter(({ block }) => isSo(block)).length < text.length / 2;
  const looks = [isBold, isCentred].filter(isUnusual);
  return lines.map(({ block, text }) => {
    if (text.length > 60 || block.type !== 'paragraph' || block.within || noTitle.test(text) || partIn(text)) return false;
    return looks.some(isSo => isSo(block));
  });
}

const isCentred = ({ align }: ManuscriptBlock) => align === 'center';
const isBold = ({ runs = [] }: ManuscriptBlock) => runs.every(({ text, marks }) => marks.bold || !text.trim());

/** Headings are bold anyway, and set in by the book. */
function asHeading({ firstLineIndentMm: _, ...block }: ManuscriptBlock): ManuscriptBlock {
  const runs = block.runs!.map(({ text, marks: { bold, ...marks } }, index, all) => {
    const start = index ? text : text.trimStart();
    return { text: index < all.length - 1 ? start : start.trimEnd(), marks };
  });
  return { ...block, type: 'h1', runs: runs.filter(({ text }) => text) };
}

/**
 * The names of parts right above a typed chapter, perhaps with a title between them: else they would stand below the end of the chapter
 * before. What stands only above the first one, as "Band 1" does, is the whole book's.
 */
function partsAbove(lines: readonly Line[]): Pick<Name, 'index'>[] {
  const isText = (line?: Line) => line?.block.type === 'paragraph' && !line.block.within;
  const parts = lines.flatMap((line, index) => {
    const kind = isText(line) ? partIn(line.text) : undefined;
    if (!kind) return [];
    const [below, next] = [lines[index + 1], lines[index + 2]];
    const isTitled = isText(below) && below!.text.length <= 60 && !endsSentence(below!.text);
    const chapter = isTitled ? next : below;
    return chapter?.isTyped && (line.startsPage || !chapter.startsPage) ? { index, kind } : [];
  });
  const first = lines.findIndex(({ isTyped }) => isTyped);
  return parts.filter(({ kind }) => parts.some(other => other.kind === kind && other.index > first));
}

/** In letters. Below a longer one there are other chapters, which nothing tells. */
const longestPrologue = 10_000;

/** Whether a typed prologue or epilogue would be the only chapter. */
function hasOnlyFrame(lines: readonly Line[]): boolean {
  const below = lines.slice(1 + lines.findIndex(({ isTyped, text }) => isTyped && nameIn(text) === 'prolog'));
  const isOther = ({ block, text }: Line) => isChapterHeading(block) && !isFrame(text);
  return lengthOf(below) > longestPrologue && !below.some(isOther) && !lines.some(line => line.isTyped && isOther(line));
}

/**
 * Makes headings of the lines that name or count the chapters of a typed manuscript: of all or of none. A line that is none would begin a
 * new page in the printed book: in doubt it stays text.
 */
export function nameChapters(blocks: ManuscriptBlock[]): ManuscriptBlock[] {
  const lines = linesOf(blocks);
  const headings = new Map<ManuscriptBlock, ManuscriptBlock>();
  const makeHeadings = (names: readonly Pick<Name, 'index'>[]) => {
    for (const { index } of names) {
      const line = lines[index]!;
      const heading = asHeading(line.block);
      headings.set(line.block, heading);
      Object.assign(line, { block: heading, isTyped: true });
    }
  };
  makeHeadings(namedChapters(lines));
  makeHeadings([digitsIn, numeralIn, wordIn].flatMap(numberIn => numberedChapters(lines, numberIn)));
  makeHeadings(titledChapters(lines));
  if (!headings.size || hasOnlyFrame(lines)) return blocks;
  makeHeadings(partsAbove(lines));
  return blocks.map(block => headings.get(block) ?? block);
}
