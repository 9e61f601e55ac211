import { type ManuscriptBlock, plainMarks, uid } from '../../core/model/published';

/** The text of a file: by its byte order mark, as UTF-8 when it is nothing else, else as older Windows programs wrote it. */
export function decodeText(bytes: Uint8Array, charset?: string): string {
  const mark = bytes[0] === 0xff && bytes[1] === 0xfe ? 'utf-16le' : bytes[0] === 0xfe && bytes[1] === 0xff ? 'utf-16be' : null;
  const text = mark ? new TextDecoder(mark).decode(bytes) : decodeBytes(bytes, charset);
  if (text.includes('\0')) throw new Error('Die Datei enthält keinen Text, sondern Daten eines anderen Programms.');
  return text;
}

function decodeBytes(bytes: Uint8Array, charset = 'windows-1252'): string {
  try {
    return new TextDecoder('utf-8', { fatal: true }).decode(bytes);
  } catch {
    try {
      return new TextDecoder(charset).decode(bytes);
    } catch {
      return new TextDecoder('windows-1252').decode(bytes);
    }
  }
}

/** The text of an HTML file, which may name its character set itself. */
export function decodeHtml(bytes: Uint8Array): string {
  const start = new TextDecoder('windows-1252').decode(bytes.subarray(0, 2048));
  return decodeText(bytes, /<meta[^>]+charset\s*=\s*["']?([\w-]+)/i.exec(start)?.[1]);
}

/**
 * Empty lines separate paragraphs; a single line end is a line break. Word processors write every paragraph as one line: then an empty
 * line is an empty paragraph.
 */
export function paragraphsOf(text: string): ManuscriptBlock[] {
  const whole = text.replace(/\r\n?/g, '\n').replaceAll('\0', '').trim();
  const paragraphs = whole.split(/\n{2,}/);
  const isByLines = isParagraphEachLine(paragraphs);
  const texts = (isByLines ? whole.replace(/\n\s*\n/g, '\n\n').split('\n') : paragraphs).map(paragraph => paragraph.trim());
  return texts
    .filter(text => text || isByLines)
    .map(text => ({ id: uid(), type: 'paragraph', runs: text ? [{ text, marks: plainMarks }] : [] }));
}

/**
 * Told by the long lines, which no verse has. Broken by a program they would end in mid-sentence; as paragraphs between empty lines they
 * would stand alone.
 */
function isParagraphEachLine(stretches: readonly string[]): boolean {
  const long = stretches.flatMap(stretch => {
    const lines = stretch.split('\n').filter(line => line.trim());
    return lines.filter(line => line.length > 80).map(line => lines.length > 1 && endsSentence(line));
  });
  return long.filter(Boolean).length > long.length / 2;
}

/** Whether a text ends as a sentence or a speech does. */
export const endsSentence = (text: string) => /[.!?…:;"“”«»‹›‘)\]*]$/.test(text.trimEnd());
