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

/** What the author has to be told about the comments and tracked changes of a document; a book takes neither along. */
export function remarksOn(format: keyof typeof traces, source: string): string[] {
  return (['comments', 'changes'] as const).filter(kind => traces[format][kind].test(source)).map(kind => sentences[kind]);
}
