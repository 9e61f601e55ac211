import type { SheetNode } from '../../core/editor/published';
import { unicodeWordCount } from '../../core/model/published';

export interface Counts {
  words: number;
  chars: number;
}

// An editor document never changes: after an edit there is a new one, in which every untouched block is the same object.
const countsOf = new WeakMap<SheetNode, Counts>();

/** The number of words; anything but a text has none. */
export function countWords(text: unknown): number {
  return typeof text === 'string' ? unicodeWordCount(text) : 0;
}

/** Words and characters of a document of the sheet, as the manuscript counts them; only blocks that were never seen before are counted. */
export function countDocument(doc: SheetNode): Counts {
  const total = { words: 0, chars: 0 };
  doc.forEach(block => {
    let counts = countsOf.get(block);
    if (!counts) {
      const chars = block.textBetween(0, block.content.size, '', lineBreak).length;
      countsOf.set(block, (counts = { words: countWords(blockText(block)), chars }));
    }
    total.words += counts.words;
    total.chars += counts.chars;
  });
  return total;
}

const lineBreak = (leaf: SheetNode) => (leaf.isInline ? '\n' : '');

/** The plain text of a block, with a line break for each of its own and between nested blocks. */
export function blockText(block: SheetNode): string {
  return block.textBetween(0, block.content.size, '\n', lineBreak);
}
