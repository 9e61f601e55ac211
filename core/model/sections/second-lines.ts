import { endsSentence } from '../lines/line-ends';

interface Heading {
  /** 1 to 3. */
  readonly level: number;
  readonly text: string;
  /** Whether the document from which it comes has it on its title page. */
  readonly isTitleLine?: boolean;
}

/** What stands between headings. A `line` is a short text that ends no sentence. */
type Kind = 'blank' | 'break' | 'name' | 'genre' | 'line' | 'text';

const personsName =
  /^(?:(?:(?:erzählt|geschrieben|gesammelt|zusammengestellt|herausgegeben) )?[Vv]on )?\p{Lu}[\p{L}.’'-]*(?: (?:(?:von|van|de|der|zu|und) )*\p{Lu}[\p{L}.’'-]*){1,4}$/u;
/** "Chronik", "Erinnerungen" and "Tagebuch einer Reise" may be a chapter or a story as well. */
const genre =
  /(?:roman|krimi|thriller|novellen?|erzählung(?:en)?|geschichten?|märchen|gedichte|lyrik|biogra(?:f|ph)ie|kochbuch|familienchronik|chronik einer familie)(?!\p{L})/iu;

/** What a text may be on a title page: the author's name, the kind of book ("Ein Küstenroman"), another line, or none of these. */
export function kindOfText(content: string | null): Kind {
  const text = content?.trim() ?? '';
  if (!/^.{1,60}$/.test(text) || endsSentence(text)) return 'text';
  return genre.test(text) ? 'genre' : personsName.test(text) ? 'name' : 'line';
}

/**
 * The headings that are the second line of the one right above them: a chapter's name below its number, and the subtitle of a book or
 * part. Empty lines between the two don't matter. On a title page with the author's name they go on with her name as well. `kindOf` is only
 * asked for the book's first blocks and those right below a heading.
 */
export function secondLines<Block>(
  blocks: readonly Block[],
  headingOf: (block: Block) => Heading | null,
  kindOf: (block: Block) => Kind,
): Set<Block> {
  const found = blocks.flatMap((block, index) => {
    const heading = headingOf(block);
    return heading ? [{ ...heading, block, index, text: bareText(heading.text) }] : [];
  });
  const headings = found.map((heading, turn) => {
    let below: Line['below'] = 'heading';
    for (let index = heading.index + 1; below !== 'text' && index < (found[turn + 1]?.index ?? blocks.length); index++) {
      const kind = kindOf(blocks[index]!);
      if (kind !== 'blank') below = kind === 'break' ? kind : 'text';
    }
    return { ...heading, below };
  });
  const isSecond = whichAreSecond(headings);
  const onTitlePage = belowFirstLine(blocks, headings, kindOf);
  // A copy of the title further on is a heading as others are.
  const titleEnd = headings.find(({ isTitleLine }) => !isTitleLine)?.index ?? blocks.length;
  const isJoined = ({ block, index }: (typeof headings)[0], turn: number) =>
    isSecond[turn] || index < titleEnd || onTitlePage.includes(block);
  return new Set(headings.filter(isJoined).map(({ block }) => block));
}

/**
 * The headings below the first line of a title page, which has the author's name and, below the title, the kind of book. A name alone stands
 * above poems, below dedications and beside recipes, too.
 */
function belowFirstLine<Block>(
  blocks: readonly Block[],
  headings: readonly (Heading & { block: Block })[],
  kindOf: (block: Block) => Kind,
): Block[] {
  const below: Block[] = [];
  const kinds: Kind[] = [];
  const isWhole = () => kinds.includes('name') && kinds.includes('genre');
  // The title itself may be "Deichgeschichten".
  const kindOfHeading = (turn: number) => (turn && kindOfText(headings[turn]!.text) === 'genre' ? 'genre' : 'line');
  let turn = 0;
  for (const block of blocks) {
    const isHeading = block === headings[turn]?.block;
    const kind = isHeading ? kindOfHeading(turn++) : kindOf(block);
    if (kind === 'break' || (isHeading && isWhole())) break;
    if (kind === 'text' || kinds.length > 12) return [];
    if (isHeading && kinds.length) below.push(block);
    if (kind !== 'blank') kinds.push(kind);
  }
  return isWhole() ? below : [];
}

interface Line extends Heading {
  /** What follows it, empty lines aside. */
  readonly below: 'heading' | 'break' | 'text';
}

/** Without what frames a title: "3." and "– 3 –" are numbers. */
const bareText = (text: string) => text.replace(/^[^\p{L}\d]+|[^\p{L}\d]+$/gu, '').replace(/\s+/g, ' ');

