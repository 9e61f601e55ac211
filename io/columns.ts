import { isAllBold } from '../core/editor/published';
import { isEmptyLine, longestVerse } from '../core/model/published';

// In song books chords stand above their words by blanks, and so do the cells of a typed table or tree, and the letters of a word search. That
// needs letters of one width.

/** Whether all letters of a font are equally wide. */
export const isMonospaced = (font: string) => /courier|consolas|menlo|monaco|lucida console|\bmono(space)?\b/i.test(font);

/** The style by which a reader of documents says so. */
export const monospaced = 'font-family:monospace';
export const inFont = (html: string, font = '') => (html && isMonospaced(font) ? `<span style="${monospaced}">${html}</span>` : html);

/** Neighbours without an empty line between them. */
type Stanza = HTMLElement[];

const gap = /\S[ \u00a0]{3,}(?=\S)/g;
const pageBreak = '[data-manual-page-break]';

function textOf(lines: readonly Element[]): string {
  const html = lines.map(line => line.innerHTML).join('<br>');
  return html
    .replace(/<br\b[^>]*>/g, '\n')
    .replace(/<[^>]*>/g, '')
    .replaceAll('&nbsp;', '\u00a0');
}

const lettersIn = (text: string) => text.replace(/\s/g, '').length;
/** Whether more than a few words stand in lines that are too long for a song or a table. */
function isProse(lines: readonly Element[]): boolean {
  const text = textOf(lines);
  const long = text.split('\n').filter(line => line.trim().replace(/\s+/g, ' ').length > longestVerse);
  return 4 * lettersIn(long.join('')) > lettersIn(text);
}

/** Whether a paragraph has no letters but equally wide ones. */
function isTypewritten(element: Element): element is HTMLElement {
  if (element.tagName !== 'P' || element.querySelector('img')) return false;
  const others = element.cloneNode(true) as Element;
  const spans = [...others.querySelectorAll<HTMLElement>('span[style*="font-family"]')].filter(span => isMonospaced(span.style.fontFamily));
  for (const span of spans) span.remove();
  return spans.length > 0 && !/\S/.test(others.textContent!);
}

const isTypewrittenAtLeft = (element: Element): element is HTMLElement =>
  isTypewritten(element) && !/center|right/.test(element.style.textAlign);

/** The paragraphs of one kind, in passages between headings, new pages and other text. */
function passagesIn(book: Element, isPart: (element: Element) => element is HTMLElement): Stanza[][] {
  const passages: Stanza[][] = [[[]]];
  for (const element of book.children) {
    const breaks = element.querySelector(pageBreak);
    const isBreakFirst = !!breaks && /^(<[^>]*>)*?<[^>]*data-manual-page-break/.test(element.innerHTML);
    if (isBreakFirst || element.matches('[data-tk-page-break-before]')) passages.push([[]]);
    if (isPart(element)) {
      if (isProse([element])) passages.at(-1)!.push([element], []);
      else passages.at(-1)!.at(-1)!.push(element);
    } else if (isEmptyLine(element)) passages.at(-1)!.push([]);
    else passages.push([[]]);
    if (breaks && !isBreakFirst) passages.push([[]]);
  }
  return passages;
}

const gapsIn = (lines: readonly Element[]) => textOf(lines).match(gap)?.length ?? 0;

/** A single gap sets the date of a letter to the right, and a line alone has the number of a scene at both ends. */
function isInColumns(stanza: Stanza): boolean {
  const lines = textOf(stanza).split('\n').length;
  const gaps = gapsIn(stanza);
  return lines > 1 && gaps > 1 && 4 * gaps >= lines;
}

const hasColumns = (passage: Stanza[]) => passage.some(isInColumns) && !isProse(passage.flat());

/** Words in bold above the first chords may yet become a heading. */
const isTitle = (line: HTMLElement) => isAllBold(line) && /^(?=.*\p{L}{3})(?!\s|.*\s{2})/u.test(line.textContent!);

function joinInBlock([first, ...more]: Stanza) {
  const block = first!.ownerDocument.createElement('pre');
  for (const { name, value } of first!.attributes) block.setAttribute(name, value);
  first!.replaceWith(block);
  block.append(...first!.childNodes);
  for (const line of more) {
    block.append(block.ownerDocument.createElement('br'), ...line.childNodes);
    line.remove();
  }
}

/** In a manuscript that is typed in such letters throughout, columns mean nothing, and it stays as it is. */
function keepPassages(book: Element) {
  if (![...book.children].some(({ textContent }) => textContent!.match(gap))) return;
  const passages = passagesIn(book, isTypewrittenAtLeft);
  const inColumns = passages.filter(hasColumns);
  const others = passages.filter(passage => !inColumns.includes(passage));
  if (2 * lettersIn(textOf(others.flat(2))) > lettersIn(book.textContent!)) return;
  for (const stanza of inColumns.flat()) {
    const lines = stanza.length > 1 && isTitle(stanza[0]!) ? stanza.slice(1) : stanza;
    const isAlone = !/\n/.test(textOf(lines).trim()) && !gapsIn(lines);
    if (!isAlone && !isProse(lines)) joinInBlock(lines);
  }
}

/** Whether a blank or a line's end parts each letter of a paragraph from the next. */
const isSpacedOut = (element: Element): element is HTMLElement =>
  /^\s*\S[ \u00a0]/u.test(element.textContent!) && isTypewritten(element) && /^\s*\S(?:\s+\S)+\s*$/u.test(textOf([element]));

/** The letters of a word search are also read downwards, wherever it stands on the page. */
function keepLetterGrids(book: Element) {
  for (const rows of passagesIn(book, isSpacedOut).flat()) {
    const widths = textOf(rows).split('\n').map(lettersIn);
    if (widths.length > 2 && widths[0]! > 3 && new Set(widths).size === 1) joinInBlock(rows);
  }
}

/** Makes preformatted text of typewritten passages whose columns are made of blanks. */
export function keepColumns(book: Element) {
  keepPassages(book);
  keepLetterGrids(book);
}
