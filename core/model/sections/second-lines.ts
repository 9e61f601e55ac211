import type { FrontBlock } from '../pages/front-pages';

interface Heading {
  /** 1 to 3. */
  readonly level: number;
  readonly text: string;
  /** Whether the document from which it comes has it on its title page. */
  readonly isTitleLine?: boolean;
}

/** How books count their chapters and parts in words, for regular expressions. */
export const countedChapter = String.raw`[ck]apitel (?:\d+|[ivxl]+|\p{L}+)|(?:\d+\.|[ivxl]+\.|\p{L}+tes|das \p{L}+te) [ck]apitel`;
export const countedPart = String.raw`(?:\d+\.|[ivxl]+\.|\p{L}+te[rs]) (?:th?eil|band|buch|akt)|(?:th?eil|band|buch|akt) (?:\d+|[ivxl]+|eins|zwei|drei|vier|fünf)`;
const frame = 'impressum|widmung|prolog|epilog|vorwort|nachwort|danksagung|anhang|glossar';
const chapterAlone = new RegExp(`^(?:${countedChapter}|prolog|epilog)$`, 'iu');
const ownPlace = new RegExp(`^(?:${countedChapter}|${countedPart}|${frame})(?![\\p{L}\\d])`, 'iu');
const leadingNumber = /^(?:\d+(?!\p{L})|[IVXL]+(?=$|[.:)]| [–—-]))/u;
const time =
  /^(?:[\d.]*\d{4}|\d+\. ?(?:Januar|Jänner|Februar|März|April|Mai|Juni|Juli|August|September|Oktober|November|Dezember)|[\d.:]+ (?:Uhr|Minuten|Stunden|Tage|Wochen|Monate|Jahre))(?![\p{L}\d])/u;

/** Whether a number is the beginning of a name: "3. Mai", "12.30 Uhr", "1945". */
export const beginsWithTime = (text: string) => time.test(text);

/** Whether a heading says itself which place it has in the book. */
export const isNumbered = (text: string) => ownPlace.test(text) || (leadingNumber.test(text) && !beginsWithTime(text));

/** Without what frames a title: "3." and "– 3 –" are numbers. */
const bareText = (text: string) => text.replace(/^[^\p{L}\d]+|[^\p{L}\d]+$/gu, '').replace(/\s+/g, ' ');

const isNumber = (text: string) => /^(?:\d+|[IVXL]+)$/.test(text);

/**
 * The headings that go on with what stands right above them: a chapter's name below its number, the subtitle of a book or part, which has no text
 * of its own, and the title lines of an imported document. Empty lines between the two don't matter; `kindOf` is only asked for what stands
 * right below a heading.
 */
export function secondLines<Block>(
  blocks: readonly Block[],
  headingOf: (block: Block) => Heading | null,
  kindOf: (block: Block) => FrontBlock,
): Set<Block> {
  const headings: (Heading & { block: Block; below?: FrontBlock })[] = [];
  for (const block of blocks) {
    const heading = headingOf(block);
    const above = headings.at(-1);
    if (above && !above.below) {
      const kind = heading ? 'heading' : kindOf(block);
      if (kind !== 'blank') above.below = kind;
    }
    if (heading) headings.push({ ...heading, text: bareText(heading.text), block });
  }
  /** Whether a heading stands right below another one and doesn't count as that does. */
  const isName = (place: number) => {
    const above = headings[place - 1];
    const text = headings[place]?.text;
    return above?.below === 'heading' && !!text && !isNumbered(text) && !(isNumber(text) && isNumber(above.text));
  };
  // A number alone is a part's where most of them have several chapters below.
  const belowNames = headings.flatMap(({ text }, place) => {
    if (!isNumber(text) || !isName(place + 1)) return [];
    // Its own subheadings tell nothing of a chapter.
    const next = headings.find(({ level }, index) => index > place + 1 && level <= headings[place + 1]!.level);
    return [next?.text];
  });
  const arePartNumbers = belowNames.filter(text => text && !isNumber(text) && !isNumbered(text)).length > belowNames.length / 2;
  const hasNoText = (below?: FrontBlock) => below === 'heading' || below === 'break';
  const isSecond = ({ level, isTitleLine, below }: (typeof headings)[0], place: number) => {
    // A copy of the title further on is a chapter.
    if (isTitleLine) return headings.slice(0, place).every(above => above.isTitleLine);
    if (!isName(place)) return false;
    const above = headings[place - 1]!;
    const isBelowNumber = chapterAlone.test(above.text) || (isNumber(above.text) && !arePartNumbers);
    // One of several chapters has text above the next one, be it below headings of its own.
    const next = headings.findIndex((other, index) => index > place && other.level <= level);
    const isChapter = headings[next]?.level === level && !hasNoText(headings[next - 1]!.below);
    return isBelowNumber || (level > above.level && hasNoText(below) && !isChapter);
  };
  return new Set(headings.filter(isSecond).map(({ block }) => block));
}
