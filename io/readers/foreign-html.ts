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
  /** White space is what the author typed, not how the file is laid out. For HTML that a reader of this room made. */
  exactSpaces?: boolean;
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
  if (options.exactSpaces) {
    placeNotes(document);
    quoteSetIn(document);
    writeLabels(document.body);
    keepColumns(document.body);
  }
  nameUnreadablePictures(document, !!options.exactSpaces);
  const all = document.body.querySelectorAll('p,h1,h2,h3,h4,h5,h6,li').length;
  for (const slice of slicesOf(document.body)) {
    const text = cleanHtml(wholeLetters(slice.join('')));
    tidy(text, !options.exactSpaces);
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
  const [found = '', blanks = ''] = (!isBelowText && initialLetters.exec(runsText(runs))) || [];
  let position = 0;
  const pieces = runs.flatMap(({ text, marks }) => {
    const [from, to] = [blanks.length, found.length].map(end => Math.max(0, end - position));
    position += text.length;
    const texts = [text.slice(0, from), text.slice(from, to), text.slice(to)];
    return texts.map((text, turn) => ({ text, marks, isInitial: turn === 1 })).filter(({ text }) => text);
  });
  const behind = pieces.slice(pieces.findLastIndex(({ isInitial }) => isInitial) + 1);
  const isTextBold = behind.find(({ marks }) => !marks.dropCap)?.marks.bold;
  const placed = pieces.map(({ text, marks: { dropCap, bold, ...marks }, isInitial }) => {
    const isBold = bold && (isTextBold || !(dropCap || isInitial));
    return { text, marks: { ...marks, ...(isBold && { bold }), ...(isInitial && { dropCap: true as const }) } };
  });
  return { ...block, runs: placed };
}

/** The same in one go, for shorter texts. */
export function readForeignHtmlNow(html: string): ManuscriptBlock[] {
  const reader = new BlockReader();
  const text = cleanHtml(html);
  tidy(text, true);
  for (const node of text.childNodes) reader.visit(node);
  return reader.blocks;
}

