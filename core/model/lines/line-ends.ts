import { sentenceEnd } from '../../../lib/text';

const ending = new RegExp(`(?:${sentenceEnd}|["“”«»‹›‘])$`);
/** Whether a text ends as a sentence does, or what somebody says. A title, a name or a date doesn't, nor a verse with a comma. */
export const endsSentence = (text = '') => ending.test(text.trimEnd());

/** Whether a line of running text may be the last one of its paragraph. In a play "ANNA (leise)" is one of its own. */
export const mayEndParagraph = (line: string) => endsSentence(line) || /[:;)\]*]$/.test(line.trimEnd());

/** After these a hyphen stands for the rest of its word: "Hin- und Rückweg". */
const conjunction = /^(und|oder|sowie|bzw\.|beziehungsweise|&)(\s|$)/;

/**
 * A line as it stands before the next one in their paragraph: with a blank behind it, or without the hyphen that divides its last word.
 * The hyphen of "Ost-West" or "1914-1918" stays, and each one where no words are divided. In the text of a PDF the signs \ue000 and
 * \ue001 stand around emphasis.
 */
export function withoutLineEnd(line: string, next: string, dividesWords = true): string {
  const [end = '', hyphen = ''] = /(?<=[^\s-])(\u00ad[-\u2010]?|[-\u2010])\ue001?$/.exec(line.slice(-5)) ?? [];
  const word = next.replace(/^\ue000/, '');
  const isSoft = hyphen.startsWith('\u00ad');
  if (!hyphen || (!isSoft && conjunction.test(word))) return `${line} `;
  return isSoft || (dividesWords && /^\p{Ll}/u.test(word)) ? line.slice(0, -end.length) + end.slice(hyphen.length) : line;
}

/** How points begin in mails and text files. A line of running text may begin so, too, but not below a point. */
const listSign = /^\s*(?:[–—*-]|\d+[.)])\s/;
const bullet = /^\s*•/;
/** Quotations in a mail, headings of Markdown, rules, and rows of a table. */
const ownLine = /^\s*[>#|]|^\s*(?:[-–—_=*~+]\s*){3,}$|[^\s.!?:;,»«“”"] {2,}\S|\S\t|\|/;
const indentOf = (line: string) => /^\s*/.exec(line)![0].length;

const beginsSmall = /^\P{L}*\p{Ll}/mu;

interface LineEnd {
  line: string;
  next: string;
  /** How wide the line would have become with the next one's first word. */
  needed: number;
}

function lineEnds(paragraph: string): LineEnd[] {
  const lines = paragraph.split('\n');
  return lines.slice(1).map((next, index) => {
    const line = lines[index]!;
    return { line, next, needed: line.trimEnd().length + 1 + /\S+|$/.exec(next)![0].length };
  });
}

/**
 * The width at which a program has broken most lines; undefined when they end for other reasons. Where its letters had different widths,
 * not all lines come near the longest; a poem alone may look the same. `lastLines` are those of the paragraphs, which end anywhere: only
 * in stanzas are they as long as the others.
 */
function brokenWidth(ends: readonly LineEnd[], lastLines: readonly string[]): number | undefined {
  const lengths = ends.map(({ line }) => line.length).sort((a, b) => a - b);
  const longest = lengths[Math.floor(0.98 * lengths.length)] ?? 0;
  // All lines of a poem may begin with a capital letter, but not those of running text.
  const isVerse = !ends.some(({ next }) => beginsSmall.test(next));
  if (longest < 50 || ends.length < 10 || isVerse) return undefined;
  const full = ends.filter(({ needed }) => needed > 0.9 * longest);
  const hasParagraphs = lastLines.length > 2;
  const areStanzas = hasParagraphs && lastLines.filter(line => line.trimEnd().length > 0.85 * longest).length > lastLines.length / 2;
  if (full.length < ends.length / 2 || areStanzas) return undefined;
  const isExact = full.filter(({ needed }) => needed > longest).length > 0.8 * full.length;
  return isExact ? longest : hasParagraphs ? 0.9 * longest : undefined;
}

/**
 * Whether words are divided at line ends, if only in a letter within a novel. Programs that divide none may end a line behind an author's own
 * hyphen, which is rarer: "blau-weiß".
 */
function hasDividedWords(ends: readonly LineEnd[]): boolean {
  const divided = ends.filter(({ line, next }) => {
    const word = next.trimStart();
    return /\p{L}[-\u2010]\s*$/u.test(line) && /^\p{Ll}/u.test(word) && !conjunction.test(word);
  });
  return divided.length > ends.length / 500;
}

/**
 * Joins the lines that a program has broken at a fixed width, in a text with empty lines between its paragraphs. Verse ends earlier and
 * keeps its lines; so does all else that begins a line of its own.
 */
export function joinBrokenLines(text: string, knownWidth?: number): string {
  const paragraphsAndGaps = text.split(/(\n{2,})/);
  const ends = paragraphsAndGaps.map((part, index) => (index % 2 ? [] : lineEnds(part)));
  const lastLines = ends.flatMap(each => each.at(-1)?.next ?? []);
  const width = knownWidth ?? brokenWidth(ends.flat(), lastLines);
  if (!width) return text;
  const dividesWords = hasDividedWords(ends.flat());
  return paragraphsAndGaps.map((part, index) => joinLines(part, ends[index]!, width, dividesWords)).join('');
}

const isSmall = (text: string) => /^\p{Ll}/u.test(text);

/**
 * Joins the lines of a printed page, whose letters have different widths: those that nearly fill it go on in the next one. The passage may
 * begin within a line. A poem keeps its lines when all are short or begin with a capital letter.
 */
export function joinPrintedLines(text: string): string {
  const lines = text.split('\n');
  const longest = Math.max(...lines.map(({ length }) => length));
  if ((lines.length > 2 && longest < 40) || (lines.length > 3 && !lines.slice(1).some(isSmall))) return text;
  const [first = '', ...rest] = joinBrokenLines(text, 0.85 * longest).split('\n');
  // Who copies two lines wants a sentence far more often than two verses.
  const isCut = lines.length === 2 || (isSmall(first) && !mayEndParagraph(first));
  const goesOn = (line: string, index: number) => isSmall(line) || (isCut && !index);
  return rest.reduce((before, line, index) => (goesOn(line, index) ? withoutLineEnd(before, line) + line : `${before}\n${line}`), first);
}

function joinLines(paragraph: string, ends: readonly LineEnd[], width: number, dividesWords: boolean): string {
  const isVerse = !beginsSmall.test(paragraph);
  const full = ends.filter(({ needed }) => needed > width);
  if (!full.length || full.length < (isVerse ? 1 : 0.5) * ends.length) return paragraph;
  let isItem = listSign.test(paragraph);
  let text = '';
  let start = ends[0]!.line;
  for (const { line, next, needed } of ends) {
    const isPoint = bullet.test(next) || (isItem && listSign.test(next));
    const isOwn = isPoint || ownLine.test(line) || ownLine.test(next) || indentOf(next) > indentOf(line);
    // Some programs break one line a little earlier than the next. A small letter below it tells that more surely.
    const goesOn = !isOwn && needed > (isSmall(next) ? 0.85 : 0.95) * width;
    text += goesOn ? withoutLineEnd(start.trimEnd(), next.trimStart(), dividesWords) : `${start}\n`;
    start = goesOn ? next.trimStart() : next;
    if (!goesOn) isItem = listSign.test(next);
  }
  return text + start;
}
