import { beginsAtMargin, endsSentence, isEmptyLine, isVerses, longestVerse, textInLines } from '../../core/model/published';
import { keepNumbers } from '../../lib/text';
import type { DivideWords } from '../../typesetting/published';
import { indentInEms } from './epub-parts';
import { type ExportChapter, holdsBlocks } from './source';
import { linkAddress, xml } from './xml';

/** Answers the file of a picture within the e-book, null for one that can't be shown. */
export type PictureFile = (address: string) => string | null;

const aligned = /^(left|right|center|justify)$/;

/** Writes a chapter or title page as the inside of an XHTML page. Whatever the book holds, the result is well-formed. */
export function chapterToXhtml(
  { elements, isTitlePage = false }: Pick<ExportChapter, 'elements' | 'isTitlePage'>,
  pictureFile: PictureFile,
  divideWords: DivideWords,
): string {
  const writer = new XhtmlWriter(pictureFile, divideWords, isTitlePage, elements.some(isSetInByBlanks));
  const hasHeading = elements.some(({ tagName }) => /^H[1-3]$/.test(tagName));
  const paragraphs = elements.map(({ tagName, innerHTML }) => (tagName === 'P' ? textInLines(innerHTML) : undefined));
  let text = '';
  let isBehindBreak = false;
  for (const [index, element] of elements.entries()) {
    isBehindBreak ||= !!text && element.matches('[data-manual-page-break],[data-intentional-blank],[data-tk-page-break-before="1"]');
    const isAtMargin = beginsAtMargin(offset => paragraphs[index + offset]);
    const block = writer.block(element, isAtMargin);
    const isEmpty = !block || block === emptyLine;
    const beginsPage = isBehindBreak && !isEmpty && (!hasHeading || !beginsWithSentence(element));
    text = beginsPage ? `${withoutEmptyEnd(text)}<div class="new-page">${block}</div>\n` : text + block;
    isBehindBreak &&= isEmpty;
  }
  return withoutEmptyEnd(text);
}

const emptyLine = '<p><br/></p>\n';
/** An empty line above the next page would make an empty screen behind a full one. */
const withoutEmptyEnd = (text: string) => text.replace(/<p><br\/><\/p>\n$/, '');

/**
 * In running text the author's page breaks fit the printed page alone. Before a title, a poem, a letter or a picture they part what doesn't
 * belong together.
 */
const beginsWithSentence = ({ innerHTML }: Element) => endsSentence(textInLines(innerHTML).split('\n', 1)[0]);

/** How authors type an indent. More blanks set a date to the right, or three stars to the middle. */
const typedIndent = /^(?:\t|[^\S\t]{2,15})(?=\S)/;

/** Whether an author who wants indents has typed them before a paragraph. The e-book has indents anyway. */
const isSetInByBlanks = ({ textContent }: Element) => typedIndent.test(textContent!) && textContent!.trim().length > longestVerse;

class XhtmlWriter {
  /** The room in millimetres that empty lines leave above the next block. */
  #room = 0;

  constructor(
    private readonly pictureFile: PictureFile,
    private readonly divideWords: DivideWords,
    private readonly isTitlePage: boolean,
    private readonly hasTypedIndents: boolean,
  ) {}

  block(node: Node, isAtMargin = false): string {
    if (node.nodeType === 3) return node.nodeValue?.trim() ? `<p>${xml(node.nodeValue)}</p>` : '';
    if (node.nodeType !== 1) return '';
    const element = node as HTMLElement;
    const { tagName } = element;
    if (element.matches('[data-manual-page-break],[data-intentional-blank],[data-book-section-break]')) return '';
    const room = this.#room;
    this.#room = 0;
    if (element.classList.contains('scene-divider')) return `<p class="scene-divider">${xml(element.textContent?.trim()) || '⁕'}</p>\n`;
    if (tagName === 'HR') return '<hr/>\n';
    if (tagName === 'IMG') return this.#picture(element);
    if (tagName === 'UL' || tagName === 'OL') return this.#list(element);
    if (/^(P|H[1-6]|PRE)$/.test(tagName)) {
      if (tagName === 'P' && isEmptyLine(element)) {
        this.#room = room + (gapOf(element) || emptyLineMm);
        // Of empty lines in a row only the first stays.
        return room || this.isTitlePage ? '' : emptyLine;
      }
      const tag = tagName.toLowerCase();
      if (tagName === 'PRE') return `<pre${alignOf(element)}>${inline(element)}</pre>\n`;
      if (tagName !== 'P') return `<${tag}${alignOf(element)}>${this.divideWords(inline(element))}</${tag}>\n`;
      const plain = inline(element, this.isTitlePage);
      const isVerse = isVerses(plain);
      const text = withBlanks(this.hasTypedIndents && !isVerse ? plain.replace(typedIndent, '') : plain);
      const look = element.hasAttribute('data-tk-textbox') ? ' class="text-box"' : element.matches('.entry') ? ' class="entry"' : '';
      if (this.isTitlePage) return `<p${look}${titleLineStyle(element, room)}>${this.divideWords(text)}</p>\n`;
      return `<p${look}${alignOf(element, indentOf(element, isVerse || isAtMargin))}>${keepNumbers(text)}</p>\n`;
    }
    const inner = this.#blocks(element);
    return tagName === 'BLOCKQUOTE' ? `<blockquote${alignOf(element)}>${inner}</blockquote>\n` : inner;
  }

