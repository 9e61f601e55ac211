import { sentenceEnd } from '../../lib/text';

/** The audiobook's text has no quotation marks any more. */
const endsAtStop = /[^.!?…]+[.!?…]*/g;
const endsAtClosingMark = new RegExp(`[^.!?…]+(?:${sentenceEnd})?`, 'g');

const sentences = (text: string, pattern: RegExp) => (text.match(pattern) ?? [text]).map(sentence => sentence.trim()).filter(Boolean);

/** Joins pieces with blanks for as long as the limit allows. A piece that is longer by itself stays whole. */
function pack(pieces: readonly string[], limit: number): string[] {
  const chunks: string[] = [];
  for (const piece of pieces) {
    const open = chunks.at(-1);
    if (open !== undefined && open.length + 1 + piece.length <= limit) chunks[chunks.length - 1] = `${open} ${piece}`;
    else chunks.push(piece);
  }
  return chunks;
}

/** For reading aloud: whole paragraphs, and long ones cut at the ends of sentences. */
export function prepareChunks(text: string, limit = 700): string[] {
  return text
    .replace(/\r\n?/g, '\n')
    .replace(/[ \t]+/g, ' ')
    .split(/\n\s*\n/)
    .map(paragraph => paragraph.replace(/\n+/g, ' ').trim())
    .filter(Boolean)
    .flatMap(paragraph => (paragraph.length <= limit ? [paragraph] : pack(sentences(paragraph, endsAtClosingMark), limit)));
}

/** Shorter pieces sound like a stammer. */
const SHORTEST_PIECE = 30;

/** At the last comma, else at the last blank in the second half of the limit, else inside a word. */
function cutToLimit(sentence: string, limit: number): string[] {
  const pieces: string[] = [];
  let rest = sentence;
  while (rest.length > limit) {
    const comma = rest.lastIndexOf(', ', limit - 1);
    const blank = rest.lastIndexOf(' ', limit);
    const end = comma >= SHORTEST_PIECE ? comma + 1 : blank >= limit / 2 ? blank : limit;
    pieces.push(rest.slice(0, end).trim());
    rest = rest.slice(end).trim();
  }
  return [...pieces, rest];
}

/** What the voice speaks in one breath, and the seconds of silence behind it. */
export interface Breath {
  text: string;
  pause: number;
}

/** Seconds of silence. */
const pauses = { comma: 0.15, sentence: 0.4, paragraph: 0.8, heading: 1.5 };

function pauseBehind(piece: string): number {
  if (/[.!?…]$/.test(piece)) return pauses.sentence;
  return piece.endsWith(',') ? pauses.comma : 0;
}

/** A heading has no full stop, and behind a scene there is a paragraph without words. */
const pauseBehindParagraph = (paragraph: string, next?: string) =>
  next === '' || !/[.!?…:,;]$/.test(paragraph) ? pauses.heading : pauses.paragraph;

/** For the audiobook's voice, which speaks over every stop: sentence by sentence, and never more than the limit at once. */
export function splitTextForAudio(text: string, limit = 150): Breath[] {
  const paragraphs = text.split('\n\n').map(paragraph => paragraph.replace(/\s+/g, ' ').trim());
  return paragraphs.flatMap((paragraph, at) => {
    const pieces = sentences(paragraph, endsAtStop).flatMap(sentence => cutToLimit(sentence, limit));
    const breaths = pieces.map(piece => ({ text: piece, pause: pauseBehind(piece) }));
    if (breaths.length) breaths.at(-1)!.pause = pauseBehindParagraph(paragraph, paragraphs[at + 1]);
    return breaths;
  });
}
