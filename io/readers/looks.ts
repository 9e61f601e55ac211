import { codePoint } from 'dingbat-to-unicode';
import { isEmptyLine } from '../../core/model/published';
import { mostCommon } from '../../lib/most-common';
import { standIn } from '../../lib/stand-ins';
import { escapeXml } from '../../lib/text';
import { isSetIn, setInAttribute } from './set-in';

// What word processors keep as mere looks, and an author reads as text: titles, new pages, scene breaks and ornaments.

/** How a word processor sets a paragraph, whatever its format calls it. */
export interface Setting {
  /** The level of a heading, from 1; 0 for text. */
  heading: number;
  /** Whether its style is that of a document's title or subtitle. */
  isTitle: boolean;
  /** Whether it is neither heading nor quotation nor item of a list, which have room and margins of their own. */
  isRunning: boolean;
  align: string | undefined;
  beginsPage: boolean;
  /** Whether a section that begins a page begins with it. */
  beginsSection: boolean;
  /** The room above it, in points. */
  space: number;
  /** The margins at its sides and the indent of its first line, too. */
  margins: readonly [left: number, right: number, firstLine: number];
  /** The line at its foot, with none around it; neighbours with a shared one have it together. */
  line: 'none' | 'own' | 'shared';
}

const alignments: Record<string, string> = { center: 'center', right: 'right', end: 'right' };

/** A paragraph with attributes that tell `settle` what only its neighbours decide. */
export function writeParagraph(text: string, setting: Partial<Setting>): string {
  const { heading = 0, isTitle, isRunning = true, align = '', beginsPage, beginsSection, space = 0, margins, line = 'none' } = setting;
  const tag = heading ? `h${heading}` : 'p';
  const isText = isRunning && !heading;
  // The book aligns its headings itself, and justifies its lines or doesn't.
  const side = (!heading || isTitle) && alignments[align];
  const attributes = [
    isTitle && ' data-tk-title-line="1"',
    isText && ` data-space="${Math.round(space)}"`,
    isText && margins && isSetIn(...margins) && setInAttribute,
    !heading && line !== 'none' && ` data-line="${line}"`,
    side && ` style="text-align:${side}"`,
    beginsPage ? breakBefore : beginsSection && ' data-section="1"',
  ];
  return `<${tag}${attributes.filter(Boolean).join('')}>${text}</${tag}>`;
}

const breakBefore = ' data-tk-page-break-before="1"';
/** What `settle` reads. */
const toSettle = / data-(?:space|line)="\w+"/g;

/** Three stars and Enter: a word processor makes a line of them, at the foot of the paragraph above. */
const sceneLine = '<div class="scene-divider">* * *</div>';

/**
 * Says what only the looks of neighbours tell: a scene ends with a line or with more room than usual, and a section may begin a page.
 */
export function settle(html: string): string {
  const paragraphs = html.split(/(?=<(?:p|h\d)\b)/);
  const said = (name: string) => {
    const pattern = new RegExp(`^<[^>]* data-${name}="(\\w+)"`);
    return paragraphs.map(paragraph => pattern.exec(paragraph)?.[1] ?? null);
  };
  const texts = paragraphs.map(signsIn);
  const opensScene = scenesByRoom(said('space').map((space, index) => (space && /\p{L}/u.test(texts[index]!) ? Number(space) : null)));
  const sections = said('section').flatMap((section, index) => (section ? index : []));
  const pages = new Set(sectionPages(sections, texts));
  const lines = said('line');
  const settled = paragraphs.map((paragraph, index) => {
    const text = paragraph.replace(/^<[^>]*/, start =>
      start.replace(' data-section="1"', pages.has(index) ? breakBefore : '').replace(toSettle, ''),
    );
    const endsScene = lines[index] === 'own' || (lines[index] && lines[index] !== lines[index + 1]);
    return (opensScene[index] ? '<p></p>' : '') + (endsScene ? text.replace('</p>', `$&${sceneLine}`) : text);
  });
  // The paragraphs of one letter.
  return settled.join('').replaceAll('</blockquote><blockquote>', '');
}

