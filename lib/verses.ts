/** In letters. */
export const longestVerse = 70;
export const isShort = (line: string) => line.replace(/<[^>]+>|\u00ad/g, '').length <= longestVerse;

const linesOf = (paragraph: string) => paragraph.split(/<br\b[^>]*>|\n/);
const hasWords = (text: string) => !!text.replace(/<[^>]+>/g, '').trim();

/** Whether a paragraph is written in short lines. Their breaks may be tags or signs. */
export function isVerses(paragraph: string): boolean {
  const [first, ...more] = linesOf(paragraph);
  return more.some(hasWords) && [first!, ...more].every(isShort);
}

/** How a sentence ends, or what somebody says. */
const sentenceEnd = /[.!?…"“”„«»‹›‘’']$/;

/**
 * Whether the first of such lines begins where the others do, without the indent of a paragraph. It needs that below other verses, to tell one
 * stanza from the next, and where it goes on with a text above, as a dialogue does.
 */
export function beginsAtMargin(paragraph: string, above: string): boolean {
  if (!isVerses(paragraph) || isVerses(above)) return false;
  const [first] = linesOf(paragraph);
  return !hasWords(above) || !sentenceEnd.test(first!.replace(/<[^>]+>/g, '').trim());
}
