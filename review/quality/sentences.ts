const endsInAbbreviation = /(?:^|\s)(?:z|u|d|a|Dr|Prof|bzw|ca)\.$/i;

const trimmed = (pieces: string[]) => pieces.map(piece => piece.trim()).filter(Boolean);

/** The segmenter takes a small letter for the middle of a sentence, also that of a clipped word: Dat is laat. ’t ward düster. */
const beforeClipped = /(?<=[^.\s]{2}\.["“”«»‹›‘’]*)\s+(?=["„“”«»]?['’]\p{Ll})/u;

/** A line break always ends a segment, and over one long text the segmenter of older V8 versions takes quadratic time. */
function segmentsOf(text: string): string[] {
  const segmenter = new Intl.Segmenter('de', { granularity: 'sentence' });
  const segments = text.split(/[\n\r\u2028\u2029]/).flatMap(line => Array.from(segmenter.segment(line), ({ segment }) => segment));
  return trimmed(segments.flatMap(segment => segment.split(beforeClipped)));
}

function joinAbbreviations(segments: string[]): string[] {
  const sentences: string[] = [];
  let goesOn = false;
  for (const segment of segments) {
    sentences.push(goesOn ? `${sentences.pop()} ${segment}` : segment);
    goesOn = endsInAbbreviation.test(segment);
  }
  return sentences;
}

/** German sentences, trimmed. "Dr." and the like end none, unless the platform has no segmenter. */
export function germanSentences(text?: string): string[] {
  try {
    return joinAbbreviations(segmentsOf(text ?? ''));
  } catch {
    return trimmed((text ?? '').split(/(?<=[.!?])\s+/));
  }
}
