import { codePoint } from 'dingbat-to-unicode';
import { isEmptyLine } from '../../core/model/published';
import { mostCommon } from '../../lib/most-common';
import { escapeXml } from '../../lib/text';

// What word processors keep as mere looks, and an author reads as text: scene breaks and ornaments.

/** Three stars and Enter: a word processor makes a line of them, at the foot of the paragraph above. */
export const sceneLine = '<div class="scene-divider">* * *</div>';

/** So much more room than usual above a paragraph, in points, sets its scene apart. */
const sceneGap = 15;

/**
 * Which paragraphs begin a scene by nothing but the room above them. Takes that room for each paragraph, and null for what isn't
 * running text: it has room around it for other reasons.
 */
export function opensScene(spaces: readonly (number | null)[]): boolean[] {
  const usual = mostCommon(spaces.flatMap(space => (space === null ? [] : [[space, 1] as const]))) ?? 0;
  const isWide = (space: number) => space - usual > sceneGap;
  return spaces.map((space, index) => {
    const before = spaces[index - 1] ?? null;
    return space !== null && isWide(space) && before !== null && !isWide(before);
  });
}

/** The style of the letters that begin a chapter in the studio's own documents. */
export const initialStyle = 'Tintenkate Initiale';
export const asInitial = (letters: string) => `<span class="drop-cap">${letters}</span>`;

/** The attribute by which a reader tells `markScenes` the room above a paragraph of running text. */
export const spaceAttribute = (points: number) => ` data-space="${Math.round(points)}"`;

/** Puts an empty line before each paragraph that begins a scene by its looks, and removes the attributes that told it. */
export function markScenes(html: string): string {
  const paragraph = /<(?:p|h\d)\b(?: data-space="(\d+)")?[^>]*>((?:[^\p{L}<]|<(?!\/p>)[^>]*>)*<\/p>)?/gu;
  const spaces = Array.from(html.matchAll(paragraph), ([, space, withoutWords]) => (space && !withoutWords ? Number(space) : null));
  const isOpening = opensScene(spaces);
  let index = 0;
  return html.replace(paragraph, tag => (isOpening[index++] ? '<p></p>' : '') + tag.replace(/ data-space="\d+"/, ''));
}

/** Whether the sections are pages of a printed book that a program has read: they part sentences in full lines, which no author does. */
function arePrintedPages(starts: readonly number[], texts: readonly string[]): boolean {
  const partsSentence = (start: number) => {
    const above = texts.slice(0, start).findLast(text => text.trim());
    return /^\s*\p{Ll}/u.test(texts[start]!) && /[^\n]{50}[\p{Ll},-]\s*$/u.test(above ?? '');
  };
  return starts.filter(partsSentence).length > starts.length / 5;
}

/**
 * Which of the sections that begin with these paragraphs begin a page in the book, too. One without text doesn't: it held the table of
 * contents, or ends right behind a page break. The texts have "\f" where a page begins, also by a heading, and some sign for a picture.
 */
export function sectionPages(starts: readonly number[], texts: readonly string[]): number[] {
  if (arePrintedPages(starts, texts)) return [];
  return starts.filter((start, turn) => {
    const above = texts.slice(0, start).findLastIndex(text => text.trim());
    const isOnNewPage = above < 0 || /\f\s*$/.test(texts.slice(above, start).join(''));
    const text = texts[start]!.replace(/^\f/, '') + texts.slice(start + 1, starts[turn + 1]).join('');
    return !isOnNewPage && !!text.split('\f')[0]!.trim();
  });
}

/** The attribute by which a reader tells `beginSections` where a section begins a page. */
export const sectionAttribute = ' data-section="1"';

/** Begins a page with each of these sections that does so in the book. */
export function beginSections(html: string): string {
  if (!html.includes(sectionAttribute)) return html;
  const paragraphs = html.split(/(?=<(?:p|h\d)\b)/);
  const texts = paragraphs.map(paragraph =>
    paragraph
      .replace(/^<(?=h\d|[^>]* data-tk-page-break)|<(?=span data-manual-page-break)/g, '\f<')
      .replace(/<(?=img\b)/g, '\ufffc<')
      .replace(/<br>/g, '\n')
      .replace(/<[^>]*>/g, ''),
  );
  const starts = paragraphs.flatMap((paragraph, index) => (/^<[^>]* data-section=/.test(paragraph) ? index : []));
  const pages = new Set(sectionPages(starts, texts));
  return paragraphs
    .map((paragraph, index) => paragraph.replace(sectionAttribute, pages.has(index) ? ' data-tk-page-break-before="1"' : ''))
    .join('');
}

/** The attribute of a line in one of the styles that word processors have for the title and the subtitle of a document. */
export const titleAttribute = ' data-tk-title-line="1"';

/** So many lines of so many letters stand on a title page at most. */
const mostTitleLines = 15;
const longestTitleLine = 200;

/**
 * Leaves the marks of title and subtitle where they are on a title page: a document has one title. Where there are more, or text below it,
 * these are the styles of chapters.
 */
export function markTitlePage(document: Document) {
  const titles = [...document.querySelectorAll('[data-tk-title-line]')];
  if (!isTitlePage(document, titles.filter(isFilled))) for (const title of titles) title.removeAttribute('data-tk-title-line');
}

const isFilled = (line: Element) => !isEmptyLine(line);

function isTitlePage(document: Document, titles: readonly Element[]): boolean {
  if (titles.findLastIndex(({ tagName }) => tagName === 'H1') !== 0) return false;
  const pages: Element[][] = [[]];
  for (const line of document.body.children) {
    if (line.matches('[data-tk-page-break-before], :is(h1, h2, h3):not([data-tk-title-line])')) pages.push([]);
    pages.at(-1)!.push(line);
    if (line.querySelector('[data-manual-page-break]')) pages.push([]);
  }
  const page = pages.slice(0, -1).find(page => titles.every(title => page.includes(title))) ?? [];
  const lines = page.filter(isFilled);
  const isInRow = titles.every((title, turn) => lines[lines.indexOf(titles[0]!) + turn] === title);
  const isText = lines.length > mostTitleLines || lines.some(({ textContent }) => textContent!.length > longestTitleLine);
  return isInRow && !isText;
}

/** How wide a picture stands in the text, in per cent and within what a book can say; null when one of the lengths isn't known. */
export function pictureWidth(width: number, textWidth: number): number | null {
  return width > 0 && textWidth > 0 ? Math.min(100, Math.max(10, Math.round((100 * width) / textWidth))) : null;
}

const privateSigns = /[\uf020-\uf0ff]/g;

/** The signs of a text in a font of ornaments, which has them where Unicode has none. */
export const readableSigns = (text: string, font = '') =>
  text.replace(privateSigns, sign => ornament(font, sign.charCodeAt(0) - 0xf000) ?? sign);

/** The same within markup: one of the signs is a "<". */
export const readableMarkup = (markup: string, font?: string) => markup.replace(privateSigns, sign => escapeXml(readableSigns(sign, font)));

/** What a font of ornaments shows for a byte; undefined for other fonts. */
export const ornament = (font: string, code: number) => codePoint(font.replace(/^["']|["']$/g, '') || 'Wingdings', code)?.string;
