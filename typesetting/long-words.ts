/** Longer ones may not fit on a phone's screen in the size of a title. */
const longWord = /\p{L}{16,}/gu;
export const hasLongWord = (title: string) => title.search(longWord) >= 0;
/** An address would get signs that it does not have, and where there are soft hyphens, the author has said where a word may end. */
const isWhole = /[@/\u00ad]|\p{L}\.\p{L}/u;
/** So few letters alone on a line of a title look lost: "Lebenserinnerun-gen". */
const lastLetters = /\u00ad(?=(?:\u00ad?\p{L}){1,4}$)/gu;

/** Divides the long words in the markup of a title where German allows it, but only those that don't fit on a line of their own. */
export type DivideWords = (markup: string) => string;

export async function loadDivision(): Promise<DivideWords> {
  const { hyphenateSync } = await import('hyphen/de-1996');
  const divide = (word: string) => hyphenateSync(word).replace(lastLetters, '');
  return markup =>
    markup.replace(/<[^>]*>|[^\s<]+/g, part => {
      if (part.startsWith('<') || isWhole.test(part)) return part;
      // Behind its own hyphen a word may end a line anyway.
      return part.replace(/[^-]+-?/g, word => {
        const divided = word.replace(longWord, divide);
        return divided === word ? word : `<span class="long-word">${divided}</span>`;
      });
    });
}
