import { hasLongWord, loadDivision } from '../../typesetting/published';
import { matterOf } from './page-start';

export const softHyphen = '\u00ad';
const undivided = 'h1, h2, h3, h4, h5, h6, pre, code, .drop-cap';
const centred = '[style*="text-align: center"], [style*="text-align:center"]';
/** In letters. Longer centred text is a motto or verses, and keeps its lines in finished books. */
const longestTitle = 80;
/** Latin letters. All of Unicode would take several times as long, and German rules say nothing about other scripts. */
const letters = 'A-Za-zÀ-ÖØ-öø-ɏḀ-ỿ';
/** Whole words; an address on the web would get signs that it does not have. */
const words = new RegExp(`(?<![${letters}\\d@/._])[${letters}]{6,}(?![${letters}\\d@/_]|\\.[${letters}])`, 'g');

/**
 * Resolves with the deed that lets the words of a block be divided where German allows it. The window can't do that everywhere, and
 * a book has to have the same pages on every machine. Whoever has set soft hyphens in a block has said where its words may end.
 * In titles only those are divided that have no room on a line of their own, also where words are to stay whole.
 */
export async function loadHyphenation(dividesText = true): Promise<(block: HTMLElement) => void> {
  const { hyphenateSync } = await import('hyphen/de-1996');
  const divideLongWords = await loadDivision();
  // A novel says the same few thousand words again and again.
  const known = new Map<string, string>();
  const divide = (word: string) => known.get(word) ?? known.set(word, hyphenateSync(word)).get(word)!;
  return block => {
    const isTitle = /^H\d$/.test(block.tagName);
    if (!(isTitle || dividesText) || matterOf(block) === 'front' || block.textContent?.includes(softHyphen)) return;
    block.dataset.hyphenated = '1';
    if (isTitle) block.innerHTML = divideLongWords(block.innerHTML);
    const texts = block.ownerDocument.createTreeWalker(block, NodeFilter.SHOW_TEXT);
    for (let text = texts.nextNode() as Text | null; text; text = texts.nextNode() as Text | null) {
      const parent = text.parentElement!;
      if (parent.closest(undivided)) continue;
      const isTypedTitle = (parent.closest(centred)?.textContent?.length ?? Number.POSITIVE_INFINITY) <= longestTitle;
      text.data = text.data.replace(words, word => (isTypedTitle && !hasLongWord(word) ? word : divide(word)));
    }
  };
}

/** The text of a block or of a piece of it as it stands in the manuscript. */
export function textOf(block: HTMLElement): string {
  const text = block.textContent ?? '';
  return block.dataset.hyphenated ? text.replaceAll(softHyphen, '') : text;
}
