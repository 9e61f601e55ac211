import { turnedQuotes } from '../../lib/text';

/** The signs that open and close speech. */
const OPENING = '„»‚';
const CLOSING = '“«”\n';

function signsOf(text: string): [opening: string, closing: string] {
  const style = turnedQuotes(text);
  if (!style) return [OPENING, CLOSING];
  const { opening, closing } = style;
  return [OPENING.replace(closing, '') + opening, CLOSING.replace(opening, '') + closing];
}

/** For each character 1 when quoted speech goes on after it, else 0. Speech that is never closed ends with its line. */
export function buildDialogueMask(text: string): Uint8Array {
  const mask = new Uint8Array(text.length);
  const [opening, closing] = signsOf(text);
  let isInside = false;
  for (let index = 0; index < text.length; index++) {
    const sign = text[index]!;
    if (sign === '"') isInside = !isInside;
    else if (opening.includes(sign)) isInside = true;
    else if (closing.includes(sign)) isInside = false;
    mask[index] = Number(isInside);
  }
  return mask;
}

/** Whether the character at this offset begins inside quoted speech. */
export const isInQuoteAt = (text: string, offset: number) => buildDialogueMask(text)[offset - 1] === 1;

/** The speeches of a text, by its mask. */
export function* speechesOf(text: string, mask: Uint8Array): Generator<string> {
  for (let from = mask.indexOf(1); from >= 0; ) {
    const end = mask.indexOf(0, from);
    yield text.slice(from, end < 0 ? undefined : end);
    from = end < 0 ? -1 : mask.indexOf(1, end);
  }
}
