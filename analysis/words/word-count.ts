import { GERMAN_STOPWORDS } from './word-lists';

/** The letters that words are made of here, for a character class with the flag "u". A hyphen and an apostrophe divide words. */
export const wordLetters = '\\p{L}\\p{M}';

const contentWord = new RegExp(`[${wordLetters}]{3,}`, 'gu');

export interface Repetition {
  /** As it was first met. */
  word: string;
  count: number;
}

/** Counts the content words of one text or of many, without regard to case. */
export class WordCount {
  readonly #counts = new Map<string, Repetition>();

  /** `ignored` holds words in lower case. */
  constructor(private readonly ignored: ReadonlySet<string>) {}

  add(text: string): this {
    for (const word of text.match(contentWord) ?? []) {
      const key = word.toLowerCase();
      const known = this.#counts.get(key);
      if (known) known.count++;
      else if (!GERMAN_STOPWORDS.has(key.normalize()) && !this.ignored.has(key)) this.#counts.set(key, { word, count: 1 });
    }
    return this;
  }

  /** The words met at least twice, most frequent first; of equally frequent ones the earlier first. */
  repeated(): Repetition[] {
    return [...this.#counts.values()].filter(({ count }) => count >= 2).sort((a, b) => b.count - a.count);
  }
}
