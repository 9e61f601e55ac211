import { initialLetters } from '../../core/editor/published';
import { BlockReader, listsFromWord, type ManuscriptBlock, runsText, uniqueIds, writeLabels } from '../../core/model/published';
import { Pace } from '../../lib/async/pause';
import { cleanHtml, dropInnerLinks, picture } from '../../lib/clean-html';
import { pictureFor } from '../../lib/stand-ins';
import { wholeLetters } from '../../lib/text';
import { keepColumns } from '../columns';
import { placeNotes } from './notes';
import { quoteSetIn } from './set-in';

export interface ForeignHtmlOptions {
  /** What the stand-ins for pictures stand for. */
  pictures?: readonly string[];
  /** Told how many of the text's paragraphs are done. */
  progress?: (done: number, all: number) => void;
}

/** So much markup is cleaned and read in one go. */
const sliceLength = 40_000;

/**
 * Reads the text of a foreign document, in slices that leave the window its turns: all of it, in its order, and nothing that
 * could act. Formatting that means something stays; ids, other programs' classes and fonts don't.
 */
export async function readForeignHtml(document: Document, options: ForeignHtmlOptions = {}): Promise<ManuscriptBlock[]> {
  const reader = new BlockReader();
  const pace = new Pace();
  inlineStyleSheets(document);
  placeNotes(document);
  quoteSetIn(document);
  writeLabels(document.body);
  keepColumns(document.body);
  nameUnreadablePictures(document);
  const all = document.body.querySelectorAll('p,h1,h2,h3,h4,h5,h6,li').length;
  for (const slice of slicesOf(document.body)) {
    const text = cleanHtml(wholeLetters(slice.join('')));
    tidy(text);
    for (const node of text.childNodes) reader.visit(node);
    options.progress?.(Math.min(all, reader.blocks.length), all);
    await pace.next();
  }
  const { pictures = [] } = options;
  const blocks = reader.blocks.map(block => (block.src ? { ...block, src: pictureFor(block.src, pictures) } : placeInitial(block)));
  return blocks.length ? uniqueIds(blocks) : [];
}

/**
 * An initial is what its paragraph begins with, also where an editor has gone on writing in it or before it. Behind text that
 * an editor has joined to it, it is none. It is bold by itself.
 */
function placeInitial(block: ManuscriptBlock): ManuscriptBlock {
  const { runs = [] } = block;
  const first = runs.findIndex(({ marks }) => marks.dropCap);
  if (first < 0) return block;
  const isBelowText = /\p{L}/u.test(runsText(runs.slice(0, first)));
  let left = isBelowText ? 0 : (initialLetters.exec(runsText(runs))?.[0].length ?? 0);
  const placed = runs.flatMap(({ text, marks: { dropCap, bold, ...others } }) => {
    const [initial, rest] = [text.slice(0, left), text.slice(left)];
    left -= initial.length;
    return [
      { text: initial, marks: { ...others, dropCap: true as const } },
      { text: rest, marks: bold && !dropCap ? { ...others, bold } : others },
    ];
  });
  return { ...block, runs: placed.filter(({ text }) => text) };
}

/** The same in one go, for shorter texts. */
export function readForeignHtmlNow(html: string): ManuscriptBlock[] {
  const reader = new BlockReader();
  const text = cleanHtml(withoutLayout(html));
  tidy(text);
  for (const node of text.childNodes) reader.visit(node);
  return reader.blocks;
}

