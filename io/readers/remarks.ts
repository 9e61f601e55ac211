import type { TextWithPictures } from '../pictures';

/** A word processor's document as HTML. */
export interface ConvertedDocument extends TextWithPictures {
  /** Sentences for the closing message. */
  remarks: string[];
}

type Revision = 'comments' | 'changes';

const sentences: Record<Revision, string> = {
  comments: 'Die Kommentare des Dokuments wurden nicht übernommen.',
  changes: 'Nachverfolgte Änderungen wurden angenommen: Eingefügtes steht im Text, Gelöschtes nicht.',
};

/** How each format's source shows that it has been revised. */
const traces: Record<'docx' | 'odt' | 'rtf', Record<Revision, RegExp>> = {
  docx: { comments: /<w:commentReference\b/, changes: /<w:(ins|del|moveFrom|moveTo|[rp]PrChange)\s/ },
  odt: { comments: /<\w+:annotation[\s>]/, changes: /<\w+:changed-region[\s>]/ },
  rtf: { comments: /\\\*\\annotation\b/, changes: /(?<!\\)\\(revised|deleted)\b/ },
};

/** A master document of Word names its chapters' files; other programs put whole parts in as files of their own. */
const elsewhere = /<w:(subDoc|altChunk)\b/;
const missingText =
  'Teile des Dokuments liegen in eigenen Dateien und fehlen hier. Öffne sie in deinem Schreibprogramm und füge ihren Text ein.';

/** What the author has to be told about the parts, comments and tracked changes of a document that a book doesn't take along. */
export function remarksOn(format: keyof typeof traces, source: string): string[] {
  const missing = format === 'docx' && elsewhere.test(source) ? [missingText] : [];
  const revisions = (['comments', 'changes'] as const).filter(kind => traces[format][kind].test(source)).map(kind => sentences[kind]);
  return [...missing, ...revisions];
}
