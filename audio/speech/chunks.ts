const endsAtStop = /[^.!?…]+[.!?…]*/g;
const endsAtClosingMark = /[^.!?…]+(?:[.!?…]+["»“”']?)?/g;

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

/** At the last blank in the second half of the limit, else inside a word. */
function cutToLimit(sentence: string, limit: number): string[] {
  const pieces: string[] = [];
  let rest = sentence;
  while (rest.length > limit) {
    const blank = rest.lastIndexOf(' ', limit);
    const end = blank >= limit / 2 ? blank : limit;
    pieces.push(rest.slice(0, end).trim());
    rest = rest.slice(end).trim();
  }
  return [...pieces, rest];
}

/** For the audiobook's voice: as many whole sentences as fit, and never more than the limit. */
export function splitTextForAudio(text: string, limit = 150): string[] {
  const pieces = sentences(text.replace(/\s+/g, ' ').trim(), endsAtStop).flatMap(sentence => cutToLimit(sentence, limit));
  return pack(pieces, limit);
}
