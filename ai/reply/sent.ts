/** Tells what in an answer is only the question again: small models repeat the author's text, or what they were told to do with it. */

/** So many words in a row are no chance. */
const RUN = 3;
/** A shorter sentence may be said twice in a book. */
const SENTENCE = 7;
/** A shorter one that comes again among new sentences is a formula of the book's. */
const FORMULA = 12;
/** A rest of fewer words beside a long copy is a scrap and no answer. */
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

  /**
   * The text without the sentences that were sent. Empty when nothing new is left, or only a scrap. `before` is what it goes on from, whose
   * end a model may say again.
   */
  without(text: string, before = ''): string {
    const lines = text.split('\n').map(line => sentencesOf(line).map(sentence => this.#judge(sentence)));
    const pieces = lines.flat().filter(({ length }) => length);
    const copies = copiesIn(pieces, before);
    if (!copies.size) return text;
    const copied = lengthOf([...copies]);
    if (lengthOf(pieces) - copied < Math.min(SCRAP, copied / 4)) return '';
    return lines
      .map(line =>
        line
          .filter(piece => !copies.has(piece))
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

const lengthOf = (pieces: readonly Piece[]) => pieces.reduce((sum, { length }) => sum + length, 0);

/** Where pieces of one kind stand in a row. */
function rowsOf(pieces: readonly Piece[], isOfKind: (piece: Piece) => boolean): { from: number; to: number }[] {
  const rows: { from: number; to: number }[] = [];
  for (const [at, piece] of pieces.entries()) {
    if (!isOfKind(piece)) continue;
    if (rows.at(-1)?.to === at) rows.at(-1)!.to++;
    else rows.push({ from: at, to: at + 1 });
  }
  return rows;
}

const isEndOf = (text: string, row: readonly Piece[]) =>
  wordsOf(text)
    .join(' ')
    .endsWith(wordsOf(row.map(piece => piece.text).join(' ')).join(' '));

/** Whether it is one speech and nothing else; its end may have become another. */
const isSpeech = (row: readonly Piece[]) => /^\s*["„“»«][^"„“”»«]*["“”»«]?\s*$/.test(row.map(({ text }) => text).join(''));

/**
 * Sentences in a row that were sent are copies when one of them is long enough, and so is what leads up to them ("Fortsetzung:", "Er sagte
 * leise:"). Among new ones a short row is a formula of the book's, and a speech is somebody's who sings or reads it out.
 */
function copiesIn(pieces: readonly Piece[], before: string): Set<Piece> {
  const copies = new Set<Piece>();
  const isMostlyNew = 2 * lengthOf(pieces.filter(({ state }) => state === 'new')) > lengthOf(pieces);
  for (const { from, to } of rowsOf(pieces, ({ state }) => state !== 'new')) {
    const row = pieces.slice(from, to);
    const isQuoted = isMostlyNew && isSpeech(row) && (to < pieces.length || !isEndOf(before, row));
    // At the beginning of an answer it is the end of the text, from which the model goes on.
    const comesAgain = from > 0 && (isQuoted || lengthOf(row) < FORMULA);
    if (comesAgain || !row.some(({ state }) => state === 'copied')) continue;
    const lead = pieces[from - 1];
    for (const piece of lead && /:["\s]*$/.test(lead.text) ? [lead, ...row] : row) copies.add(piece);
  }
  if (isMostlyNew) return copies;
  // Between copies a short row is one of them, with more slips.
  for (const { from, to } of rowsOf(pieces, piece => !copies.has(piece))) {
    const row = pieces.slice(from, to);
    if (from > 0 && to < pieces.length && lengthOf(row) < 2 * SCRAP) for (const piece of row) copies.add(piece);
  }
  return copies;
}
