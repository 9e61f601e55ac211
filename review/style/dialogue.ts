const OPENING = '„»‚';
const CLOSING = '“«”\n';

/** For each character 1 when quoted speech goes on after it, else 0. Speech that is never closed ends with its line. */
export function buildDialogueMask(text: string): Uint8Array {
  const mask = new Uint8Array(text.length);
  let isInside = false;
  for (let index = 0; index < text.length; index++) {
    const sign = text[index]!;
    if (sign === '"') isInside = !isInside;
    else if (OPENING.includes(sign)) isInside = true;
    else if (CLOSING.includes(sign)) isInside = false;
    mask[index] = Number(isInside);
  }
  return mask;
}

/** Whether the character at this offset begins inside quoted speech. */
export const isInQuoteAt = (text: string, offset: number) => buildDialogueMask(text.slice(0, offset)).at(-1) === 1;
