import { joinBrokenLines, type ManuscriptBlock, mayEndParagraph, plainMarks, uid } from '../../core/model/published';
import { wholeLetters } from '../../lib/text';
import { binaryText } from '../bytes';
import { fromNormseiten, lineWidth } from '../export/normseiten';
import { nameChapters } from './chapter-names';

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
    const mixed = decodeMixed(bytes);
    if (mixed !== null) return mixed;
    try {
      // A file may call itself UTF-8 and be none.
      return new TextDecoder(/^utf-?8$/i.test(charset) ? 'windows-1252' : charset).decode(bytes);
    } catch {
      return new TextDecoder('windows-1252').decode(bytes);
    }
  }
}

const signOrByte = /([\xc2-\xdf][\x80-\xbf]|[\xe0-\xef][\x80-\xbf]{2}|[\xf0-\xf4][\x80-\xbf]{3})|[\x80-\xff]/g;

/** A text in UTF-8 into which a few signs of an older file were pasted. Null when the older ones are no exception. */
function decodeMixed(bytes: Uint8Array): string | null {
  const utf8 = new TextDecoder();
  const older = new TextDecoder('windows-1252');
  let balance = 0;
  const text = binaryText(bytes).replace(signOrByte, (signs, whole?: string) => {
    balance += whole ? 1 : -1;
    return (whole ? utf8 : older).decode(Uint8Array.from(signs, sign => sign.charCodeAt(0)));
  });
  return balance > 0 ? text : null;
}

/** The text of an HTML file, which may name its character set itself. */
export function decodeHtml(bytes: Uint8Array): string {
  const start = new TextDecoder('windows-1252').decode(bytes.subarray(0, 2048));
  return decodeText(bytes, /<meta[^>]+charset\s*=\s*["']?([\w-]+)/i.exec(start)?.[1]);
}

/**
 * Empty lines separate paragraphs; a single line end is a line break, unless a program has broken all lines at a fixed width. Where one
 * empty line separates them, a second one is an empty paragraph between two scenes. Word processors write every paragraph as one line:
 * then each empty line is an empty paragraph.
 */
export function paragraphsOf(text: string): ManuscriptBlock[] {
  const plain = wholeLetters(text).replace(/\r\n?/g, '\n').replaceAll('\0', '');
  const ownPages = fromNormseiten(plain);
  const whole = (ownPages ?? plain).replace(/^[^\S\n]+$/gm, '').trim();
  const joined = joinBrokenLines(whole, ownPages === null ? undefined : lineWidth);
  const texts = isParagraphEachLine(joined.split(/\n{2,}/)) ? joined.replace(/\n{2,}/g, '\n\n').split('\n') : withScenes(joined);
  return nameChapters(
    texts.map(each => each.trim()).map(text => ({ id: uid(), type: 'paragraph', runs: text ? [{ text, marks: plainMarks }] : [] })),
  );
}

/** The paragraphs with an empty one for each wider gap, unless all gaps are wide. */
function withScenes(text: string): string[] {
  return /[^\n]\n\n[^\n]/.test(text) ? text.replace(/\n{3,}/g, '\n\n\n\n').split('\n\n') : text.split(/\n{2,}/);
}

/** In letters. Verses and the lines that a program has broken are hardly ever longer. */
const longestBroken = 80;

/**
 * Told by the long lines, which no verse has. Broken by a program they would end in mid-sentence; as paragraphs between empty lines they
 * would stand alone.
 */
function isParagraphEachLine(stretches: readonly string[]): boolean {
  const long = stretches.flatMap(stretch => {
    const lines = stretch.split('\n').filter(line => line.trim());
    return lines.filter(line => line.length > longestBroken).map(line => lines.length > 1 && mayEndParagraph(line));
  });
  return long.filter(Boolean).length > long.length / 2;
}
