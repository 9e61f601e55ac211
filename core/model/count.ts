import { type ManuscriptBlock, runsText } from './records';

export interface BlockCounts {
  /** Stretches of text between white space. */
  readonly words: number;
  /** Words by the book's rule: letters and digits, joined by apostrophes and hyphens. */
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
    counts = { words: whitespaceWordCount(text), textWords: unicodeWordCount(text), chars: text.length };
    counted.set(block, counts);
  }
  return counts;
}

enum Kind {
  Unknown,
  Word,
  Space,
  Joint,
  Other,
}

/** What each UTF-16 unit is, worked out when it first appears: a regular expression per sign would take too long for a book. */
const kinds = new Uint8Array(0x10000);

function kindOf(unit: number): Kind {
  return kinds[unit]! || (kinds[unit] = judge(String.fromCharCode(unit)));
}

function judge(sign: string): Kind {
  if (/\s/.test(sign)) return Kind.Space;
  if (/[\p{L}\p{N}]/u.test(sign)) return Kind.Word;
  return /['’´`-]/.test(sign) ? Kind.Joint : Kind.Other;
}

function whitespaceWordCount(text: string): number {
  let count = 0;
  let inWord = false;
  for (let index = 0; index < text.length; index++) {
    const isSign = kindOf(text.charCodeAt(index)) !== Kind.Space;
    if (isSign && !inWord) count++;
    inWord = isSign;
  }
  return count;
}

/** The book's word count: "rock'n'roll" and "Mann-zu-Mann" are one word, "und/oder" two, a lone dash none. */
export function unicodeWordCount(text: string): number {
  const plain = text.includes('&nbsp;') ? text.replaceAll('&nbsp;', ' ') : text;
  let count = 0;
  let inWord = false;
  for (let index = 0; index < plain.length; index++) {
    const unit = plain.charCodeAt(index);
    const isPair = unit >= 0xd800 && unit < 0xdc00;
    const isWord = isPair ? isWordAt(plain, index) : kindOf(unit) === Kind.Word;
    if (isWord && !inWord) count++;
    inWord = isWord || (inWord && kindOf(unit) === Kind.Joint && isWordAt(plain, index + 1));
    if (isPair) index++;
  }
  return count;
}

function isWordAt(text: string, index: number): boolean {
  const point = text.codePointAt(index);
  if (point === undefined) return false;
  return point > 0xffff ? /[\p{L}\p{N}]/u.test(String.fromCodePoint(point)) : kindOf(point) === Kind.Word;
}
