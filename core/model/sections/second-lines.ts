import { isEmptyLine } from '../lines/empty-lines';
import { endsSentence } from '../lines/line-ends';
import { longestVerse } from '../lines/verses';

interface Heading {
  /** 1 to 3. */
  readonly level: number;
  readonly text: string;
  /** Whether the document from which it comes has it on its title page. */
  readonly isTitleLine?: boolean;
}

const chapter = String.raw`[ck]apitel (?:\d+|[ivxl]+|\p{L}+)|(?:\d+\.|[ivxl]+\.|\p{L}+tes|das \p{L}+te) [ck]apitel`;
const part = String.raw`(?:\d+\.|[ivxl]+\.|\p{L}+te[rs]) (?:teil|band|buch|akt)|(?:teil|band|buch|akt) (?:\d+|[ivxl]+|eins|zwei|drei|vier|fünf)`;
const frame = 'prolog|epilog|vorwort|nachwort|danksagung|anhang|glossar';
const chapterAlone = new RegExp(`^(?:${chapter}|prolog|epilog)$`, 'iu');
const ownPlace = new RegExp(`^(?:${chapter}|${part}|${frame})(?![\\p{L}\\d])`, 'iu');
const leadingNumber = /^(?:\d+(?!\p{L})|[IVXL]+(?=$|[.:)]| [–—-]))/u;
const time =
  /^(?:[\d.]*\d{4}|\d+\. ?(?:Januar|Jänner|Februar|März|April|Mai|Juni|Juli|August|September|Oktober|November|Dezember)|[\d.:]+ (?:Uhr|Minuten|Stunden|Tage|Wochen|Monate|Jahre))(?![\p{L}\d])/u;

/** Whether a number is the beginning of a name: "3. Mai", "12.30 Uhr", "1945". */
export const beginsWithTime = (text: string) => time.test(text);

/** Whether a heading says itself which place it has in the book. */
const isNumbered = (text: string) => ownPlace.test(text) || (leadingNumber.test(text) && !beginsWithTime(text));

/** Without what frames a title: "3." and "– 3 –" are numbers. */
const bareText = (text: string) => text.replace(/^[^\p{L}\d]+|[^\p{L}\d]+$/gu, '').replace(/\s+/g, ' ');

const isNumber = (text: string) => /^(?:\d+|[IVXL]+)$/.test(text);

/** The text of a top-level element, "" for an empty line; null where a page ends or a picture stands. */
export function textOfLine(element: Element): string | null {
  if (isEmptyLine(element)) return '';
  const endsPage = element.matches('[data-manual-page-break], [data-intentional-blank], p[data-tk-page-break-before="1"]');
  return (!endsPage && element.textContent!.trim()) || null;
}

/** In lines. A poem on the first page is longer. */
const longestTitlePage = 6;

/**
 * The headings below the first line of the title page that an author has set by hand: a few short lines up to a page break or to the first chapter,
 * which has a level of its own or text below it.
 */
function belowFirstLine<Block>(
  blocks: readonly Block[],
  headingOf: (block: Block) => Heading | null,
  textOf: (block: Block) => string | null,
): Block[] {
  const lines: { block: Block; level?: number }[] = [];
  const headingsUpTo = (end?: number) => lines.slice(1, end).flatMap(({ block, level }) => (level ? [block] : []));
  for (const block of blocks) {
    const text = textOf(block);
    const level = headingOf(block)?.level;
    if (text === '') continue;
    if (text === null || (level && lines.some(line => line.level === level))) return headingsUpTo();
    if (!level && (text.length > longestVerse || endsSentence(text))) return headingsUpTo(lines.findLastIndex(line => line.level));
    if (lines.push({ block, level }) > longestTitlePage) break;
  }
  return [];
}

/**
 * The headings that go on with what stands right above them: a chapter's name below its number, the subtitle of a book or part, which has no text
 * of its own, and the lines of a title page. Empty lines between the two don't matter. `textOf` is only asked for the first blocks and what stands right
 * below a heading; see `textOfLine`.
 */
export function secondLines<Block>(
  blocks: readonly Block[],
  headingOf: (block: Block) => Heading | null,
  textOf: (block: Block) => string | null,
): Set<Block> {
  const headings: (Heading & { block: Block; isBelowHeading: boolean })[] = [];
  let isBelowHeading = false;
  for (const block of blocks) {
    const heading = headingOf(block);
    if (heading) headings.push({ ...heading, text: bareText(heading.text), block, isBelowHeading });
    isBelowHeading = !!heading || (isBelowHeading && textOf(block) === '');
  }
  /** Whether a heading stands right below another one and doesn't count as that does. */
  const isName = (place: number) => {
    const { text, isBelowHeading } = headings[place] ?? { text: '' };
    return !!isBelowHeading && !!text && !isNumbered(text) && !(isNumber(text) && isNumber(headings[place - 1]!.text));
  };
  // A number alone is a part's where most of them have several chapters below.
  const belowNames = headings.flatMap(({ text }, place) => (isNumber(text) && isName(place + 1) ? [headings[place + 2]?.text] : []));
  const arePartNumbers = belowNames.filter(text => text && !isNumber(text) && !isNumbered(text)).length > belowNames.length / 2;
  const onTitlePage = belowFirstLine(blocks, headingOf, textOf);
  const isSecond = ({ block, text, level, isTitleLine }: (typeof headings)[0], place: number) => {
    // A copy of the title further on is a chapter.
    if (isTitleLine) return headings.slice(0, place).every(above => above.isTitleLine);
    if (onTitlePage.includes(block) && !isNumbered(text)) return true;
    if (!isName(place)) return false;
    const above = headings[place - 1]!;
    const isBelowNumber = chapterAlone.test(above.text) || (isNumber(above.text) && !arePartNumbers);
    return isBelowNumber || (level > above.level && !!headings[place + 1]?.isBelowHeading);
  };
  return new Set(headings.filter(isSecond).map(({ block }) => block));
}
