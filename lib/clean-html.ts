import createDOMPurify from 'dompurify';
import { Pace } from './async/pause';
import { escapeXml, safeHref } from './text';

const tags = [
  ...['p', 'div', 'section', 'article', 'h1', 'h2', 'h3', 'h4', 'h5', 'h6', 'blockquote', 'pre', 'hr', 'br', 'ul', 'ol', 'li'],
  ...['main', 'header', 'footer', 'aside', 'nav', 'address', 'center', 'dl', 'dt', 'dd', 'details', 'summary', 'caption'],
  ...['table', 'thead', 'tbody', 'tfoot', 'tr', 'td', 'th', 'figure', 'figcaption', 'img'],
  ...['span', 'b', 'strong', 'i', 'em', 'u', 's', 'strike', 'del', 'ins', 'sub', 'sup', 'small', 'mark', 'font', 'a', 'code', 'cite', 'q'],
];
const attributes = [
  'class',
  'style',
  'title',
  'alt',
  'src',
  'href',
  'align',
  'color',
  'face',
  'size',
  'start',
  'type',
  'width',
  'height',
  'contenteditable',
  'colspan',
  'rowspan',
  'lang',
];
/** Pictures come along inside the text or not at all: a foreign address would tell its owner who reads the book. */
export const picture = /^data:image\/(png|jpe?g|gif|webp|bmp|avif);base64,/i;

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
    const style = node.getAttribute('style');
    if (style) {
      // Pictures of a book name their place, too; their width stands in the same style.
      const unplaced = style.replace(/(^|;)\s*position\s*:[^;]*/gi, '').replace(/^;/, '');
      if (!unplaced.trim() || /url\s*\(|expression\s*\(|position\s*:|@import|\\/i.test(unplaced)) node.removeAttribute('style');
      else if (unplaced !== style) node.setAttribute('style', unplaced);
    }
    if (node.nodeName === 'IMG' && !picture.test(node.getAttribute('src') ?? '')) node.remove();
  });
  return purifier;
}

/**
 * Parses foreign HTML in an inert document and keeps only what a book can hold. Nothing of it runs or loads.
 * The result's nodes belong to that inert document: import them before they go into the page.
 */
export function cleanHtml(html: string): HTMLElement {
  return purify().sanitize(html, {
    ALLOWED_TAGS: tags,
    ALLOWED_ATTR: attributes,
    ALLOW_DATA_ATTR: true,
    ALLOW_ARIA_ATTR: false,
    ALLOW_UNKNOWN_PROTOCOLS: true, // links are judged by safeHref above
    ADD_DATA_URI_TAGS: ['img'],
    RETURN_DOM: true,
  }) as HTMLElement;
}

/** So much markup is cleaned in one go. */
const sliceLength = 40_000;

/** Takes out of a book's HTML that came from outside what could act; all else stays as it is. Leaves the window its turns. */
export async function cleanBookHtml(html: string): Promise<string> {
  const pace = new Pace();
  let clean = '';
  let slice = '';
  const take = () => {
    clean += cleanHtml(slice).innerHTML;
    slice = '';
  };
  for (const node of parseInert(html).childNodes) {
    if (node.nodeType === 1) slice += (node as Element).outerHTML;
    else if (node.nodeType === 3) slice += escapeXml(node.nodeValue);
    if (slice.length < sliceLength) continue;
    take();
    await pace.next();
  }
  take();
  return clean;
}

/** The program's own HTML, parsed in an inert document: no picture loads, no handler runs. Clean foreign HTML first. */
export function parseInert(html: string): HTMLElement {
  return new DOMParser().parseFromString(`<!doctype html><body>${html}`, 'text/html').body;
}