const isNumber = (text: string) => /^(?:\d+|[IVXL]+)$/.test(text);
const chapter = String.raw`kapitel (?:\d+|[ivxl]+|\p{L}+)|(?:\d+\.|[ivxl]+\.|\p{L}+tes|das \p{L}+te) kapitel`;
const chapterNumber = new RegExp(`^(?:${chapter})$`, 'iu');

const part = String.raw`(?:\d+\.|[ivxl]+\.|\p{L}+te[rs]) (?:teil|band|buch|akt)|(?:teil|band|buch|akt) (?:\d+|[ivxl]+|eins|zwei|drei|vier|fünf)`;
const frame = 'prolog|epilog|vorwort|nachwort|danksagung|anhang|glossar';
const frameAlone = /^(?:prolog|epilog)$/i;
const ownPlace = new RegExp(`^(?:${chapter}|${part}|${frame})(?![\\p{L}\\d])`, 'iu');
const leadingNumber = /^(?:\d+(?!\p{L})|[IVXL]+(?=$|[.:)]| [–—-]))/u;
const time =
  /^(?:[\d.]*\d{4}|\d+\. ?(?:Januar|Jänner|Februar|März|April|Mai|Juni|Juli|August|September|Oktober|November|Dezember)|[\d.:]+ (?:Uhr|Minuten|Stunden|Tage|Wochen|Monate|Jahre))(?![\p{L}\d])/u;

/** Whether a number is the beginning of a name: "3. Mai", "12.30 Uhr", "1945". */
export const beginsWithTime = (text: string) => time.test(text);

/** Whether a heading says itself which place it has in the book. */
const isNumbered = (text: string) => ownPlace.test(text) || (leadingNumber.test(text) && !beginsWithTime(text));

function whichAreSecond(headings: readonly Line[]): boolean[] {
  const isSecond = headings.map(() => false);
  const parts = levelsOfParts(headings);
  const isChapterNumber = ({ text, level }: Line) => chapterNumber.test(text) || (isNumber(text) && !parts.has(level));
  // From the end on, since a subtitle may have a second line itself.
  for (let place = headings.length - 1; place > 0; place--) {
    const above = headings[place - 1]!;
    const heading = headings[place]!;
    if (above.below !== 'heading' || !heading.text || isNumbered(heading.text)) continue;
    if (isNumber(heading.text) && !chapterNumber.test(above.text)) continue;
    let last = place;
    while (isSecond[last + 1]) last++;
    const next = headings[last + 1];
    const isWritten = headings[last]!.below === 'text';
    if (isChapterNumber(above)) {
      isSecond[place] = isWritten || !next || (next.level <= heading.level && isNumbered(next.text));
    } else if (!isWritten && heading.level > above.level && next && next.level <= heading.level) {
      // In an outline it is a chapter that has yet to be written, as others are. The last one may be just begun.
      const isUnwritten = (each: Line, at: number) =>
        at > last && !isSecond[at] && each.level === heading.level && each.below !== 'text' && !isNumbered(each.text);
      isSecond[place] = isNumbered(next.text) || (next.below === 'text' && !headings.slice(0, -1).some(isUnwritten));
    }
  }
  // Where chapters have a name below their number, so have the prologue and the epilogue.
  if (!headings.some((heading, place) => isSecond[place + 1] && isChapterNumber(heading))) return isSecond;
  return headings.map((heading, place) => {
    const above = headings[place - 1];
    const isBelowFrame = above?.below === 'heading' && frameAlone.test(above.text) && heading.below === 'text';
    return isSecond[place]! || (isBelowFrame && !isNumbered(heading.text));
  });
}

/**
 * The levels on which a number alone ("1945", "II") is no chapter's, but has several chapters below it. Most of them decide, for a letter
 * or an interlude may follow a single chapter; a year is no chapter's number.
 */
function levelsOfParts(headings: readonly Line[]): Set<number> {
  const votes = new Map<number, number>();
  headings.forEach((number, place) => {
    const first = headings[place + 1];
    if (!isNumber(number.text) || number.below !== 'heading' || !first || isNumbered(first.text) || isNumber(first.text)) return;
    const rest = headings.slice(place + 2);
    const isEnd = ({ text, level }: Line) => level < first.level || (level === number.level && isNumber(text));
    const end = rest.findIndex(isEnd);
    const before = votes.get(number.level);
    // What follows the last chapter may be thanks and notes.
    if (end < 0 && first.level === number.level && before !== undefined) return;
    const others = rest.slice(0, end < 0 ? undefined : end).filter(({ text, level }) => level === first.level && !isNumbered(text));
    const vote = /^\d{4}$/.test(number.text) ? Number.POSITIVE_INFINITY : 1;
    votes.set(number.level, (before ?? 0) + (others.length ? vote : -1));
  });
  return new Set([...votes].filter(([, sum]) => sum >= 0).map(([level]) => level));
}
