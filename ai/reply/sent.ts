/** Tells what in an answer is only the question again: small models repeat the author's text, or what they were told to do with it. */

/** So many words in a row are no chance. */
const RUN = 3;
/** A shorter sentence may be said twice in a book. */
const SENTENCE = 7;
/** A shorter one that comes again among new sentences is a formula of the book's. */
const FORMULA = 12;
/** A rest of fewer words in a long copy is a scrap and no answer. */
const SCRAP = 10;

const wordsOf = (text: string): string[] =>
  text
    .toLowerCase()
    .replaceAll('ß', 'ss')
    .match(/[\p{L}\p{N}]+/gu) ?? [];

/** Sentences with the blanks behind them. A speech after a colon is one of its own. */
const sentencesOf = (line: string): string[] =>
  line.match(/\s*\S.*?(?:[.!?…]+["”“«»‹›’')\]]*(?=\s|$)|:(?=["\s]*(?:[„»"›‚]|$))|$)\s*/g) ?? [line];

interface Piece {
  text: string;
  length: number;
  /** `said`: it stands in what was sent, but is too short to be a copy by itself. */
  state: 'new' | 'said' | 'copied';
}

/** The texts that went out with a question. */
export class Sent {
  readonly #text: string;
  readonly #runs = new Set<string>();

  constructor(...texts: string[]) {
    const words = texts.flatMap(wordsOf);
    this.#text = ` ${words.join(' ')} `;
    for (let at = 0; at + RUN <= words.length; at++) this.#runs.add(words.slice(at, at + RUN).join(' '));
  }

  /** Whether these words stand there one after the other, whatever their case and marks. Something must be left of a quote without them. */
  quotes(passage: string): boolean {
    const parts = passage.split(/…|\.{3}/).map(part => wordsOf(part).join(' '));
    return parts.some(Boolean) && parts.every(part => this.#text.includes(part && ` ${part} `));
  }

  /** Whether three words of four stand there in runs: a slip or a new word makes no new text. */
  repeats(passage: string): boolean {
    const words = wordsOf(passage);
    const copied = new Set<number>();
    for (let at = 0; at + RUN <= words.length; at++) {
      if (this.#runs.has(words.slice(at, at + RUN).join(' '))) for (let index = at; index < at + RUN; index++) copied.add(index);
    }
    return copied.size > 0 && copied.size >= 0.75 * words.length;
  }

  /** Whether every sentence stands there word for word, and the text is long enough not to do so by chance. */
  holdsAll(text: string): boolean {
    const sentences = text.split('\n').flatMap(sentencesOf);
    return wordsOf(text).length >= SENTENCE && sentences.every(sentence => !wordsOf(sentence).length || this.quotes(sentence));
  }

  /** The text without the sentences that were sent. Empty when nothing new is left. */
  without(text: string): string {
    const lines = text.split('\n').map(line => sentencesOf(line).map(sentence => this.#judge(sentence)));
    const pieces = lines.flat().filter(({ length }) => length);
    spreadCopies(pieces);
    const lengthOf = (isCopy: boolean) =>
      pieces.filter(({ state }) => (state === 'copied') === isCopy).reduce((sum, { length }) => sum + length, 0);
    const [copied, left] = [lengthOf(true), lengthOf(false)];
    if (!copied) return text;
    if (left < Math.min(SCRAP, copied / 4)) return '';
    const rest = lines.map(line => line.filter(({ state }) => state !== 'copied'));
    return rest
      .map(line =>
        line
          .map(piece => piece.text)
          .join('')
          .trimEnd(),
      )
      .join('\n')
      .replace(/\n{3,}/g, '\n\n')
      .trim();
  }

  #judge(text: string): Piece {
    const { length } = wordsOf(text);
    if (length >= SENTENCE) return { text, length, state: this.repeats(text) ? 'copied' : 'new' };
    return { text, length, state: length && this.quotes(text) ? 'said' : 'new' };
  }
}

/** Beside a copy the short sentences that were sent are copies too, and so is a label whose text goes ("Fortsetzung:"). */
function spreadCopies(pieces: Piece[]) {
  const follow = (piece: Piece, neighbour: Piece | undefined) => {
    if (neighbour?.state === 'copied' && piece.state === 'said') piece.state = 'copied';
  };
  for (const [index, piece] of pieces.entries()) {
    // At the beginning of an answer it is the last sentence of the text, from which the model goes on.
    const isAlone = pieces[index - 1]?.state === 'new' && (pieces[index + 1]?.state ?? 'new') === 'new';
    if (isAlone && piece.length < FORMULA) piece.state = 'new';
    follow(piece, pieces[index - 1]);
  }
  for (let index = pieces.length - 1; index >= 0; index--) {
    const piece = pieces[index]!;
    follow(piece, pieces[index + 1]);
    const isLabel = piece.length <= 3 && /:["\s]*$/.test(piece.text);
    if (isLabel && pieces[index + 1]?.state === 'copied') piece.state = 'copied';
  }
}