const inline = /^(#text|A|ABBR|B|BIG|BR|CITE|CODE|DEL|EM|FONT|I|IMG|INS|KBD|LABEL|MARK|Q|S|SMALL|SPAN|STRIKE|STRONG|SUB|SUP|TIME|TT|U)$/;
const isInline = (node: Node) => inline.test(node.nodeName);
const wrapper = /^(DIV|SECTION|ARTICLE|MAIN)$/;

/** The document's HTML in slices that begin with a block. Elements that only hold others are opened when they hold much. */
function* slicesOf(container: Element): Generator<string[]> {
  let slice: string[] = [];
  let length = 0;
  for (const node of container.childNodes) {
    const isWrapper = wrapper.test(node.nodeName) && node.childNodes.length > 40 && !(node as Element).getAttribute('align');
    if (slice.length && !isInline(node) && (isWrapper || length >= sliceLength)) {
      yield slice;
      slice = [];
      length = 0;
    }
    if (isWrapper) {
      yield* slicesOf(node as Element);
    } else if (node.nodeType === 1 || node.nodeType === 3) {
      const html = node.nodeType === 1 ? (node as Element).outerHTML : escapeText(node.nodeValue ?? '');
      slice.push(html);
      length += html.length;
    }
  }
  if (slice.length) yield slice;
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

/** A picture that can't come along leaves its name, in a document also its place; web pages are full of pictures without meaning. */
function nameUnreadablePictures(document: Document, isDocument: boolean) {
  for (const image of document.querySelectorAll('img')) {
    if (picture.test(image.getAttribute('src') ?? '')) continue;
    const name = image.getAttribute('alt')?.trim();
    image.replaceWith(name ? `[Bild: ${name}]` : isDocument ? '[Bild]' : '');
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

/** Makes of cleaned HTML what the book's own reader expects: paragraphs around all text, and no white space that only a file has. */
function tidy(text: HTMLElement, collapse: boolean) {
  dropInnerLinks(text);
  listsFromWord(text);
  wrapLooseText(text);
  for (const image of text.querySelectorAll('p img')) moveOutOfSentence(image);
  for (const element of text.querySelectorAll<HTMLElement>('*')) tidyElement(element);
  for (const paragraph of text.querySelectorAll<HTMLElement>('p[data-tk-page-break-before]')) breakBeforePicture(paragraph);
  // Headings are bold anyway.
  for (const bold of text.querySelectorAll(':is(h1,h2,h3,h4,h5,h6) :is(b,strong)')) bold.replaceWith(...bold.childNodes);
  if (collapse) collapseSpaces(text);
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
  if (/^(center|right|justify)$/.test(align) && element.tagName !== 'IMG') {
    const blocks = isBlockOfText(element) ? [element] : element.querySelectorAll<HTMLElement>('p,h1,h2,h3,h4,h5,h6,div');
    for (const block of blocks) block.style.textAlign ||= align;
  }
  if (!element.hasAttribute('style')) return;
  const { style } = element;
  if (/^(always|page|left|right)$/.test(style.pageBreakBefore || style.breakBefore)) element.dataset.tkPageBreakBefore = '1';
  style.removeProperty('font-family');
  if (meansNothing(element)) return element.replaceWith(...element.childNodes);
  if (isInline(element) && element.tagName !== 'IMG') sayByElement(element);
  if (!style.length) element.removeAttribute('style');
}

const isBlockOfText = (element: Element) => /^(P|H\d|LI|BLOCKQUOTE|PRE)$/.test(element.tagName) || [...element.childNodes].every(isInline);

function sayByElement(element: HTMLElement) {
  const tags = meanings.filter(([property, value]) => value.test(element.style.getPropertyValue(property))).map(([, , tag]) => tag);
  for (const tag of tags) {
    const inner = element.ownerDocument.createElement(tag);
    inner.append(...element.childNodes);
    element.append(inner);
  }
  for (const [property] of meanings) element.style.removeProperty(property);
}

/** Some programs wrap everything in an element and take its meaning back by a style. */
const meansNothing = ({ tagName, style }: HTMLElement) =>
  (/^(B|STRONG)$/.test(tagName) && /^(normal|400)$/.test(style.fontWeight)) || (/^(I|EM)$/.test(tagName) && style.fontStyle === 'normal');

/** Does with white space what a browser shows: one blank between words, none at the ends of a line, no break behind the last one. */
function collapseSpaces(container: Element) {
  let last: Text | null = null;
  const endLine = () => {
    if (last) last.data = last.data.replace(/ $/, '');
    last = null;
  };
  const walk = (parent: Node) => {
    for (const node of [...parent.childNodes]) {
      if (node.nodeType === 3) {
        const text = node as Text;
        text.data = text.data.replace(/[ \t\n\r\f]+/g, ' ');
        if (!last || last.data.endsWith(' ')) text.data = text.data.replace(/^ /, '');
        if (text.data) last = text;
      } else if (isInline(node) && node.nodeName !== 'BR') {
        walk(node);
      } else {
        endLine();
        if (node.nodeName !== 'PRE') walk(node);
        endLine();
      }
    }
  };
  walk(container);
  endLine();
  for (const line of container.querySelectorAll('br')) if (isAtEnd(line)) line.remove();
  for (const paragraph of container.querySelectorAll('p')) {
    // Writing programs mark an empty line by a blank that cannot break; a browser shows nothing for a paragraph without any.
    if (paragraph.textContent === '\u00a0') paragraph.replaceChildren(container.ownerDocument.createElement('br'));
    else if (!paragraph.textContent && !paragraph.querySelector('*')) paragraph.remove();
  }
}

/** Whether a line break ends a text that has no further line. */
function isAtEnd(line: Element): boolean {
  let node: Node = line;
  while (!node.nextSibling && node.parentNode && isInline(node.parentNode)) node = node.parentNode;
  let next = node.nextSibling;
  while (next?.nodeType === 3 && !next.nodeValue) next = next.nextSibling;
  return (!next || !isInline(next)) && !!node.parentNode?.textContent?.trim();
}

const containers =
  'div,section,article,main,header,footer,aside,nav,address,center,dl,dt,dd,details,summary,caption,td,th,figure,figcaption';

const isBlank = (node: Node) => node.nodeName === 'BR' || (node.nodeType === 3 && !node.nodeValue?.trim());

/** Takes empty lines off the end of a paragraph; false when it has none, or nothing else. */
function dropEmptyLines(paragraph: Element): boolean {
  const end: ChildNode[] = [];
  let last = paragraph.lastChild;
  for (; last && isBlank(last); last = last.previousSibling) end.push(last);
  if (!last || end.filter(node => node.nodeName === 'BR').length < 2) return false;
  for (const node of end) node.remove();
  return true;
}

/**
 * Text may stand between blocks, or in a cell. It becomes paragraphs, so that none of it and none of its formatting gets lost. Many
 * pages write a whole story like that, with empty lines between its paragraphs.
 */
function wrapLooseText(text: HTMLElement) {
  for (const container of [text, ...text.querySelectorAll<HTMLElement>(containers)]) {
    const nodes = [...container.childNodes];
    if (container.tagName === 'DIV' && container !== text && nodes.every(isInline) && !/<br>\s*<br>/.test(container.innerHTML)) continue;
    let paragraph: HTMLElement | null = null;
    for (const node of nodes) {
      if (!isInline(node) || (!paragraph && node.nodeType === 3 && !node.nodeValue?.trim())) {
        if (paragraph) dropEmptyLines(paragraph);
        paragraph = null;
        continue;
      }
      if (paragraph && !isBlank(node) && dropEmptyLines(paragraph)) paragraph = null;
      if (!paragraph) {
        paragraph = text.ownerDocument.createElement('p');
        paragraph.style.textAlign = container.style.textAlign;
        node.parentNode!.insertBefore(paragraph, node);
      }
      paragraph.append(node);
    }
    if (paragraph) dropEmptyLines(paragraph);
  }
}
