import { hasLongWord, loadDivision } from '../../typesetting/published';
import { matterOf } from './page-start';

export const softHyphen = '\u00ad';
const undivided = 'h1, h2, h3, h4, h5, h6, pre, code, .drop-cap';
/** In letters. Longer centred text is a motto or verses, and keeps its lines in finished books. */
const longestTitle = 80;
/** Also one that the author has typed as a centred line. */
const isTitle = (block: HTMLElement) =>
  /^H\d$/.test(block.tagName) || (block.textContent!.length <= longestTitle && block.style.textAlign === 'center');
export const hasLongTitle = (block: HTMLElement) => isTitle(block) && hasLongWord(block.textContent!);
/** Latin letters. All of Unicode would take several times as long, and German rules say nothing about other scripts. */
const letters = 'A-Za-zÀ-ÖØ-öø-ɏḀ-ỿ';
/** Whole words, but none as short as "sagte". An address on the web would get signs that it does not have. */
const words = new RegExp(`(?<![${letters}\\d@/._])[${letters}]{6,}(?![${letters}\\d@/_]|\\.[${letters}])`, 'g');

/**
 * Resolves with the deed that lets the words of a block be divided where German allows it. The window can't do that everywhere, and
 * a book has to have the same pages on every machine. Names and titles in front of the text stay whole. Whoever has set soft hyphens in a block has said where its words may end.
 * In titles only those are divided that have no room on a line of their own, also where words are to stay whole.
 */
export async function loadHyphenation(dividesText = true): Promise<(block: HTMLElement) => void> {
  const { hyphenateSync } = await import('hyphen/de-1996');
  const divideLongWords = await loadDivision();
  // A novel says the same few thousand words again and again.
  const known = new Map<string, string>();
  const divide = (word: string) => known.get(word) ?? known.set(word, hyphenateSync(word)).get(word)!;
  return block => {
    if (matterOf(block) === 'front' || block.textContent!.includes(softHyphen)) return;
    const isOnlyLongWords = isTitle(block);
    if (!isOnlyLongWords && !dividesText) return;
    block.dataset.hyphenated = '1';
    if (isOnlyLongWords) {
      block.innerHTML = divideLongWords(block.innerHTML);
      return;
    }
    const texts = block.ownerDocument.createTreeWalker(block, NodeFilter.SHOW_TEXT);
    for (let text = texts.nextNode() as Text | null; text; text = texts.nextNode() as Text | null) {
      if (!text.parentElement!.closest(undivided)) text.data = text.data.replace(words, divide);
    }
  };
}

/** The text of a block or of a piece of it as it stands in the manuscript. */
export function textOf(block: HTMLElement): string {
  const text = block.textContent ?? '';
  return block.dataset.hyphenated ? text.replaceAll(softHyphen, '') : text;
}
