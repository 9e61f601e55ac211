import { endsSentence } from './line-ends';

/** In letters. */
export const longestVerse = 70;
export const isShortLine = (line: string) => line.replace(/<[^>]+>|\u00ad/g, '').length <= longestVerse;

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
const hasLines = (text: Paragraph) => !!text?.includes('\n');
const isTitle = (text: Paragraph) => !!text && !hasLines(text) && !endsSentence(text);

/** Two lines in the midst of text may be a date with a note, unless the second begins with a number or a box. */
function isList(more: readonly string[], below: Paragraph): boolean {
  const last = more.at(-1)!;
  return !endsSentence(last) && (more.length > 1 || !below || /^\P{L}/u.test(last));
}

/**
 * Whether a paragraph begins at the margin although others are set in: a list or stanza, whose lines so begin below each other, and a single
 * line beside it, as "Für 4 Personen" or the title of a poem. A stanza right below another needs its indent to be told from that, and so does a
 * dialogue in the midst of text. Text below its date looks like a stanza, but only that stands apart. `at` answers the text of the paragraph so
 * many places further on, and nothing for another block.
 */
export function beginsAtMargin(at: (offset: number) => Paragraph): boolean {
  const [first = '', ...more] = at(0)?.split('\n') ?? [];
  if (!first.trim() || !isShortLine(first)) return false;
  const [above, below] = [at(-1), at(1)];
  if (more.length) {
    if (hasLines(above)) return false;
    if (endsSentence(first)) return !endsSentence(above);
    const isApart = above === '' || (!below && !(isTitle(above) ? at(-2) : above));
    return isApart || isList(more, below);
  }
  // One of several lines that are paragraphs, or text.
  if (isTitle(above) || isTitle(below) || (endsSentence(first) && (above || below))) return false;
  const isBeside = (place: number) => hasLines(at(place)) && beginsAtMargin(offset => at(place + offset));
  return isBeside(above === '' && !below ? -2 : -1) || isBeside(!above && below === '' ? 2 : 1);
}
