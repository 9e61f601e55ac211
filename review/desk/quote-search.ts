import { inAnyTyping } from '../../lib/text';
import type { TextHit } from '../published';
import type { BlockMap } from './sheet-text';

const marks = '"„“”«»‚‘’‹›\'';
/** The marks that a model sets around a quote, and the points where it leaves something out. */
const wrapping = new RegExp(`^(?:[\\s${marks}…[\\]]|\\.{3})+|(?:[\\s${marks}…[\\]]|\\.{3})+$`, 'g');
/** An apostrophe may already be a pair of brackets. */
const anyMark = new RegExp(`\\['’\\]|[${marks}]`, 'g');

/** What to look for when a quote may be inexact: ever shorter beginnings of it. */
export function quoteCandidates(quote: string): string[] {
  const words = quote.replace(wrapping, '').split(/\s+/);
  const flat = words.join(' ');
  const candidates = [
    ...[220, 100].map(length => flat.slice(0, length).trim()),
    ...[8, 4, 2].map(count => words.slice(0, count).join(' ')),
  ];
  return [...new Set(candidates.filter(candidate => candidate.length >= 3))];
}

/** Patterns and not lower-cased copies, since "İ" grows in lower case and would shift every place after it. */
const patternsOf = (quote: string) =>
  quoteCandidates(quote).map(
    candidate => new RegExp(candidate.split(' ').map(inAnyTyping).join('\\s+').replace(anyMark, `[${marks}]`), 'giu'),
  );

/** The first of these pieces that holds the longest beginning of the quote that any of them holds, with the place in its text. */
export function firstWithQuote<T>(pieces: readonly T[], textOf: (piece: T) => string, quote: string): (TextHit & { piece: T }) | null {
  for (const pattern of patternsOf(quote)) {
    for (const piece of pieces) {
      const match = pattern.exec(textOf(piece));
      if (match) return { piece, from: match.index, to: pattern.lastIndex };
    }
  }
  return null;
}

/**
 * The longest beginning of a quote that stands within one block, whatever its case and blanks. Of several the one nearest to
 * `near`, an offset in the blocks' texts with two characters between them; on a tie, and without `near`, the first.
 */
export function findQuoteInDocument(blocks: readonly BlockMap[], quote: string, near = 0): TextHit | null {
  for (const pattern of patternsOf(quote)) {
    let best: TextHit | null = null;
    let least = Number.POSITIVE_INFINITY;
    let offset = 0;
    for (const { text, start } of blocks) {
      if (offset - near >= least) break;
      for (let match = pattern.exec(text); match; match = pattern.exec(text)) {
        const distance = Math.abs(offset + match.index - near);
        if (distance < least) [least, best] = [distance, { from: start + match.index, to: start + pattern.lastIndex }];
        // Occurrences may overlap.
        pattern.lastIndex = match.index + (text.codePointAt(match.index)! > 0xffff ? 2 : 1);
      }
      offset += text.length + 2;
    }
    if (best) return best;
  }
  return null;
}