  #blocks(parent: Element): string {
    return holdsBlocks(parent) ? [...parent.childNodes].map(node => this.block(node)).join('') : `<p>${inline(parent) || '<br/>'}</p>`;
  }

  #list(element: HTMLElement): string {
    const tag = element.tagName.toLowerCase();
    const start = tag === 'ol' && /^\d+$/.test(element.getAttribute('start') ?? '') ? ` start="${element.getAttribute('start')}"` : '';
    const items = [...element.children].map(item => `<li>${this.#item(item)}</li>`);
    return `<${tag}${start}>${items.join('')}</${tag}>\n`;
  }

  /** A line of text needs no paragraph around it, which readers would set apart from its sign. */
  #item(item: Element): string {
    const [only, ...more] = item.children;
    if (!holdsBlocks(item)) return inline(item);
    return only?.tagName === 'P' && !more.length ? inline(only) : [...item.childNodes].map(node => this.block(node)).join('');
  }

  #picture(element: HTMLElement): string {
    const alt = xml(element.getAttribute('alt')?.replace(fileNameOfPicture, ''));
    const file = this.pictureFile(element.getAttribute('src') ?? '');
    const look = element.hasAttribute('data-captioned') ? ' class="captioned"' : '';
    if (file) return `<img${look} src="${file}" alt="${alt}"${widthOf(element)}/>\n`;
    return alt && `<p class="no-indent">[Bild: ${alt}]</p>\n`;
  }
}

/** "IMG_2034.png" describes nothing to someone who can't see the picture. */
const fileNameOfPicture = /^[^.]*\.(png|jpe?g|gif|webp|bmp|avif|heic|tiff?)$/i;

/** How many letters wide a line of the printed book is. */
const lineInEms = 27;

/** A small picture is as wide beside the letters as in print; a larger one takes its share of the screen. */
function widthOf({ style: { width } }: HTMLElement): string {
  if (!width.endsWith('%')) return '';
  const percent = Number.parseFloat(width);
  return ` style="width:${percent > 50 ? `${percent}%` : `${((percent * lineInEms) / 100).toFixed(1)}em`};"`;
}

/** How a paragraph begins that has an indent of its own, or none as verses and their title. One would part an initial from its word. */
function indentOf(element: HTMLElement, isAtMargin: boolean): string {
  const own = element.dataset.tkFirstLineMm;
  const hasInitial = !!element.querySelector('.drop-cap');
  if (own && !hasInitial) return `text-indent:${indentInEms(Number(own))};`;
  return isAtMargin || hasInitial ? 'text-indent:0;' : '';
}

/**
 * Tabs, and blanks of a kind that readers don't drop, where they set a line in or stand between its words, as in a family tree. A single one at
 * the start is a slip, and with very many a page number was brought to the right edge of the printed page.
 */
const withBlanks = (text: string) =>
  text
    .replace(/(?<=(?:^|<br\/>)(?:<\w[^>]*>)*)(?: {2,24}(?! )|[ \t]*\t[ \t]*)/g, blanks =>
      blanks.replaceAll(' ', '\u00a0').replaceAll('\t', '\u2003\u2003'),
    )
    .replace(/[ \t]*\t[ \t]*/g, '\u2003 ')
    .replace(/(?<! ) {3,24}(?! )/g, blanks => `${'\u00a0'.repeat(blanks.length - 1)} `);

/** Of a line that the form for title pages has written. */
const gapOf = (element: HTMLElement) => Number(element.dataset.tkFrontmatterGapMm) || 0;
const emptyLineMm = 6;
const highestGapMm = 80;

/** Lines of title pages keep the room above them, in a measure that fits every screen. */
function titleLineStyle(element: HTMLElement, room: number): string {
  const gap = Math.min(gapOf(element) + room, highestGapMm);
  const align = element.style.textAlign || ('tkFrontmatterGapMm' in element.dataset ? 'center' : 'left');
  return ` style="margin-top:${Math.round(gap / 1.5)}%;text-align:${xml(align)};text-indent:0;line-height:1.3;"`;
}

const textPoints = 12;
/** In which a title of a dozen letters fits on a phone's screen. */
const largestPoints = 30;
const pointsOf = (element: Element) => Number(/font-size:\s*([\d.]+)pt/.exec(element.getAttribute('style') ?? '')?.[1] ?? 0);

function alignOf({ style: { textAlign } }: HTMLElement, more = ''): string {
  const style = aligned.test(textAlign) ? `text-align:${textAlign};` : '';
  return style || more ? ` style="${style}${/center|right/.test(textAlign) ? '' : more}"` : '';
}

/** Text with its emphasis and links. Colours and fonts stay behind, and sizes but for title pages: an e-book follows its reader's settings. */
function inline(parent: Node, keepsSizes = false): string {
  let text = '';
  for (const node of parent.childNodes) {
    if (node.nodeType === 3) text += xml(node.nodeValue);
    if (node.nodeType !== 1) continue;
    const element = node as HTMLElement;
    if (element.tagName === 'BR') {
      text += '<br/>';
      continue;
    }
    let inner = inline(element, keepsSizes);
    if (!inner) continue;
    for (const tag of tagsOf(element)) inner = `<${tag}>${inner}</${tag}>`;
    const address = linkAddress(element);
    if (address) inner = `<a href="${xml(address)}">${inner}</a>`;
    const size = keepsSizes && Math.min(pointsOf(element), largestPoints);
    if (size) inner = `<span style="font-size:${(size / textPoints).toFixed(2)}em;">${inner}</span>`;
    text += element.classList.contains('drop-cap') ? `<span class="drop-cap">${inner}</span>` : inner;
  }
  return text;
}

function tagsOf({ tagName, style: { fontWeight, fontStyle } }: HTMLElement): string[] {
  const tags = /^(STRONG|EM|U|S|SUB|SUP)$/.test(tagName) ? [tagName.toLowerCase()] : [];
  if (/^(bold|[6-9]00)/.test(fontWeight)) tags.push('strong');
  if (fontStyle === 'italic') tags.push('em');
  return tags;
}
