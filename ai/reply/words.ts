import { withoutThoughts } from '../../lib/ollama';
import { withoutCourtesies } from './courtesies';
import { Sent } from './sent';

/** More words are a sentence and no expression. */
const LONGEST = 4;
const refusal = /^KEINE\b|^keine (passende|synonyme|vorschläge|alternativen)/i;

/**
 * The words or short expressions in a reply, however the model has listed them, each once. `task` is what it was told to do: an answer
 * that is mostly made of that has none.
 */
export function readWords(reply: string, most: number, task = ''): string[] {
  const pieces = withoutCourtesies(withoutThoughts(reply).replace(/```\w*/g, ''))
    .replace(/\([^()\n]*\)/g, '')
    .replace(/^.*:(?=\s|$)/gm, '')
    .split(/[,;|\n]/)
    .map(piece =>
      piece
        .replace(/^[\s\-*•·–\d.)[\]]+|[\s*[\].!]+$/g, '')
        .replace(/^["'„“”»«‚‘]+|["'„“”»«‚‘]+$/g, '')
        .trim(),
    )
    .filter(piece => piece.length > 1);
  const sent = new Sent(task);
  const repeated = pieces.filter(piece => piece.includes(' ') && sent.quotes(piece));
  if (repeated.length > 1 && 2 * repeated.length >= pieces.length) return [];
  const words = new Map<string, string>();
  for (const piece of pieces) {
    const isWord = piece.split(/\s+/).length <= LONGEST && !refusal.test(piece);
    if (isWord && !words.has(piece.toLowerCase())) words.set(piece.toLowerCase(), piece);
  }
  return [...words.values()].slice(0, most);
}
