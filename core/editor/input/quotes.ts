import type { Node, ResolvedPos } from 'prosemirror-model';
import { runsText } from '../../model/published';

/** Quotation marks as they open and close, then the ones inside them. */
type Quotes = readonly [opening: string, closing: string, inner: string, innerEnd: string];

export const german: Quotes = ['„', '“', '‚', '‘'];
const known: Quotes[] = [german, ['»', '«', '›', '‹'], ['«', '»', '‹', '›'], ['“', '”', '‘', '’']];
const openingMark = /(?<=^|[\s([{<])[„»«“](?=\S)/gm;

const beginningWith = (mark: string | undefined) => known.find(([opening]) => opening === mark);

/** The quotation marks that a text uses most; undefined when it has none. */
export function quotesIn(text: string): Quotes | undefined {
  const opened = text.match(openingMark) ?? [];
  const often = ([opening]: Quotes) => opened.filter(mark => mark === opening).length;
  return opened.length ? known.toSorted((one, other) => often(other) - often(one))[0] : undefined;
}

/** The marks of the quotation that hasn't ended in this text: „Sie las «Le Monde» */
function openIn(text: string): Quotes | undefined {
  const isOpen = ({ 0: mark, index }: RegExpExecArray) =>
    // Behind a blank the same sign opens another one.
    !new RegExp(`\\S${beginningWith(mark)![1]}`).test(text.slice(index + 1));
  return beginningWith([...text.matchAll(openingMark)].findLast(isOpen)?.[0]);
}

/** The sign for a straight quote that is typed between these two parts of a paragraph, in a book with these marks. */
export function quoteFor(typed: string, before: string, after: string, quotes: Quotes): string {
  const last = before.at(-1) ?? ' ';
  const opens = /[\s([{<]/.test(last);
  const [outer, , inner, innerEnd] = quotes;
  if (typed === '"') {
    if (opens || last === inner) return outer;
    // What is open may have been written in another way.
    const open = openIn(before);
    // A speech also begins where its blank was forgotten: Er rief:„Halt!“
    return last === ':' && !open ? outer : (open ?? quotes)[1];
  }
  if (opens || last === outer) return inner;
  const isOpen = before.lastIndexOf(inner) > before.lastIndexOf(innerEnd);
  return isOpen && !/^\p{L}/u.test(after) ? innerEnd : '’';
}

/** Where inner quotations begin in the last speech of this text and never end. */
export function unendedIn(text: string, [outer, , inner, innerEnd]: Quotes): number[] {
  const unended = new RegExp(`${inner}(?=[^${inner}${innerEnd}]*(?:${inner}|$))`, 'g');
  return [...text.matchAll(unended)].map(({ index }) => index).filter(index => index > text.lastIndexOf(outer));
}

/** Words that have lost their first letters, and a year its century, with the sign behind them: ’s ist gut, ’ne Last, Sommer ’89 */
const clipped = '(?:(?:[sSnNm]|[Nn]e[mnrs]?)\\s|\\d\\d(?:er)?[\\s.,;:!?)-])';
const beginsClipped = new RegExp(clipped, 'uy');
/** An opening quote that has turned out to be an apostrophe, with the typed sign that tells. */
export const clippedAfterAll = new RegExp(`[‚›‹‘]${clipped}$`, 'u');

/** The rest of a text in which an inner quotation ends. */
const endsInside = /\S'(?!\p{L})/u;

/** A straight mark that is no quotation mark: one of a measure (27", 5'11") stays, and a clipped word has an apostrophe. */
function otherSign(mark: string, before: string, after: string, [opening, closing]: Quotes): string | null {
  const isInSpeech = before.lastIndexOf(opening) > before.lastIndexOf(closing);
  if (/\d$/.test(before) && !isInSpeech) return mark;
  if (mark !== "'" || !/(?:^|[\s([{<„»«“])$/.test(before)) return null;
  beginsClipped.lastIndex = before.length;
  const rest = isInSpeech ? after.split(/["“”«»]/, 1)[0]! : after;
  return beginsClipped.test(before + after) || !endsInside.test(rest) ? '’' : null;
}

/** So many characters around a mark tell what it is. */
const inSight = 2000;

/** Text that was written elsewhere, with these marks in place of straight ones, as if it were typed behind `before`. No sign moves. */
export function withQuotes(text: string, quotes: Quotes, before = ''): string {
  let line = before;
  let at = 0;
  const pieces = text.split(/(["'])/).map(piece => {
    at += piece.length;
    if (!/^["']$/.test(piece)) {
      // A model sets stars around what it stresses.
      line = (line + piece.replace(/[*_]+$/, '')).slice(-inSight);
      return piece;
    }
    const after = text.slice(at, at + inSight);
    const written = otherSign(piece, line, after, quotes) ?? quoteFor(piece, line, after, quotes);
    line += written;
    return written;
  });
  return pieces.join('');
}

/** The same for the outer marks of a language model, which may have a kind of its own. */
function inOuterQuotes(text: string, [opening, closing]: Quotes): string {
  const own = quotesIn(text);
  return own ? text.replace(/[„“”»«]/g, mark => (mark === own[0] ? opening : mark === own[1] || mark === '”' ? closing : mark)) : text;
}

/** How far from a place the book's own signs are looked for, in characters and then in paragraphs of the manuscript. */
const near = { characters: 20_000, blocks: 400 };

/** What was read from a book. It stays until the next save, and a cover and the first speeches of a chapter ask many times. */
const readInBook = new WeakMap<object, Map<unknown, unknown>>();

function findInBook<Sign>(find: (text: string) => Sign | undefined): Sign | undefined {
  const book = window.ManuscriptCore?.getState();
  if (!book) return;
  const read = readInBook.get(book) ?? new Map<unknown, unknown>();
  readInBook.set(book, read);
  if (!read.has(find)) {
    const blocks = book.blocks.slice(0, near.blocks);
    read.set(find, find(blocks.map(({ runs }) => runsText(runs)).join('\n')));
  }
  return read.get(find) as Sign | undefined;
}

/** What `find` reads from the text around the place; from the book where a chapter tells nothing yet. */
export function findAround<Sign>(doc: Node, place: number, find: (text: string) => Sign | undefined): Sign | undefined {
  const text = (from: number, to: number) => doc.textBetween(Math.max(0, from), Math.min(to, doc.content.size), '\n', '\n');
  return find(text(place - near.characters, place)) ?? find(text(place, place + near.characters)) ?? findInBook(find);
}

type Find = <Sign>(read: (text: string) => Sign | undefined) => Sign | undefined;

/** Every tenth word of a German story, but none of an imprint and hardly one of another language, as "es" and "ich" are in French and Polish. */
const germanWord = /(?<!\p{L})(?:sie|sich|nicht|eine?[mnrs]?|hatte|mit|zu|sagte|fragte)(?!\p{L})/giu;
/** Every tenth word of an English one, and none of its neighbours. */
const englishWord = /(?<!\p{L})(?:the|and|she|you|his|with)(?!\p{L})/giu;

type Languages = { german: number; english: number };

const languagesIn = (text: string): Languages => ({
  german: text.match(germanWord)?.length ?? 0,
  english: text.match(englishWord)?.length ?? 0,
});

const isEnglish = ({ german, english }: Languages) => english > german;

/** In characters. A longer text in another language is more than a letter or motto in a German one. */
const longestLetter = 2000;

/** Whether a fourth of this is German. Titles, whose lines are short, don't tell. */
function isGermanStory(text: string): boolean | undefined {
  const story = text.match(/^.{60,}$/gm)?.join('\n') ?? '';
  const { german, english } = languagesIn(story);
  if (german + english > 3 && german > Math.max(english / 3, story.length / 300)) return true;
  return story.length > longestLetter ? false : undefined;
}

/** Those of some lines of a text. The first speech of a translation may have taken over the marks of the original. */
const quotesWhere =
  (isOwn: (languages: Languages) => boolean) =>
  (text: string): Quotes | undefined => {
    const lines = text.split('\n').filter(line => /[„»«“]/.test(line));
    const languages = lines.map(languagesIn);
    const linesIn = (isWanted: typeof isOwn) => lines.filter((_, index) => isWanted(languages[index]!)).join('\n');
    const opened = (text: string) => text.match(openingMark)?.filter(mark => mark === '“').length ?? 0;
    const own = linesIn(isOwn);
    return quotesIn(opened(linesIn(isEnglish)) > opened(own) ? own.replaceAll('“', '') : own);
  };

const quotesOfGerman = quotesWhere(line => line.german > 0 && !isEnglish(line));
const quotesBesideEnglish = quotesWhere(line => !isEnglish(line));

/** The quotation marks of a book for this text. Those of an original or a letter in another language tell nothing of the German around it. */
export function quotesOf(find: Find, text: string): Quotes | undefined {
  const isGerman = !isEnglish(languagesIn(text.slice(-inSight))) && find(isGermanStory);
  if (isGerman === false) return find(quotesIn);
  return find(quotesOfGerman) ?? find(isGerman ? quotesBesideEnglish : quotesIn);
}

const hasStraightQuotes = (text: string) => text.includes('"') || undefined;

/** The marks that straight quotes of a text become; null in a book that has straight ones alone. One without any takes those of the text. */
const quotesFor = (text: string, find: Find): Quotes | null =>
  quotesOf(find, text) ?? (find(hasStraightQuotes) ? null : (quotesIn(text) ?? german));

/** The same for text that comes to this place of the sheet. */
export const quotesAt = ({ doc, pos }: ResolvedPos, text: string) => quotesFor(text, read => findAround(doc, pos, read));

/** The text of the paragraph before this place. */
export const textBefore = ({ parent, parentOffset }: ResolvedPos) =>
  parent.isTextblock ? parent.textBetween(0, parentOffset, '\n', '\n') : '';

/**
 * Text that didn't come from the author's keys, with the book's quotation marks. What a model has written for a place of the sheet takes
 * them wholly; without a place, as on the cover, only straight marks change.
 */
export function inBookQuotes(text: string, $place?: ResolvedPos): string {
  if (!/["'„“”»«]/.test(text)) return text;
  const quotes = $place ? quotesAt($place, text) : quotesFor('', findInBook);
  if (!quotes) return text;
  return $place ? withQuotes(inOuterQuotes(text, quotes), quotes, textBefore($place)) : withQuotes(text, quotes);
}
