import { type ManuscriptBlock, runsText } from './records';

export interface BlockCounts {
  /** Stretches of text between white space, by which long texts are cut into pages. Never shown. */
  readonly words: number;
  /** Words by the book's rule, which every shown figure follows: letters and digits, joined by apostrophes and hyphens. */
  readonly textWords: number;
  readonly chars: number;
}

const nothing: BlockCounts = { words: 0, textWords: 0, chars: 0 };
const counted = new WeakMap<ManuscriptBlock, BlockCounts>();

/** Counts a block. Each block object is counted once. */
export function countsForBlock(block: ManuscriptBlock): BlockCounts {
  if (!block.runs?.length) return nothing;
  let counts = counted.get(block);
  if (!counts) {
    const text = runsText(block.runs);
    counts = count(text);
    if (text.includes('&nbsp;')) counts = { ...counts, textWords: unicodeWordCount(text) };
    counted.set(block, counts);
  }
  return counts;
}

const word = 1;
const space = 2;
/** Apostrophes and hyphens: between letters they join two words to one. */
const joint = 3;
const other = 4;

/** What each UTF-16 unit is, worked out when it first appears: a regular expression per sign would take too long for a book. */
const kinds = new Uint8Array(0x10000);

function judge(unit: number): number {
  const sign = String.fromCharCode(unit);
  if (/\s/.test(sign)) return (kinds[unit] = space);
  if (/[\p{L}\p{N}]/u.test(sign)) return (kinds[unit] = word);
  return (kinds[unit] = /['’´`-]/.test(sign) ? joint : other);
}

function isWordAt(text: string, index: number): boolean {
  const unit = text.charCodeAt(index);
  if (unit >= 0xd800 && unit < 0xdc00) return /[\p{L}\p{N}]/u.test(String.fromCodePoint(text.codePointAt(index)!));
  return (kinds[unit] || judge(unit)) === word;
}

function count(text: string): BlockCounts {
  let words = 0;
  let textWords = 0;
  let isInside = false;
  let isInWord = false;
  for (let index = 0; index < text.length; index++) {
    const unit = text.charCodeAt(index);
    const kind = kinds[unit] || judge(unit);
    if (kind === space) {
      isInside = false;
      isInWord = false;
      continue;
    }
    if (!isInside) words++;
    isInside = true;
    if (kind === word || (unit >= 0xd800 && unit < 0xdc00 && isWordAt(text, index))) {
      if (!isInWord) textWords++;
      isInWord = true;
    } else if (unit < 0xdc00 || unit > 0xdfff) {
      isInWord = isInWord && kind === joint && isWordAt(text, index + 1);
    }
  }
  return { words, textWords, chars: text.length };
}

/** The book's word count: "rock'n'roll" and "Mann-zu-Mann" are one word, "und/oder" two, a lone dash none. */
export function unicodeWordCount(text: string): number {
  return count(text.replaceAll('&nbsp;', ' ')).textWords;
}
