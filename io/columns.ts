import { longestVerse } from '../core/model/published';

// In song books chords stand above their words by blanks, and so do the cells of a typed table or tree, and the letters of a word search. That
// needs letters of one width.

/** Whether all letters of a font are equally wide. */
export const isMonospaced = (font: string) => /courier|consolas|menlo|monaco|lucida console|\bmono(space)?\b/i.test(font);

/** The style by which a reader of documents says so. */
export const monospaced = 'font-family:monospace';
export const inFont = (html: string, font = '') => (html && isMonospaced(font) ? `<span style="${monospaced}">${html}</span>` : html);

/** Between the chords of a song or the cells of a table, and in a line of a word search, which has a blank behind each letter. */
const gap = /\S[ \u00a0]{3,}(?=\S)|^\s*\S(?:[ \u00a0]\S){3,}\s*$/gm;
const pageBreak = '[data-manual-page-break], [data-tk-page-break-before]';

function textOf(lines: readonly Element[]): string {
  const html = lines.map(line => line.innerHTML).join('<br>');
  return html
    .replace(/<br\b[^>]*>/g, '\n')
    .replace(/<[^>]*>/g, '')
    .replaceAll('&nbsp;', '\u00a0');
}

const lettersIn = (text: string) => text.replace(/\s/g, '').length;

/** Whether a paragraph has no letters but equally wide ones. */
function isTypewritten(element: Element): boolean {
  if (element.tagName !== 'P' || element.querySelector('img')) return false;
  const spans = [...element.querySelectorAll<HTMLElement>('span[style*="font-family"]')].filter(span =>
    isMonospaced(span.style.fontFamily),
  );
  const letters = lettersIn(spans.map(({ textContent }) => textContent).join(''));
  return letters > 0 && letters >= lettersIn(element.textContent!);
}

/** The typewritten paragraphs, those that follow each other without an empty line, title or new page together. */
function stanzasIn(book: Element): Element[][] {
  const stanzas: Element[][] = [[]];
  for (const element of book.children) {
    const isLine = isTypewritten(element) && !isTitle(element);
    if (!isLine || element.matches(pageBreak) || element.querySelector(pageBreak)) stanzas.push([]);
    if (isLine) stanzas.at(-1)!.push(element);
  }
  return stanzas.filter(({ length }) => length);
}

function isAllBold(line: Element): boolean {
  const text = line.textContent!.trim();
  const bold = Array.from(line.querySelectorAll('b,strong'), ({ textContent }) => textContent).join('');
  return !!text && bold.trim() === text;
}

/** Words in bold above the first chords may yet become a heading. */
const isTitle = (line: Element) => isAllBold(line) && /^(?=.*\p{L}{3})(?!\s|.*\s{2})/u.test(line.textContent!);

const isProse = (stanza: readonly Element[]) =>
  textOf(stanza)
    .split('\n')
    .some(line => line.trim().replace(/\s+/g, ' ').length > longestVerse);

/** A single gap sets the date of a letter to the right, and a line alone has the number of a scene at both ends. */
function isInColumns(stanza: readonly Element[]): boolean {
  const text = textOf(stanza);
  const lines = text.split('\n').length;
  const gaps = text.match(gap)?.length ?? 0;
  return lines > 1 && gaps > 1 && 4 * gaps >= lines;
}

function joinInBlock([first, ...more]: readonly Element[]) {
  const block = first!.ownerDocument.createElement('pre');
  for (const { name, value } of first!.attributes) block.setAttribute(name, value);
  first!.replaceWith(block);
  block.append(...first!.childNodes);
  for (const line of more) {
    block.append(block.ownerDocument.createElement('br'), ...line.childNodes);
    line.remove();
  }
}

/**
 * Makes preformatted text of typewritten lines in a book that has columns made of blanks, also of a song's further stanzas. In a manuscript that
 * is typed in such letters throughout they mean nothing, and it stays as it is.
 */
export function keepColumns(book: Element) {
  const stanzas = stanzasIn(book);
  const verses = stanzas.filter(stanza => !isProse(stanza));
  const prose = stanzas.filter(isProse).flat();
  if (!verses.some(isInColumns) || 2 * lettersIn(textOf(prose)) > lettersIn(book.textContent!)) return;
  for (const stanza of verses) if (textOf(stanza).includes('\n')) joinInBlock(stanza);
}