/** A paragraph's text, with "\f" where a page begins, also by a heading, and a sign for a picture. */
const signsIn = (paragraph: string) =>
  paragraph
    .replace(/^<(?=h\d|[^>]* data-tk-page-break)|<(?=span data-manual-page-break)/g, '\f<')
    .replace(/<(?=img\b)/g, '\ufffc<')
    .replace(/<br>/g, '\n')
    .replace(/<[^>]*>/g, '');

/** So much more room than usual above a paragraph, in points, sets its scene apart. */
const sceneGap = 15;

/**
 * Which paragraphs begin a scene by nothing but the room above them. Takes that room for each paragraph, and null for what isn't
 * running text: it has room around it for other reasons.
 */
function scenesByRoom(spaces: readonly (number | null)[]): boolean[] {
  const usual = mostCommon(spaces.flatMap(space => (space === null ? [] : [[space, 1] as const]))) ?? 0;
  const isWide = (space: number) => space - usual > sceneGap;
  return spaces.map((space, index) => {
    const before = spaces[index - 1] ?? null;
    // Several in a row are the lines of a title page.
    return space !== null && isWide(space) && before !== null && !isWide(before);
  });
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
function sectionPages(starts: readonly number[], texts: readonly string[]): number[] {
  if (arePrintedPages(starts, texts)) return [];
  return starts.filter((start, turn) => {
    const above = texts.slice(0, start).findLastIndex(text => text.trim());
    const isOnNewPage = above < 0 || /\f\s*$/.test(texts.slice(above, start).join(''));
    const text = texts[start]!.replace(/^\f/, '') + texts.slice(start + 1, starts[turn + 1]).join('');
    return !isOnNewPage && !!text.split('\f')[0]!.trim();
  });
}

/** The style of the letters that begin a chapter in the studio's own documents. */
export const initialStyle = 'Tintenkate Initiale';
export const asInitial = (letters: string) => `<span class="drop-cap">${letters}</span>`;

const titleLine = '[data-tk-title-line]';
const beginsPage = `[data-tk-page-break-before], :is(h1, h2, h3):not(${titleLine})`;
const pageEnd = '[data-manual-page-break]';
/** On a title page, in letters. */
const longestTitleLine = 200;

/**
 * Leaves the marks of title and subtitle where they are on a title page: a document has one title, and only short lines stand between that and the
 * next page. Else these are the styles of chapters.
 */
export function markTitlePage({ body }: Document) {
  const lines = [...body.children];
  const start = lines.findIndex(line => line.matches(titleLine));
  if (start < 0) return;
  const end = lines.findIndex((line, index) => index > start && (line.matches(beginsPage) || !!lines[index - 1]!.querySelector(pageEnd)));
  const page = lines.slice(start, end).filter(line => !isEmptyLine(line));
  const titles = lines.filter(line => line.matches(titleLine) && !isEmptyLine(line));
  const isTitlePage =
    end > 0 &&
    titles.findLastIndex(({ tagName }) => tagName === 'H1') === 0 &&
    titles.every((title, turn) => title === page[turn]) &&
    page.every(({ textContent }) => textContent!.length <= longestTitleLine);
  if (!isTitlePage) for (const title of body.querySelectorAll(titleLine)) title.removeAttribute('data-tk-title-line');
}

/** Text within these elements, from the innermost. */
export const wrap = (text: string, tags: Iterable<string>) => text && [...tags].reduce((inner, tag) => `<${tag}>${inner}</${tag}>`, text);

export const pageBreak = '<span data-manual-page-break="1"></span>';

/** A picture whose address the list takes in; one without an address leaves its name. */
export function writePicture(pictures: string[], address: string | null | undefined, about = '', percent: number | null = null): string {
  const source = address ? ` src="${standIn(pictures.push(address) - 1)}"` : '';
  return `<img${source} alt="${escapeXml(about)}"${percent ? ` style="width:${percent}%"` : ''}>`;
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
