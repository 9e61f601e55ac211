import { declarations } from '../../core/model/published';
import { xml } from './xml';

/** Answers the file of a picture within the e-book, null for one that can't be shown. */
export type PictureFile = (address: string) => string | null;

const aligned = /^(left|right|center|justify)$/;

/** Writes a chapter as the inside of an XHTML page. Whatever the book holds, the result is well-formed. */
export function chapterToXhtml(elements: readonly Element[], pictureFile: PictureFile): string {
  const writer = new XhtmlWriter(pictureFile);
  return elements.map(element => writer.block(element)).join('');
}

class XhtmlWriter {
  /** Of empty lines in a row only the first stays. */
  #wasEmpty = false;

  constructor(private readonly pictureFile: PictureFile) {}

  block(node: Node): string {
    if (node.nodeType === 3) return node.nodeValue?.trim() ? `<p>${xml(node.nodeValue)}</p>` : '';
    if (node.nodeType !== 1) return '';
    const element = node as HTMLElement;
    const { tagName } = element;
    if (element.matches('[data-manual-page-break],[data-intentional-blank],[data-book-section-break]')) return '';
    const wasEmpty = this.#wasEmpty;
    this.#wasEmpty = false;
    if (element.classList.contains('scene-divider')) return `<p class="scene-divider">${xml(element.textContent?.trim()) || '⁕'}</p>\n`;
    if (tagName === 'HR') return '<hr/>\n';
    if (tagName === 'IMG') return this.#picture(element);
    if (tagName === 'UL' || tagName === 'OL') return this.#list(element);
    if (/^(P|H[1-6]|PRE)$/.test(tagName)) {
      const text = inline(element);
      if (tagName === 'P' && !element.textContent?.trim()) {
        this.#wasEmpty = true;
        return wasEmpty ? '' : '<p><br/></p>\n';
      }
      const tag = tagName.toLowerCase();
      return `<${tag}${titleLineStyle(element) || alignOf(element)}>${text}</${tag}>\n`;
    }
    const inner = this.#blocks(element);
    return tagName === 'BLOCKQUOTE' ? `<blockquote${alignOf(element)}>${inner}</blockquote>\n` : inner;
  }

  #blocks(parent: Element): string {
    return holdsBlocks(parent) ? [...parent.childNodes].map(node => this.block(node)).join('') : `<p>${inline(parent) || '<br/>'}</p>`;
  }

  #list(element: Element): string {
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

  #picture(element: Element): string {
    const alt = xml(element.getAttribute('alt')?.replace(fileNameOfPicture, ''));
    const file = this.pictureFile(element.getAttribute('src') ?? '');
    if (file) return `<img src="${file}" alt="${alt}"/>\n`;
    return alt && `<p class="no-indent">[Bild: ${alt}]</p>\n`;
  }
}

/** "IMG_2034.png" describes nothing to someone who can't see the picture. */
const fileNameOfPicture = /^[^.]*\.(png|jpe?g|gif|webp|bmp|avif|heic|tiff?)$/i;

const holdsBlocks = (element: Element) =>
  [...element.children].some(child => /^(P|H[1-6]|UL|OL|BLOCKQUOTE|PRE|HR|IMG|DIV)$/.test(child.tagName));

/** Lines of the title pages keep their size and the room above them, in measures that fit every screen. */
function titleLineStyle(element: HTMLElement): string {
  const gap = Number(element.dataset.tkFrontmatterGapMm);
  if (!(gap >= 0)) return '';
  const points = /font-size:\s*([\d.]+)pt/.exec(element.querySelector('span')?.getAttribute('style') ?? '')?.[1];
  const align = element.style.textAlign || 'center';
  return ` style="margin-top:${Math.round(gap / 1.5)}%;font-size:${(Number(points ?? 12) / 12).toFixed(2)}em;text-align:${xml(align)};text-indent:0;"`;
}

function alignOf(element: Element): string {
  const align =
    declarations(element.getAttribute('style') ?? '')
      .findLast(([name]) => name === 'text-align')?.[1]
      .toLowerCase() ?? '';
  return aligned.test(align) ? ` style="text-align:${align};"` : '';
}

const emphasis: Record<string, string> = {
  B: 'strong',
  STRONG: 'strong',
  I: 'em',
  EM: 'em',
  CITE: 'em',
  U: 'u',
  S: 's',
  STRIKE: 's',
  DEL: 's',
  SUB: 'sub',
  SUP: 'sup',
  CODE: 'code',
};

/** Text with its emphasis. Colours, fonts and links stay behind: an e-book follows its reader's settings. */
function inline(parent: Node): string {
  let text = '';
  for (const node of parent.childNodes) {
    if (node.nodeType === 3) text += xml(node.nodeValue);
    if (node.nodeType !== 1) continue;
    const element = node as Element;
    if (element.tagName === 'BR') {
      text += '<br/>';
      continue;
    }
    let inner = inline(element);
    if (!inner) continue;
    for (const tag of tagsOf(element)) inner = `<${tag}>${inner}</${tag}>`;
    text += element.classList.contains('drop-cap') ? `<span class="drop-cap">${inner}</span>` : inner;
  }
  return text;
}

function tagsOf(element: Element): string[] {
  const tag = emphasis[element.tagName];
  const style = new Map(declarations(element.getAttribute('style') ?? ''));
  return [
    tag,
    /^(bold|[6-9]00)/.test(style.get('font-weight') ?? '') && 'strong',
    /^italic/.test(style.get('font-style') ?? '') && 'em',
  ].filter(each => typeof each === 'string');
}
