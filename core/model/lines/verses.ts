import { endsSentence } from './line-ends';

/** In letters. */
export const longestVerse = 70;
const isShortLine = (line: string) => line.replace(/<[^>]+>|\u00ad/g, '').length <= longestVerse;

/** The words of a paragraph, with a sign for each line break. */
export const textInLines = (html: string) =>
  html
    .replace(/<br\b[^>]*>/g, '\n')
    .replace(/<[^>]+>|\u00ad/g, '')
    .replaceAll('&nbsp;', ' ')
    .trimEnd();

/** Whether a paragraph is written in short lines. */
export function isVerses(html: string): boolean {
  const lines = textInLines(html).split('\n');
  return lines.length > 1 && lines.every(isShortLine);
}

type Paragraph = string | undefined;
/** Whether a paragraph has several lines, of which the first is a short one. */
const hasLines = (text: Paragraph) => !!text?.includes('\n') && isShortLine(text.split('\n', 1)[0]!);
/** Ingredients, steps and answers to tick, which may stand in the midst of text. */
const isList = (text: Paragraph) => hasLines(text) && /\n[\p{N}\p{S}]/u.test(text!);
const isTitle = (text: Paragraph) => !!text && !text.includes('\n') && isShortLine(text) && !endsSentence(text);

/**
 * Whether a paragraph begins at the margin although others are set in: a stanza or list, whose lines so begin below each other, and a single
 * line beside it, as the title of a poem or "Für 4 Personen". Only what stands apart is a stanza. Right below another it needs its indent to be
 * told from that, and speeches in a play or the entries of a diary all begin alike. `at` answers the text of the paragraph so many places further
 * on, and nothing for another block.
 */
export function beginsAtMargin(at: (offset: number) => Paragraph): boolean {
  const text = at(0);
  const beside = [at(-1), at(1)] as const;
  const [above, below] = beside;
  if (hasLines(text)) return isList(text) || !above || (isTitle(above) && !at(-2));
  if (!text?.trim() || !isShortLine(text) || text.includes('\n')) return false;
  if (above) return isTitle(text) && beside.some(isList) && !beside.some(isTitle);
  return hasLines(below === '' ? at(2) : below) || (above === '' && !below && hasLines(at(-2)));
}