const inline = /^(#text|A|ABBR|B|BIG|BR|CITE|CODE|DEL|EM|FONT|I|IMG|INS|KBD|LABEL|MARK|Q|S|SMALL|SPAN|STRIKE|STRONG|SUB|SUP|TIME|TT|U)$/;
const isInline = (node: Node) => inline.test(node.nodeName);

/** The document's HTML in slices that begin with a block. */
function* slicesOf({ childNodes }: Element): Generator<string[]> {
  let slice: string[] = [];
  let length = 0;
  for (const node of childNodes) {
    if (length >= sliceLength && !isInline(node)) {
      yield slice;
      slice = [];
      length = 0;
    }
    const html = node.nodeType === 1 ? (node as Element).outerHTML : node.nodeType === 3 ? escapeText(node.nodeValue!) : '';
    slice.push(html);
    length += html.length;
  }
  yield slice;
}

const escapeText = (text: string) => text.replace(/&/g, '&amp;').replace(/</g, '&lt;');

/** What a stretch of text can mean by its looks, and the element that says so. */
const meanings: [property: string, value: RegExp, tag: string][] = [
  ['font-weight', /^(bold|bolder|[6-9]00)$/, 'strong'],
  ['font-style', /^(italic|oblique)/, 'em'],
  ['text-decoration', /underline/, 'u'],
  ['text-decoration', /line-through/, 's'],
  ['vertical-align', /^super$/, 'sup'],
  ['vertical-align', /^sub$/, 'sub'],
];

/** A picture that can't come along leaves its name, or at least its place. */
function nameUnreadablePictures(document: Document) {
  for (const image of document.querySelectorAll('img')) {
    if (picture.test(image.getAttribute('src') ?? '')) continue;
    const name = image.getAttribute('alt')?.trim();
    // Web pages call their ornaments nothing; word processors give their photos no name at all.
    const isOrnament = image.matches('[src][alt=""]:not([src=""])');
    image.replaceWith(name ? `[Bild: ${name}]` : isOrnament ? '' : '[Bild]');
  }
}

/** Some programs write italics as rules for a class. They have to stand at the text before its document is taken apart. */
function inlineStyleSheets(document: Document) {
  const sheets = [...document.querySelectorAll('style')].map(style => style.textContent ?? '');
  if (!sheets.length || typeof CSSStyleSheet !== 'function' || !CSSStyleSheet.prototype.replaceSync) return;
  const sheet = new CSSStyleSheet();
  sheet.replaceSync(sheets.join('\n').replace(/<!--|-->/g, ''));
  for (const rule of sheet.cssRules) {
    if (!(rule instanceof CSSStyleRule) || !/\.[\w-]/.test(rule.selectorText)) continue;
    const found = ['font-weight', 'font-style', 'text-decoration', 'vertical-align', 'text-align']
      .map(name => [name, rule.style.getPropertyValue(name)] as const)
      .filter(([, value]) => value);
    if (!found.length) continue;
    for (const element of document.body.querySelectorAll<HTMLElement>(`:is(${rule.selectorText})`)) {
      for (const [name, value] of found) if (!element.style.getPropertyValue(name)) element.style.setProperty(name, value);
    }
  }
}

/** Makes of cleaned HTML what the book's own reader expects. */
function tidy(text: HTMLElement) {
  dropInnerLinks(text);
  listsFromWord(text);
  for (const element of text.querySelectorAll<HTMLElement>('*')) tidyElement(element);
  wrapLooseText(text);
  for (const image of text.querySelectorAll('p img')) moveOutOfSentence(image);
  for (const paragraph of text.querySelectorAll<HTMLElement>('p[data-tk-page-break-before]')) breakBeforePicture(paragraph);
  // Headings are bold anyway.
  for (const bold of text.querySelectorAll(':is(h1,h2,h3,h4,h5,h6) :is(b,strong)')) bold.replaceWith(...bold.childNodes);
}

/** A picture that is anchored in the middle of a sentence, or of a word, stands behind its paragraph. */
function moveOutOfSentence(image: Element) {
  const paragraph = image.closest('p')!;
  const text = image.ownerDocument.createRange();
  text.selectNodeContents(paragraph);
  text.setEndBefore(image);
  const before = text.toString();
  if (before.trim() && paragraph.textContent!.slice(before.length).trim()) paragraph.after(image);
}

/** A picture in the book can't begin a page by itself. */
function breakBeforePicture(paragraph: HTMLElement) {
  if (paragraph.textContent?.trim() || !paragraph.querySelector('img')) return;
  const line = paragraph.ownerDocument.createElement('div');
  line.dataset.manualPageBreak = '1';
  paragraph.before(line);
  delete paragraph.dataset.tkPageBreakBefore;
}

function tidyElement(element: HTMLElement) {
  element.removeAttribute('id');
  if (/Mso|WordSection/i.test(element.className)) element.removeAttribute('class');
  const align = element.getAttribute('align')?.toLowerCase() ?? (element.tagName === 'CENTER' ? 'center' : '');
  if (/^(center|right)$/.test(align) && element.tagName !== 'IMG') element.style.textAlign ||= align;
  if (!element.hasAttribute('style')) return;
  const { style } = element;
  if (/^(always|page|left|right)$/.test(style.pageBreakBefore || style.breakBefore)) element.dataset.tkPageBreakBefore = '1';
  style.removeProperty('font-family');
  if (isInline(element) && element.tagName !== 'IMG') sayByElement(element);
  if (!style.length) element.removeAttribute('style');
}

function sayByElement(element: HTMLElement) {
  const tags = meanings.filter(([property, value]) => value.test(element.style.getPropertyValue(property))).map(([, , tag]) => tag);
  for (const tag of tags) {
    const inner = element.ownerDocument.createElement(tag);
    inner.append(...element.childNodes);
    element.append(inner);
  }
  for (const [property] of meanings) element.style.removeProperty(property);
}

const block = '(?:p|h[1-6]|li|div|td|th|blockquote|dt|dd)';

/**
 * HTML of a file without the white space that only the file has: a browser shows one blank between words and none at the ends of a line. Many web
 * pages write a whole story with two line breaks between its paragraphs.
 */
export const withoutLayout = (html: string) =>
  html
    .split(/(<pre\b[\s\S]*?<\/pre>)/i)
    .map((part, index) => (index % 2 ? part : collapse(part)))
    .join('');

const edge = `</?(?:${block}|br)\\b`;
const blankAtEdge = new RegExp(` (?:(?<=${edge}[^<>]*>(?:<[^<>]*>)* )|(?=${edge}))`, 'gi');
const breakAtEnd = new RegExp(`(?<!<${block}\\b[^>]*>)(?:<br\\b[^>]*>)+(?=</?${block}\\b)`, 'gi');

const collapse = (html: string) =>
  html
    .replace(/[ \t\n\r\f]+/g, ' ')
    .replace(/(?<= (?:<[^<>]*>)+) /g, '')
    .replace(blankAtEdge, '')
    .replace(breakAtEnd, '')
    .replace(/(?:<br\b[^>]*>){2,}/gi, '<p>');

const containers =
  'div,section,article,main,header,footer,aside,nav,address,center,dl,dt,dd,details,summary,caption,td,th,figure,figcaption';

/** Text may stand between blocks, or in a cell. It becomes paragraphs, so that none of it and none of its formatting gets lost. */
function wrapLooseText(text: HTMLElement) {
  for (const container of [text, ...text.querySelectorAll<HTMLElement>(containers)]) {
    const nodes = [...container.childNodes];
    // On many web pages this is a paragraph, and says itself how it is set.
    if (container.tagName === 'DIV' && container !== text && nodes.every(isInline)) continue;
    let paragraph: HTMLElement | null = null;
    for (const node of nodes) {
      if (!isInline(node) || (!paragraph && node.nodeType === 3 && !node.nodeValue?.trim())) {
        paragraph = null;
        continue;
      }
      if (!paragraph) {
        paragraph = text.ownerDocument.createElement('p');
        paragraph.style.textAlign = container.style.textAlign;
        container.insertBefore(paragraph, node);
      }
      paragraph.append(node);
    }
  }
}
