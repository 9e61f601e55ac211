import { wholeLetters } from '../../lib/text';
import { binaryText } from '../bytes';

export type FileKind = 'project' | 'docx' | 'odt' | 'pdf' | 'text' | 'html' | 'rtf';

const byExtension: Record<string, FileKind> = {
  json: 'project',
  tintenkate: 'project',
  docx: 'docx',
  docm: 'docx',
  dotx: 'docx',
  odt: 'odt',
  pdf: 'pdf',
  txt: 'text',
  md: 'text',
  html: 'html',
  htm: 'html',
  // Many files of this name hold another format; a real one is refused by its first bytes.
  doc: 'text',
  rtf: 'rtf',
};

export const passwordText = 'Das Dokument ist mit einem Passwort geschützt. Speichere es ohne Passwort und öffne es dann noch einmal.';

const ownProject = /^\s*\{\s*"app":\s*"Die Tintenkate"/;

/**
 * What a file holds: by its first bytes, because names are often wrong or end in a date, else by its extension. Null when the program
 * knows neither. Throws a sentence for the author when nothing can be read from the file.
 */
export function kindOfFile(name: string, bytes: Uint8Array): FileKind | null {
  const kind = byExtension[extensionOf(name)] ?? null;
  if (kind && !bytes.length) throw new Error('Die Datei ist leer.');
  const text = binaryText(bytes.subarray(0, 4096));
  if (ownProject.test(text)) return 'project';
  if (text.startsWith('PK\x03\x04')) {
    // The author is told to unpack it, whatever lies in it.
    return extensionOf(name) === 'zip' ? null : kindOfArchive(kind, bytes);
  }
  if (/^\s*\{\\rtf/.test(text)) return 'rtf';
  if (!kind) return text.startsWith('%PDF-') ? 'pdf' : null;
  if (text.startsWith('\xd0\xcf\x11\xe0')) {
    if (holds(bytes, 'E\0n\0c\0r\0y\0p\0t\0e\0d\0P\0a\0c\0k\0a\0g\0e\0')) throw new Error(passwordText);
    throw new Error(
      'Das ist ein Dokument im alten Word-Format (.doc). Öffne es in einem Schreibprogramm, speichere es als .docx und öffne diese Datei.',
    );
  }
  if (kind !== 'project' && /^\W*(MIME-Version:|<\?xml[^>]*>\s*<\?mso-application|<\?xml[^>]*>\s*<w:wordDocument)/i.test(text)) {
    throw new Error(
      'Das ist kein Word-Dokument, sondern eine Webseite oder XML-Datei, die Word gespeichert hat. Öffne sie in einem Schreibprogramm, speichere sie als .docx und öffne diese Datei.',
    );
  }
  // Other programs may have put something before it; a text may only speak of it.
  if (kind === 'pdf' ? text.includes('%PDF-') : text.startsWith('%PDF-')) return 'pdf';
  if (/^\W*<(!doctype html|html)\b/i.test(text) && kind !== 'project') return 'html';
  if (kind === 'docx' || kind === 'odt' || kind === 'pdf' || kind === 'rtf') {
    throw new Error(`Die Datei ist beschädigt oder kein ${names[kind]}.`);
  }
  return kind;
}

const names = { docx: 'Word-Dokument', odt: 'LibreOffice-Dokument', pdf: 'PDF-Dokument', rtf: 'RTF-Dokument' };

function kindOfArchive(kind: FileKind | null, bytes: Uint8Array): FileKind | null {
  // An archive's list of entries stands at its end; this format says its name at the beginning.
  if (holds(bytes.subarray(-200_000), 'word/document')) return 'docx';
  if (holds(bytes.subarray(0, 200), 'opendocument.text')) return 'odt';
  if (!kind || kind === 'docx' || kind === 'odt') return kind;
  throw new Error('Die Datei ist ein Archiv und enthält keinen lesbaren Text.');
}

const holds = (bytes: Uint8Array, text: string) => binaryText(bytes).includes(text);

/** The part of a name after its last point, the whole name without one. */
export const extensionOf = (name: string) => name.slice(name.lastIndexOf('.') + 1).toLowerCase();

/** "Roman_Teil-1.final.docx" is "Roman Teil 1.final", and "Mondblut 2.0" has no extension. */
export function titleOfFile(name: string): string {
  const title = wholeLetters(name)
    .replace(/\.[^./\\]*\p{L}[^./\\]*$/u, '')
    .replace(/[-_]/g, ' ');
  return title.trim() || 'Importiertes Werk';
}
