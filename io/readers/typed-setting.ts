import {
  isChapterHeading,
  isEmptyBlock,
  isVerses,
  longestVerse,
  type ManuscriptBlock,
  mayEndParagraph,
  plainMarks,
  runsText,
  type TextRun,
  uid,
} from '../../core/model/published';

// What authors type where the book sets its text by itself.

/** A line of a paragraph: in a manuscript with line breaks in place of paragraphs each is one. */
interface Line {
  text: string;
  /** How many tabs, or else blanks, stand before it. */
  tabs: number;
  blanks: number;
}

function lineOf(text: string): Line {
  const indent = /^[^\S\n]*/.exec(text)![0];
  const tabs = indent.split('\t').length - 1;
  return { text, tabs, blanks: tabs ? 0 : indent.length };
}

const isPlain = ({ type, align, within }: ManuscriptBlock) => type === 'paragraph' && !within && !/center|right/.test(align ?? '');
const linesOf = (block: ManuscriptBlock) => (isPlain(block) ? runsText(block.runs) : '').split('\n').map(lineOf);
const isSetIn = ({ tabs, blanks }: Line) => tabs + blanks > 0;
/** Longer than a verse. */
const isLong = ({ text }: Line) => text.trim().length > longestVerse;
const isInCapitals = ({ text }: Line) => /^[^\p{Ll}]*\p{Lu}{2}[^\p{Ll}]*$/u.test(text);

/** The usual number among those that are none of them 0, but for exceptions. */
function usual(numbers: readonly number[]): number {
  const some = numbers.filter(Boolean).sort((a, b) => a - b);
  return some.length > numbers.length / 20 ? some[some.length >> 1]! : 0;
}

/**
 * Whether the paragraphs that are set in answer each other: above them stand names without an indent, of which each soon comes again behind
 * another one's. "Lieber Karl," begins a letter.
 */
function isPlay(lines: readonly Line[]): boolean {
  const written = lines.filter(({ text }) => text.trim());
  const isName = (line: Line, below?: Line) => !isSetIn(line) && !isLong(line) && /\p{L}/u.test(line.text) && !!below && isSetIn(below);
  const names = written.filter((line, index) => isName(line, written[index + 1]) && !/[,!]$/.test(line.text)).map(({ text }) => text);
  const answers = names.filter((name, turn) => name !== names[turn - 1] && names.slice(Math.max(0, turn - 5), turn).includes(name));
  return answers.length > written.filter(isSetIn).length / 3;
}

/**
 * How the first lines of most paragraphs are set in; null where they aren't, in long verses, and in plays and screenplays: there the indents tell
 * the speeches from the names, in capitals or not, above them.
 */
function usualIndent(lines: readonly Line[]): Omit<Line, 'text'> | null {
  const running = lines.filter(isLong);
  const setIn = running.filter(line => isSetIn(line) && mayEndParagraph(line.text));
  if (setIn.length <= running.length / 2) return null;
  const tabs = usual(setIn.map(line => line.tabs));
  const blanks = usual(setIn.map(line => line.blanks));
  const isScreenplay = lines.filter(isInCapitals).length > lines.filter(isSetIn).length / 3;
  return isScreenplay || isPlay(lines) ? null : { tabs, blanks };
}

/** Whether these are the lines of a stanza, which may step in by turns. */
const isStanza = (lines: readonly Line[]) => lines.length > 1 && !lines.some(isLong);

/** The runs of each line. */
function runsByLine(runs: readonly TextRun[] = []): TextRun[][] {
  const lines: TextRun[][] = [[]];
  for (const run of runs) {
    for (const [turn, text] of run.text.split('\n').entries()) {
      if (turn) lines.push([]);
      if (text) lines.at(-1)!.push({ ...run, text });
    }
  }
  return lines;
}

/**
 * Takes away the tabs or blanks by which an author has set in her first lines: the book sets them in itself. What goes beyond them stays, and so
 * do the lines of a stanza.
 * After a line break they have begun a paragraph, and do so here; so does an empty line.
 */
