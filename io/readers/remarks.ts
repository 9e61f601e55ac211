import type { TextWithPictures } from '../../lib/stand-ins';

/** A word processor's document as HTML. */
export interface ConvertedDocument extends TextWithPictures {
  /** Sentences for the closing message. */
  remarks: string[];
}

type Trace = 'tables' | 'comments' | 'changes';

const sentences: Record<Trace, string> = {
  tables: 'Tabellen wurden nicht übernommen: Jede Zelle ist jetzt ein eigener Absatz.',
  comments: 'Die Kommentare des Dokuments wurden nicht übernommen.',
  changes: 'Nachverfolgte Änderungen wurden angenommen: Eingefügtes steht im Text, Gelöschtes nicht.',
};

/** How each format's source shows that it holds them, or that it has been revised. */
const traces: Record<'docx' | 'odt' | 'rtf', Record<Trace, RegExp>> = {
  docx: { tables: /<w:tbl>/, comments: /<w:commentReference\b/, changes: /<w:(ins|del|moveFrom|moveTo|[rp]PrChange)\s/ },
  odt: { tables: /<\w+:table[\s>]/, comments: /<\w+:annotation[\s>]/, changes: /<\w+:changed-region[\s>]/ },
  rtf: { tables: /(?<!\\)\\trowd\b/, comments: /\\\*\\annotation\b/, changes: /(?<!\\)\\(revised|deleted)\b/ },
};

/** A master document of Word names its chapters' files; other programs put whole parts in as files of their own. */
const elsewhere = /<w:(subDoc|altChunk)\b/;
const missingText =
  'Teile des Dokuments liegen in eigenen Dateien und fehlen hier. Öffne sie in deinem Schreibprogramm und füge ihren Text ein.';

/** What the author has to be told about the parts, tables, comments and tracked changes of a document that a book doesn't take along. */
export function remarksOn(format: keyof typeof traces, source: string): string[] {
  const missing = format === 'docx' && elsewhere.test(source) ? [missingText] : [];
  const found = (['tables', 'comments', 'changes'] as const).filter(kind => traces[format][kind].test(source));
  return [...missing, ...found.map(kind => sentences[kind])];
}
