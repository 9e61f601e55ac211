import { isInQuoteAt } from './dialogue';

/** Words that a sentence can often do without. They are places to look at, not faults. */
export const FILLER_LIST = `
  eigentlich, irgendwie, plötzlich, ziemlich, quasi, gewissermaßen, halt, eben, doch, mal, ja, nunmal, sozusagen, bereits,
  unwillkürlich, tatsächlich, förmlich, gewiss, wohl, praktisch, im grunde, schlicht, einfach, irgendwelche, irgendetwas,
  irgendwann, irgendwo, scheinbar, anscheinend, durchaus, relativ, ausgerechnet, bekanntlich, nämlich, schließlich,
  selbstverständlich, überhaupt, zweifellos, äußerst, höchst, total, absolut, offenbar, gewohnheitsmäßig, bekanntermaßen,
  unverhofft, etwaig, gewisserweise, gleichsam, irgendwer, irgendwelcher, irgendwelches, irgendwelchem, tunlichst, schlichtweg,
  vollends, geradezu, höchstwahrscheinlich, wahrlich, zweifelsohne, ohnehin, eh`
  .trim()
  .split(/,\s+/);

const CONTEXT = 80;

/** Finds these entries of the list as whole words in any case; a hyphen beside one makes it part of another word. */
export function fillerPattern(words: readonly string[]): RegExp {
  const alternatives = words.map(word => word.replace(' ', '\\s+')).join('|');
  return new RegExp(`(?<![\\p{L}\\p{N}_-])(?:${alternatives})(?![\\p{L}\\p{N}_-])`, 'giu');
}

/** The entry of the list that was found as `match`, also in the spelling of old prints with "ſ". */
export const fillerWordOf = (match: string) => match.normalize('NFKC').toLowerCase().replace(/\s+/, ' ');

/** A filler word with the text around it. */
export interface OccurrenceContext {
  before: string;
  match: string;
  after: string;
  /** Whether the text goes on beyond what is given. */
  cutBefore: boolean;
  cutAfter: boolean;
  inDialogue: boolean;
  sentenceStart: boolean;
}

function beginsSentence(text: string, start: number): boolean {
  const lead = text.slice(Math.max(0, start - 6), start);
  return (start < 6 && /^[\s–—]*$/.test(lead)) || /[.!?:„“»«›‹‚…"]\s*$/.test(lead);
}

/** The surroundings of a stretch of a paragraph's text. */
export function occContext(text: string, start: number, end: number): OccurrenceContext {
  return {
    before: text.slice(Math.max(0, start - CONTEXT), start),
    match: text.slice(start, end),
    after: text.slice(end, end + CONTEXT),
    cutBefore: start > CONTEXT,
    cutAfter: end + CONTEXT < text.length,
    inDialogue: isInQuoteAt(text, start),
    sentenceStart: beginsSentence(text, start),
  };
}

/** What striking a word does to a text: `from` to `to` goes, and the `letter` after it becomes its `capital`. Both may be empty. */
export interface Strike {
  from: number;
  to: number;
  letter: string;
  capital: string;
}

/** Signs that would be left over: where the word has this before it, it takes that after it along. */
const leftOver = [
  [/(?:^|[.!?:;,…–—(„“»«›‹‚"]|(?<!\p{L})(?:und|aber))[ \t\u00a0]*$/iu, /^,[ \t\u00a0]*/],
  [/(?:^|[.!?…–—„“»«›‹‚"])[ \t\u00a0]*$/, /^[.!?…]+[ \t\u00a0]+/],
  [/[–—][ \t\u00a0]*$/, /^[ \t\u00a0]*[–—][ \t\u00a0]*/],
] as const;

/** What closes a speech that holds nothing else. */
const speechEnd = /^[.!?…]*[“”«»‹›‘’"]/;

const endsClause = /^(?:$|[.!?:;…“”«»‹›‘’")])/;

/**
 * The word goes with the blanks after it, or else with those before it, and with a sign that only it needed; a word that was the whole
 * speech takes its quotation marks along. A capital that began the sentence passes to the next word.
 */
export function planStrike(text: string, start: number, end: number, sentenceStart: boolean): Strike {
  const isCapital = /^\p{Lu}/u.test(text.slice(start, end));
  const closing = /[„“”»«›‹‚‘"]$/.test(text.slice(0, start)) && speechEnd.exec(text.slice(end));
  if (closing) {
    start--;
    end += closing[0].length;
    sentenceStart = beginsSentence(text, start);
  }
  const before = text.slice(0, start);
  const after = text.slice(end);
  const sign = leftOver.find(([lead, rest]) => lead.test(before) && rest.test(after))?.[1];
  const to = end + (sign ?? /^[ \t\u00a0]*/).exec(after)![0].length;
  const from = to > end ? start : before.search(endsClause.test(after) ? /,?[ \t\u00a0]*$/ : /[ \t\u00a0]*$/);
  const letter = (sentenceStart && isCapital && /^\p{Ll}/u.exec(text.slice(to))?.[0]) || '';
  return { from, to, letter, capital: letter.toLocaleUpperCase('de') };
}

/** The text without the word. */
export function removeWordFromText(text: string, start: number, end: number, sentenceStart: boolean): string {
  const { from, to, letter, capital } = planStrike(text, start, end, sentenceStart);
  return text.slice(0, from) + capital + text.slice(to + letter.length);
}