export function dropTypedIndents(blocks: ManuscriptBlock[]): ManuscriptBlock[] {
  const linesIn = blocks.map(linesOf);
  const indent = usualIndent(linesIn.flat());
  if (!indent) return blocks;
  const { tabs, blanks } = indent;
  // A blank more or less is the same indent.
  const typed = [tabs && `(?: *\\t){1,${tabs}}(?: {1,2}(?! ))?`, blanks && ` {1,${blanks + 2}}(?!\\s)| {${blanks}}`].filter(Boolean);
  const pattern = new RegExp(`^(?:${typed.join('|')})`.replaceAll(' ', '[^\\S\\t\\n]'));
  return blocks.flatMap((block, place) => {
    const texts = linesIn[place]!;
    const isTyped = texts.map(line => pattern.test(line.text) && !isStanza(texts));
    if (!isTyped.includes(true)) return block;
    const isEmpty = (index: number) => !texts[index]!.text.trim();
    const paragraphs: TextRun[][] = [];
    for (const [index, runs] of runsByLine(block.runs).entries()) {
      if (isTyped[index]) runs[0] = { ...runs[0]!, text: runs[0]!.text.replace(pattern, '') };
      if (!index || isTyped[index] || isEmpty(index) || isEmpty(index - 1)) paragraphs.push(runs);
      else paragraphs.at(-1)!.push({ text: '\n', marks: plainMarks }, ...runs);
    }
    const { pageBreakBefore, ...further } = block;
    return paragraphs.map((runs, turn) => ({ ...(turn ? { ...further, id: uid() } : block), runs: runs.filter(({ text }) => text) }));
  });
}

/** Whether a run is a gap, and not the room within underlined words. */
function isGap({ text, marks }: TextRun, index: number, runs: readonly TextRun[]): boolean {
  const isInWords = !!runs[index - 1]?.marks.underline && !!runs[index + 1]?.marks.underline;
  return !!marks.underline && text.includes('\t') && !text.trim() && !isInWords;
}

function drawGap(run: TextRun, index: number, runs: readonly TextRun[]): TextRun {
  if (!isGap(run, index, runs)) return run;
  const { underline: _, ...marks } = run.marks;
  return { text: run.text.replaceAll('\t', '______').replaceAll(' ', '_'), marks };
}

/** Makes the gaps to fill in of a workbook of underlined tabs: browsers draw no line below these, and an e-book has none. */
export const drawGaps = (blocks: ManuscriptBlock[]) =>
  blocks.map(block => (block.runs?.some(isGap) ? { ...block, runs: block.runs.map(drawGap) } : block));

/** An empty line in the style of a title is an empty line, and begins no chapter. */
export const dropEmptyHeadings = (blocks: ManuscriptBlock[]): ManuscriptBlock[] =>
  blocks.map(block => (isChapterHeading(block) && isEmptyBlock(block) ? { ...block, type: 'paragraph' } : block));

/**
 * Word processors set a distance between the stanzas of a poem, and text files have an empty line there; the book's paragraphs have neither. Only in
 * a book of poems: elsewhere, as in a play, verses stand among other text.
 */
export function partStanzas(blocks: ManuscriptBlock[]): ManuscriptBlock[] {
  const texts = blocks.map(({ type, within, runs }) => (type === 'paragraph' && !within ? runsText(runs).trim() : ''));
  /** How many of a paragraph and the one right above it are verses. */
  const verses = texts.map((text, index) => (text && texts[index - 1] ? [texts[index - 1]!, text].filter(isVerses).length : null));
  const neighbours = verses.filter(count => count !== null);
  if (neighbours.filter(count => count === 2).length <= neighbours.length / 3) return blocks;
  return blocks.flatMap((block, index) => (verses[index] ? [{ id: uid(), type: 'paragraph', runs: [] }, block] : block));
}
