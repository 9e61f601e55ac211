import { type ManuscriptBlock, runsText } from '../../core/model/published';

/** One passage that stands in the book before. */
export interface DuplicateRun {
  start: number;
  length: number;
  words: number;
  /** Where the same passage begins earlier. */
  matchStart: number;
  preview: string;
}

export interface DuplicateAnalysis {
  runs: DuplicateRun[];
  removedBlocks: number;
  removedWords: number;
  totalBlocks: number;
  totalWords: number;
  /** The very list that was searched when nothing repeats. */
  keptBlocks: readonly ManuscriptBlock[];
  keptWords: number;
}

const bare = new Set(['divider', 'page-break', 'blank-page']);

export function blockText({ type, runs }: ManuscriptBlock): string {
  return bare.has(type) || type === 'image' || type === 'scene-divider' ? '' : runsText(runs);
}

export const wordsIn = (text: string) => text.match(/\S+/g)?.length ?? 0;

/** FNV-1a over UTF-16 code units. */
function fnv(text: string): string {
  let hash = 0x811c9dc5;
  for (let index = 0; index < text.length; index++) hash = Math.imul(hash ^ text.charCodeAt(index), 0x01000193);
  return (hash >>> 0).toString(36);
}

/** What makes two blocks the same one for the doctor: type and words, whatever their formatting. */
export function blockKey(block: ManuscriptBlock): string {
  const { type, src, mark } = block;
  if (type === 'image') return `img|${src?.length ?? 0}|${fnv(src ?? '')}`;
  if (type === 'scene-divider') return `sd|${mark ?? ''}`;
  if (bare.has(type)) return type;
  const text = blockText(block).replace(/\s{2,}|[^\S ]/g, ' ');
  return `${type || 'paragraph'}|${text.trim()}`;
}

/** Shorter blocks repeat for good reasons, so they begin no match. */
const anchorWords = 3;
const loneBlockWords = 150;

/** Finds the passages that repeat an earlier one. The first occurrence of every block stays, so no text is lost with them. */
export function findDuplicateRuns(blocks: readonly ManuscriptBlock[], { minWords = 60, maxCandidates = 40 } = {}): DuplicateAnalysis {
  // Each block stands for the first one with its key; `earlier` chains an anchor to the one before it with that key.
  const kinds = new Int32Array(blocks.length);
  const earlier = new Int32Array(blocks.length).fill(-1);
  const wordsBefore = new Uint32Array(blocks.length + 1);
  const latest = new Map<string, number>();
  for (const [index, block] of blocks.entries()) {
    const key = blockKey(block);
    const words = wordsIn(blockText(block));
    const before = latest.get(key);
    latest.set(key, index);
    kinds[index] = before === undefined ? index : kinds[before]!;
    if (words >= anchorWords) earlier[index] = before ?? -1;
    wordsBefore[index + 1] = wordsBefore[index]! + words;
  }
  const emptyParagraph = kinds[latest.get('paragraph|') ?? -1];
  const wordsOf = (start: number, end: number) => wordsBefore[end]! - wordsBefore[start]!;

  function longestMatch(at: number) {
    let best = { matchStart: -1, end: at };
    for (let from = earlier[at]!, tried = 0; from >= 0 && tried < maxCandidates; from = earlier[from]!, tried++) {
      let end = at;
      while (end < kinds.length && kinds[end] === kinds[end - at + from]) end++;
      if (end > best.end) best = { matchStart: from, end };
    }
    return best;
  }

  const runs: DuplicateRun[] = [];
  const isRemoved = new Uint8Array(blocks.length);
  for (let at = 0, previousEnd = 0; at < blocks.length; ) {
    let { matchStart, end } = longestMatch(at);
    const words = wordsOf(at, end);
    if (matchStart < 0 || words < minWords || (end - at < 2 && words < loneBlockWords)) {
      at++;
      continue;
    }
    while (end - at > 1 && kinds[end - 1] === emptyParagraph) end--;
    // A short heading before the passage is no anchor, but belongs to the repetition.
    let start = at;
    while (start > previousEnd && matchStart > 0 && kinds[start - 1] === kinds[matchStart - 1]) {
      start--;
      matchStart--;
    }
    isRemoved.fill(1, start, end);
    runs.push({ start, length: end - start, words: wordsOf(start, end), matchStart, preview: previewOf(blocks[at]!) });
    at = previousEnd = end;
  }

  const keptBlocks = runs.length ? blocks.filter((_, index) => !isRemoved[index]) : blocks;
  const totalWords = wordsOf(0, blocks.length);
  const removedWords = runs.reduce((sum, run) => sum + run.words, 0);
  return {
    runs,
    removedBlocks: blocks.length - keptBlocks.length,
    removedWords,
    totalBlocks: blocks.length,
    totalWords,
    keptBlocks,
    keptWords: totalWords - removedWords,
  };
}

function previewOf(block: ManuscriptBlock): string {
  const text = blockText(block).trim();
  return text.length > 90 ? `${text.slice(0, 90)}…` : text;
}
