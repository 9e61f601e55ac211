import type { Node, ResolvedPos } from 'prosemirror-model';
import { mostCommon } from '../../../lib/most-common';
import { runsText } from '../../model/published';

/** Quotation marks as they open and close, then the ones inside them. */
type Quotes = readonly [opening: string, closing: string, inner: string, innerEnd: string];

const german: Quotes = ['„', '“', '‚', '‘'];
const known: Quotes[] = [german, ['»', '«', '›', '‹'], ['«', '»', '‹', '›'], ['“', '”', '‘', '’']];

/** The text of the saved book's first paragraphs. */
function bookStart(): string {
  const blocks = window.ManuscriptCore?.getState()?.blocks.slice(0, 400) ?? [];
  return blocks.map(({ runs }) => runsText(runs)).join('\n');
}

/** What `find` reads from the text around the place; from the book's beginning where a chapter tells nothing yet. */
export function findAround<Sign>(doc: Node, place: number, find: (text: string) => Sign | undefined): Sign | undefined {
  const near = 20_000;
  const around = doc.textBetween(Math.max(0, place - near), Math.min(place + near, doc.content.size), '\n', '\n');
  return find(around) ?? find(bookStart());
}

/** The quotation marks that a text uses most; undefined when it has none. */
function quotesIn(text: string): Quotes | undefined {
  const most = mostCommon(Array.from(text.matchAll(/(?<=^|[\s([{<])[„»«“](?=\S)/gm), ([mark]) => [mark, 1]));
  return known.find(([opening]) => opening === most);
}

/** Nearly every German paragraph has one of these words, and hardly one in another language. */
const germanWord = /(?<!\p{L})(?:und|ist|nicht|er|sie|ich|wir|eine?|mit|zu|sich|der|auf|aber|auch|mir|mich|dir|dich|nur|noch)(?!\p{L})/iu;

function quotesInGerman(text: string): Quotes | undefined {
  const lines = text.split('\n').filter(line => germanWord.test(line));
  return quotesIn(lines.join('\n'));
}

/** A first speech may have none of the words: »Komm!«, rief Hans. English marks stand in another language then. */
const quotesInShortLines = (text: string) => quotesIn((text.match(/^[^“\n]{1,40}$/gm) ?? []).join('\n'));

/**
 * The book's quotation marks. Letters, mottos and originals in another language have their own, which count only for an author who is writing
 * in that language herself.
 */
export function quotesAt({ doc, pos }: ResolvedPos): Quotes {
  const isInGerman = germanWord.test(doc.textBetween(Math.max(0, pos - 300), pos, '\n', '\n'));
  return findAround(doc, pos, quotesInGerman) ?? findAround(doc, pos, isInGerman ? quotesInShortLines : quotesIn) ?? german;
}

/** The sign for a straight quote that is typed behind this part of a paragraph. */
export function quoteFor(typed: string, before: string, [outer, closing, inner, innerEnd]: Quotes): string {
  const last = before.at(-1) ?? ' ';
  const opens = /[\s([{<]/.test(last);
  const isOpen = (opening: string, end: string) => before.lastIndexOf(opening) > before.lastIndexOf(end);
  // A speech also begins where its blank was forgotten: Er rief:„Halt!“
  if (typed === '"') return opens || last === inner || (last === ':' && !isOpen(outer, closing)) ? outer : closing;
  if (opens || last === outer) return inner;
  return isOpen(inner, innerEnd) ? innerEnd : '’';
}

/** Where the last speech of this text has opened an inner quotation that never ends. These are clipped words: „Komm ’rein!“ */
export function unendedIn(text: string, [outer, , inner, innerEnd]: Quotes): number[] {
  const unended = new RegExp(`${inner}(?![^${inner}]*${innerEnd})`, 'g');
  return Array.from(text.matchAll(unended), ({ index }) => index).filter(index => index > text.lastIndexOf(outer));
}

/** Words that have lost their first letters, and a year its century, with the sign behind them: ’s ist gut, ’ne Last, Sommer ’89 */
const clipped = String.raw`(?:[snm]|ne[mnrs]?|\d\d(?:er)?)[\s.,;:!?)-]`;
/** An opening quote that has turned out to be an apostrophe, with the typed sign that tells. */
export const clippedAfterAll = new RegExp(`[‚›‹‘]${clipped}$`, 'iu');

/** Text that goes on behind `before`, with these marks in place of straight ones. No sign moves. */
export function withQuotes(text: string, [outer, closing, inner, innerEnd]: Quotes, before = ''): string {
  const quoted = new RegExp(String.raw`(?<=^|[\s([{<${outer}])'(?!${clipped})([^${outer}${closing}]*?\S)'(?!\p{L})`, 'gimu');
  return (before + text)
    .replace(/(?<=^|[\s([{<])"|(?<=[:–—*_])"(?=\p{L})/gmu, outer)
    .replaceAll('"', closing)
    .replace(quoted, `${inner}$1${innerEnd}`)
    .replaceAll("'", '’')
    .slice(before.length);
}

/** The text of the paragraph before this place. */
export const textBefore = ({ parent, parentOffset }: ResolvedPos) =>
  parent.isTextblock ? parent.textBetween(0, parentOffset, '\n', '\n') : '';

/**
 * Text that didn't come from the author's keys, with the book's quotation marks. What a model has written for a place of the sheet takes
 * them wholly; without a place, as on the cover, only straight marks change.
 */
export function inBookQuotes(text: string, $place?: ResolvedPos): string {
  if (!/["'„“”»«]/.test(text)) return text;
  if (!$place) return withQuotes(text, quotesIn(bookStart()) ?? german);
  const straight = text.replace(/[„“”»«]/g, '"').replace(/[‚‘’›‹]/g, "'");
  return withQuotes(straight, quotesAt($place), textBefore($place));
}
