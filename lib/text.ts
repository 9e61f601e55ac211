import { storeTrouble } from './store/trouble';
import { tooDeepText } from './too-deep';

const entities: Record<string, string> = { '<': '&lt;', '>': '&gt;', '&': '&amp;', "'": '&apos;', '"': '&quot;' };

/** Text made safe for markup, attributes included. An absent or empty value gives the empty text. */
export function escapeXml(value: unknown): string {
  return value ? String(value).replace(/[<>&'"]/g, sign => entities[sign]!) : '';
}

const wholeNumbers = new Intl.NumberFormat('de-DE');

/** A whole number as German readers write it: 48.213. */
export const germanNumber = (value: number) => wholeNumbers.format(Math.round(value));

/** A number with its fraction as German readers write it: 1.524,2. */
export const germanDecimal = (value: number, digits = 1) =>
  value.toLocaleString('de-DE', { minimumFractionDigits: digits, maximumFractionDigits: digits });

/** A number with its noun: „1 Seite“, „1.204 Seiten“. */
export const counted = (count: number, one: string, many: string) => `${germanNumber(count)} ${Math.abs(count) === 1 ? one : many}`;
export const inWords = (count: number) => counted(count, 'Wort', 'Wörter');
export const inPages = (count: number) => counted(count, 'Seite', 'Seiten');

/** An address that a link in a book may lead to (http, https, mailto, tel, or a place in the book), or null. */
export function safeHref(address: string): string | null {
  // Browsers ignore control characters and blanks inside a scheme, so "java\nscript:" counts as what it becomes.
  const scheme = /^([^:/?#]*):/.exec([...address].filter(sign => sign > ' ').join(''))?.[1]?.toLowerCase();
  if (scheme === undefined) return address.trim() || null;
  return ['http', 'https', 'mailto', 'tel'].includes(scheme) ? address.trim() : null;
}

/**
 * Some PDFs and the names of files on a Mac have an ü as a u with dots behind it, which nobody would find who types one. The points of Hebrew
 * and other scripts stay in their order.
 */
export const wholeLetters = (text: string) => text.replace(/\p{L}[\u0300-\u036f]+/gu, letter => letter.normalize('NFC'));

/** A file name made of any title: no signs that a file system refuses, never empty. */
export function fileName(title: string, fallback = 'Manuskript'): string {
  const name = title
    .normalize('NFC')
    .replace(/[\\/:*?"<>|\u0000-\u001f]+/g, ' ')
    .replace(/\s+/g, ' ')
    .replace(/^[. ]+|[. ]+$/g, '')
    .slice(0, 120);
  return name || fallback;
}

/** The words of a heading in one line, also where the author has set them in two. The mark of a note, "[12]", is none of them. */
export function headingText(heading: Element): string {
  const copy = heading.cloneNode(true) as Element;
  for (const lineBreak of copy.querySelectorAll('br')) lineBreak.replaceWith(' ');
  for (const raised of copy.querySelectorAll('sup')) if (/^\[\d+\]$/.test(raised.textContent!)) raised.remove();
  return copy.textContent!.replace(/ +/g, ' ').trim();
}

/** A chapter's title without the dashes and signs that frame its heading. */
export function plainTitle(heading: string): string {
  return heading.replace(/^[-–—\s#§]+|[-–—\s#§]+$/g, '');
}

/** The source of a regular expression that finds exactly this text. */
export const literally = (text: string) => text.replace(/[\\^$.*+?()[\]{}|/]/g, '\\$&');

const sameSigns: Record<string, string> = { ' ': '[ \\u00a0\\u202f]', '-': '[-\\u2011]' };
/**
 * The same for a text as word processors may have written it: with blanks and hyphens at which no line ends, and with hidden places
 * where a word may be divided. The sheet makes ’ of a typed apostrophe; a sign that stands alone is looked for as it is.
 */
export const inAnyTyping = (text: string) =>
  Array.from(text, sign => sameSigns[sign] ?? literally(sign))
    .join('\\u00ad*')
    .replace(/(?<=\p{L}\\u00ad\*)['’]|['’](?=\\u00ad\*[\p{L}\d])/gu, "['’]");

/** The same in any letter case, for the flags "iu", for which the first letters of İzmir and Işık have no other case. */
export const inAnyCase = (text: string) => inAnyTyping(text).replace(/[iıİ]/gi, '[iıİ]');

/** Whether a text holds what the author has typed into the search above a list. */
export const holdsSearched = (text: string, searched: string) => new RegExp(inAnyCase(searched), 'iu').test(text);

/** Why something can't be loaded that the program fetches only when it is needed. In an ordinary browser its service may have ended. */
export const partMissing =
  'Ein Teil des Programms ist nicht erreichbar, weil die Tintenkate inzwischen beendet oder erneuert wurde. Starte sie, wenn sie nicht ' +
  'mehr läuft, und lade dann die Seite neu; dein Text bleibt erhalten.';

/** Why something failed, as the error says it. What the browser says of its memory, its stores and missing parts is put into German. */
export function reasonOf(error: unknown): string {
  const reason = error instanceof Error ? error.message : String(error);
  if (/Maximum call stack size|too much recursion/.test(reason)) return tooDeepText;
  if (/Invalid (string|array) length|allocation failed/i.test(reason)) return 'Der Inhalt ist zu groß für den Arbeitsspeicher.';
  if (/dynamically imported module|Importing a module/.test(reason)) return partMissing;
  return storeTrouble(reason) ?? reason;
}

/** What ends a sentence, for a regular expression: its last signs and the marks that close a speech or a bracket behind them. */
export const sentenceEnd = '[.!?…]+["\'“”«»‹›‘’)]*';

const severalSentences = new RegExp(`${sentenceEnd}\\s+\\S`);
/** Whether a text goes on after its first sentence. */
export const hasSeveralSentences = (text: string) => severalSentences.test(text);

const aboutChapter = new RegExp(`^[-–—\\s#§*]*([Kk]apitel\\s*\\d+|[Pp]rolog|[Ee]pilog)\\p{L}*\\s+\\p{Ll}.*${sentenceEnd}$`, 'u');
/** Whether a line that begins like a chapter's heading is a sentence: „Kapitel 3 las sie nie zu Ende.“ */
export const isAboutChapter = (line: string) => aboutChapter.test(line);

const turned = [
  { usual: /(?:^|\s)»\S/, other: /(?:^|\s)«\S/, opening: '«', closing: '»' },
  { usual: /„/, other: /(?:^|\s)“\S/, opening: '“', closing: '”' },
];

/** The quotation marks of a text that uses them the other way round, as «in Switzerland» or “in English”. */
export const turnedQuotes = (text: string): { opening: string; closing: string } | undefined =>
  turned.find(({ usual, other }) => other.test(text) && !usual.test(text));

/** Markup in which no line begins with the raised number of a note: it stays with the sign before it. The pages have a style for that. */
export const keepNumbers = (markup: string) =>
  markup.replace(/(&\w+;|\p{P})(?:<\/(em|strong)>)?(<sup>.*?<\/sup>)/gu, (_, sign: string, tag: string | undefined, number: string) =>
    tag
      ? `</${tag}><span class="with-number"><${tag}>${sign}</${tag}>${number}</span>`
      : `<span class="with-number">${sign}${number}</span>`,
  );
