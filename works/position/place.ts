import { isTextBlock, type ManuscriptBlock, runsText } from '../../core/model/published';

// A place in the text, counted so that it can be found again in another part of the book or after a restart.

export interface Place {
  /** Before the caret, line breaks included; the ends of paragraphs count nothing. */
  characters: number;
  /** Paragraphs that were begun since the last of these characters. */
  breaks: number;
}

/** The same place by its paragraph. */
export interface Spot {
  index: number;
  offset: number;
}

/** Takes the lengths of the text's paragraphs. */
export function placeOf(lengths: readonly number[], { index, offset }: Spot): Place {
  const characters = lengths.slice(0, index).reduce((sum, length) => sum + length, offset);
  if (offset) return { characters, breaks: 0 };
  return { characters, breaks: index - Math.max(0, lengths.slice(0, index).findLastIndex(Boolean)) };
}

/** Beyond the text it is its end. */
export function spotOf(lengths: readonly number[], { characters, breaks }: Place): Spot {
  const last = Math.max(0, lengths.length - 1);
  let left = characters;
  for (const [index, length] of lengths.entries()) {
    if (left <= length) return breaks ? { index: Math.min(index + breaks, last), offset: 0 } : { index, offset: left };
    left -= length;
  }
  return { index: last, offset: lengths[last] ?? 0 };
}

/** As long as in the sheet, where the last line break of a paragraph without words only keeps its last line open. */
function lengthOf({ runs }: ManuscriptBlock): number {
  const text = runsText(runs);
  return text.startsWith('\n') && !/[^\n]/.test(text) ? text.length - 1 : text.length;
}

/**
 * Which block holds a place that is counted from the block `key`, or from the book's start; -1 when that block is gone. After a crash
 * the text may be shorter than it was: the place then lies in the last block before `endKey`.
 */
export function blockAt(blocks: readonly ManuscriptBlock[], place: Place, key: string | null, endKey: string | null = null): number {
  const start = indexOf(blocks, key);
  const end = endKey === null ? -1 : indexOf(blocks, endKey);
  return start < 0 ? -1 : spotIn(blocks, start, end > start ? end : blocks.length, place).index;
}

const indexOf = (blocks: readonly ManuscriptBlock[], key: string | null) => (key === null ? 0 : blocks.findIndex(({ id }) => id === key));

/** Which of these blocks holds the place. Like the sheet it counts only those that take a caret, so no picture, break or divider. */
function spotIn(blocks: readonly ManuscriptBlock[], start: number, end: number, place: Place): Spot {
  const paragraphs = [...blocks.keys()].slice(start, end).filter(index => isTextBlock(blocks[index]!));
  const lengths = paragraphs.map(index => lengthOf(blocks[index]!));
  const { index, offset } = spotOf(lengths, place);
  return { index: paragraphs[index] ?? start, offset };
}

/** Counts a place from another block; null when it lies before that one or one of the two is gone. */
export function recounted(blocks: readonly ManuscriptBlock[], place: Place, key: string | null, newKey: string | null): Place | null {
  if (key === newKey) return place;
  const [start, newStart] = [indexOf(blocks, key), indexOf(blocks, newKey)];
  if (start < 0 || newStart < 0) return null;
  const { index, offset } = spotIn(blocks, start, blocks.length, place);
  if (index < newStart) return null;
  const before = blocks.slice(newStart, index).filter(isTextBlock);
  return placeOf(before.map(lengthOf), { index: before.length, offset });
}
