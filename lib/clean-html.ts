import createDOMPurify from 'dompurify';
import { Pace } from './async/pause';
import { isPlainValue, textProperties } from './plain-css';
import { inGroups, joined, LongText } from './store/long-text';
import { escapeXml, safeHref } from './text';
import { isNestedTooDeep, tooDeepText } from './too-deep';

const tags = [
  ...['p', 'div', 'section', 'article', 'h1', 'h2', 'h3', 'h4', 'h5', 'h6', 'blockquote', 'pre', 'hr', 'br', 'ul', 'ol', 'li'],
  ...['main', 'header', 'footer', 'aside', 'nav', 'address', 'center', 'dl', 'dt', 'dd', 'details', 'summary', 'caption'],
  ...['table', 'thead', 'tbody', 'tfoot', 'tr', 'td', 'th', 'figure', 'figcaption', 'img'],
  ...['span', 'b', 'strong', 'i', 'em', 'u', 's', 'strike', 'del', 'ins', 'sub', 'sup', 'small', 'mark', 'font', 'a', 'code', 'cite', 'q'],
];
const attributes = [
  ...['class', 'style', 'title', 'alt', 'src', 'href', 'align', 'color', 'face', 'size', 'start', 'type', 'width', 'height'],
  ...['contenteditable', 'colspan', 'rowspan', 'lang'],
];
/** Pictures come along inside the text or not at all: a foreign address would tell its owner who reads the book. */
export const picture = /^data:image\/(png|jpe?g|gif|webp|bmp|avif);base64,/i;

const blockProperties = ['margin-top', '--tk-first-line-mm', 'page-break-before', 'break-before'];
/** `mso-list` and `mso-tab-count` are how Word marks its lists and tabs. */
const styleOfText = new Set([
  ...textProperties,
  ...blockProperties,
  'font',
  'background',
  'text-decoration-line',
  'vertical-align',
  'mso-list',
  'mso-tab-count',
]);
const styleOfPicture = new Set(['width', 'height', 'max-width', 'box-sizing', 'display', 'float', 'clear', 'margin']);

/** Keeps the declarations that a book knows. Where the text of a style could be read in two ways, the browser's reading counts. */
function cleanStyle(element: HTMLElement) {
  const allowed = element.nodeName === 'IMG' ? styleOfPicture : styleOfText;
  const written = element.getAttribute('style')!;
  const isPlain = (declaration: string) => isPlainValue(declaration.replace(':', ''));
  let declarations = written.split(';');
  if (!declarations.every(isPlain)) {
    const read = [...allowed].map(name => [name, element.style.getPropertyValue(name)]).filter(([, value]) => isPlainValue(value) && value);
    declarations = read.map(declaration => declaration.join(':'));
  }
  const style = declarations.filter(declaration => !declaration || allowed.has(declaration.split(':')[0]!.trim().toLowerCase())).join(';');
  if (!style.includes(':')) element.removeAttribute('style');
  else if (style !== written) element.setAttribute('style', style);
}

let purifier: ReturnType<typeof createDOMPurify> | null = null;

function purify() {
  if (purifier) return purifier;
  purifier = createDOMPurify(window);
  purifier.addHook('afterSanitizeAttributes', node => {
    const href = node.getAttribute('href');
    if (href !== null) {
      const safe = safeHref(href);
      if (safe === null) node.removeAttribute('href');
      else node.setAttribute('href', safe);
    }
    if (node.hasAttribute('style')) cleanStyle(node as HTMLElement);
    if (node.nodeName === 'IMG' && !picture.test(node.getAttribute('src') ?? '')) node.remove();
  });
  return purifier;
}

/** A set of frames would take the place of the text around it. */
const withoutFrameset = (html: string) => html.replace(/<\/?frameset\b[^>]*>?/gi, '');

/**
 * Parses foreign HTML in an inert document and keeps only what a book can hold. Nothing of it runs or loads.
 * The result's nodes belong to that inert document: import them before they go into the page.
 */
export function cleanHtml(html: string): HTMLElement {
  return purify().sanitize(withoutFrameset(html), {
    ALLOWED_TAGS: tags,
    ALLOWED_ATTR: attributes,
    ALLOW_DATA_ATTR: true,
    ALLOW_ARIA_ATTR: false,
    ALLOW_UNKNOWN_PROTOCOLS: true, // links are judged by safeHref above
    ADD_DATA_URI_TAGS: ['img'],
    RETURN_DOM: true,
  }) as HTMLElement;
}

/** Text copied from a web page names the page's address with each place in it. There only a link without words, a note's sign, is known as one. */
function isInnerLink(link: Element): boolean {
  const address = link.getAttribute('href') ?? '#';
  return address.startsWith('#') || (address.includes('#') && !/\p{L}{2}/u.test(link.textContent!));
}

/** Makes plain text of links to places inside a file or web page, such as its notes: they are not in the book. */
export function dropInnerLinks(container: Element) {
  for (const link of container.querySelectorAll('a')) {
    if (!isInnerLink(link)) continue;
    // A note's number must not grow into its first word, nor into "2. Korinther". A bookmark, without an address, may end within "1998".
    const firstLetter = link.hasAttribute('href') ? /^[\p{L}\p{N}„»"]/u : /^\p{L}/u;
    if (/^\[?\d+\]?$/.test(link.textContent!) && firstLetter.test(link.nextSibling?.textContent ?? '')) link.append(' ');
    link.replaceWith(...link.childNodes);
  }
}

/** So much markup is cleaned in one go. */
const sliceLength = 40_000;

/**
 * Takes out of a book's HTML that came from outside what could act; all else stays as it is. Leaves the window its turns. Rejects with
 * a sentence for the author when it is nested too deep to be shown.
 */
export async function cleanBookHtml(html: string): Promise<string> {
  if (isNestedTooDeep(html)) throw new Error(tooDeepText);
  const pace = new Pace();
  let clean = '';
  let slice = '';
  const take = () => {
    clean += cleanHtml(slice).innerHTML;
    slice = '';
  };
  for (const node of parseInert(withoutFrameset(html)).childNodes) {
    if (node.nodeType === 1) slice += (node as Element).outerHTML;
    else if (node.nodeType === 3) slice += escapeXml(node.nodeValue);
    if (slice.length < sliceLength) continue;
    take();
    await pace.next();
  }
  take();
  return clean;
}

/** The same for all pages of a book. */
export async function cleanBookPages(pages: readonly string[]): Promise<string[]> {
  const clean: string[] = [];
  for (const page of pages) clean.push(await cleanBookHtml(page));
  return clean;
}

/** The program's own HTML, parsed in an inert document: no picture loads, no handler runs. Clean foreign HTML first. */
export function parseInert(html: string | LongText, longest?: number): HTMLElement {
  if (html instanceof LongText) return parseParts(html, longest);
  const { body } = document.implementation.createHTMLDocument();
  body.innerHTML = html;
  return body;
}

/** The parts have to be whole elements. */
function parseParts({ parts }: LongText, longest?: number): HTMLElement {
  const [first = [], ...others] = inGroups(parts, longest);
  const body = parseInert(joined(first));
  for (const group of others) for (const node of [...parseInert(joined(group)).childNodes]) body.append(node);
  return body;
}
