import type { SpellHint } from '../../review/published';
import { type Repetition, WordCount, wordLetters } from '../words/word-count';

/** Of the one check of the whole book. While it runs, the live checks leave badges and marks alone. */
export const flags = { bookCheckRunning: false, cancelBookCheck: false };

/** What a pass over the book needs. */
export interface BookPass<Block> {
  blocks: readonly Block[];
  textOf(block: Block): string;
  hintsIn(text: string): readonly SpellHint[];
  /** Words that are not counted, in lower case. */
  ignored: ReadonlySet<string>;
  /** Awaited before each small step, with the number of finished blocks. False ends the pass with what it has. */
  mayGoOn(done: number): Promise<boolean>;
}

export interface BookFindings {
  repetitions: Repetition[];
  /** In the order of the book, each once. */
  hints: SpellHint[];
}

/** Pieces overlap, so that a passage at the border of one is whole in the next. */
const PIECE = 4000;
const STEP = 3500;

/** For counting, a very long block is cut only between words. */
const wholeWords = new RegExp(`.{1,20000}[${wordLetters}]*`, 'gsu');

/** Counts the repeated words of a book and collects its spelling hints, in steps that are small however long a block is. */
export async function examineBook<Block>({ blocks, textOf, hintsIn, ignored, mayGoOn }: BookPass<Block>): Promise<BookFindings> {
  const words = new WordCount(ignored);
  const hints = new Map<string, SpellHint>();
  const findings = () => ({ repetitions: words.repeated(), hints: [...hints.values()] });
  for (const [done, block] of blocks.entries()) {
    const text = textOf(block);
    for (let offset = 0; offset < text.length; offset += STEP) {
      if (!(await mayGoOn(done))) return findings();
      for (const hint of hintsIn(text.slice(offset, offset + PIECE))) hints.set(`${hint.wrong}\0${hint.reason}`, hint);
    }
    for (const [piece] of text.matchAll(wholeWords)) {
      if (!(await mayGoOn(done))) return findings();
      words.add(piece);
    }
  }
  return findings();
}
