import { cleanHtml, dropInnerLinks, parseInert } from '../../../lib/clean-html';
import { deepestNesting, isNestedTooDeep } from '../../../lib/too-deep';
import { listsFromWord, textInLines } from '../../model/published';
import { linesOf, withoutSeparators } from './foreign-text';

/** Formatting that means something in a book. Fonts, sizes and colours of other programs stay behind. */
const kept = ['font-weight', 'font-style', 'text-decoration', 'vertical-align'];
const keptAttributes = /^(href|src|alt|title|start|data-tk-first-line-mm)$/;

/**
 * Makes clean text of HTML from the clipboard. Text that was copied from a writing sheet keeps its whole formatting;
 * everything else keeps paragraphs, headings, lists, quotations, links, emphasis and centred lines.
 */
export function cleanPasted(html: string): string {
  if (isNestedTooDeep(html)) return textOnly(html);
  const container = cleanHtml(/<(?:img|pre)\b|white-space: pre/i.test(html) ? withPlainSigns(html) : html);
  const slices = container.querySelectorAll('[data-pm-slice]');
  for (const slice of slices) slice.setAttribute('data-pm-slice', checkedSlice(slice.getAttribute('data-pm-slice')!));
  if (slices.length) keepLastBreaks(container);
  else simplify(container);
  if (/<meta\b[^<>]*"(?:Libre|Open)Office|mso-tab-count/i.test(html)) keepColumns(container);
  return container.innerHTML;
}

/**
 * Word processors write tabs as they were typed, which a browser drops. Within a line they are the columns of a list; at its start the book sets
 * in by itself.
 */
function keepColumns(container: HTMLElement) {
  for (const paragraph of container.querySelectorAll<HTMLElement>(':scope > p')) {
    // Behind a line end tabs only set in the markup.
    const html = paragraph.innerHTML.replace(/(^|<br>)\s+|\n\t*/g, (_, start) => start ?? ' ');
    if (!/\S.*\t.*\S/.test(textInLines(html))) continue;
    paragraph.innerHTML = html;
    paragraph.style.whiteSpace = 'pre';
  }
}

/** Without its tags it can be read. */
function textOnly(html: string): string {
  const lines = html.split(/<\/?(?:p|div|li|br|h[1-6]|blockquote)\b[^<>]*>/i).map(line => line.replace(/<[^<>]*>/g, '').trim());
  return lines.map(line => line && `<p>${line.replaceAll('<', '&lt;')}</p>`).join('');
}

/**
 * Copied text says how open its ends are and what it stood in, and the framework builds whatever is named there. It may name lists
 * and quotations, and no attribute but a list's first number.
 */
function checkedSlice(written: string): string {
  const [, ends = '0 0', context = ''] = /^(\d{1,3} \d{1,3}) (.*)/.exec(written) ?? [];
  const around = [...context.matchAll(/"(blockquote|bullet_list|ordered_list|list_item)",(?:\{"order":(\d{1,9})\})?/g)];
  const checked = around.slice(-deepestNesting).flatMap(([, name, order]) => [name, order ? { order: Number(order) } : null]);
  return `${ends} ${JSON.stringify(checked)}`;
}

/** The framework passes over a line break at the end of a paragraph. Here it is the end of a verse that was copied with it. */
function keepLastBreaks(container: HTMLElement) {
  for (const lineBreak of container.querySelectorAll('br')) if (!lineBreak.nextSibling) lineBreak.after(new Comment());
}

/** What only the whole markup tells: pictures that stand for emojis, and where a line ends in plain text. */
function withPlainSigns(html: string): string {
  const page = parseInert(html);
  if (page.querySelector('[data-pm-slice]')) return html;
  for (const image of page.querySelectorAll('img')) if (isEmoji(image)) image.replaceWith(image.alt);
  for (const block of page.querySelectorAll('pre')) if (isPlainText(block, page)) block.replaceWith(...paragraphsIn(block));
  for (const text of page.querySelectorAll<HTMLElement>('[style*="white-space: pre"]')) if (!text.closest('pre')) breakLines(text);
  return page.innerHTML;
}

const emoji = /^(?=.*(?:\p{Extended_Pictographic}|\p{Regional_Indicator}|\u20e3))[^\p{L}\s]+$/u;

/** Chats, mail services and many web pages draw each emoji as a picture, and name it in its description. A photo may be described by one. */
function isEmoji(image: HTMLImageElement): boolean {
  const width = Number.parseFloat(image.style.width || image.getAttribute('width') || '100');
  return emoji.test(image.alt) && (width < 100 || !image.src.startsWith('data:'));
}

/** So come a mail without formatting and, alone, a text file in a browser tab. Other preformatted text is program code. */
function isPlainText(block: HTMLPreElement, page: HTMLElement): boolean {
  if (block.className === 'moz-quote-pre') return true;
  const isAlone = block.textContent.trim() === page.textContent.trim();
  return isAlone && block.style.whiteSpace === 'pre-wrap' && !block.querySelector('code, span');
}

/** In chats and posts a line ends as in plain text. */
function breakLines(text: Node) {
  for (const node of [...text.childNodes]) {
    if (node.nodeType !== 3) breakLines(node);
    else if (/\S/.test(node.nodeValue!) && node.nodeValue!.includes('\n')) {
      const lines = node
        .nodeValue!.split('\n')
        .flatMap((line, index) => (index ? [node.ownerDocument!.createElement('br'), line] : [line]));
      node.replaceWith(...lines);
    }
  }
}

function paragraphsIn(block: HTMLPreElement): HTMLParagraphElement[] {
  for (const lineBreak of block.querySelectorAll('br')) lineBreak.replaceWith('\n');
  return linesOf(block.textContent).map(line => {
    const paragraph = block.ownerDocument.createElement('p');
    paragraph.textContent = line || '\u00a0';
    return paragraph;
  });
}

function simplify(container: HTMLElement) {
  // An editor's comments come along from Word, with their signs in the text.
  for (const comment of container.querySelectorAll('[class^="msocom" i]')) comment.remove();
  // On web pages the title of a post leads to the post. In the book it would be underlined.
  for (const link of container.querySelectorAll(':is(h1, h2, h3, h4, h5, h6) a')) link.replaceWith(...link.childNodes);
  dropInnerLinks(container);
  listsFromWord(container, true);
  for (const tab of container.querySelectorAll<HTMLElement>('[style*="mso-tab-count"]')) {
    tab.replaceWith('\t'.repeat(Math.min(20, Number(/mso-tab-count:\s*(\d+)/.exec(tab.getAttribute('style')!)?.[1] ?? 1))));
  }
  for (const row of container.querySelectorAll('tr')) rowToParagraph(row);
  for (const element of container.querySelectorAll<HTMLElement>('*')) {
    const align = element.style.textAlign || element.getAttribute('align')?.toLowerCase();
    const style = kept
      .map(property => [property, element.style.getPropertyValue(property)])
      .filter(([, value]) => value)
      .map(([property, value]) => `${property}: ${value}`);
    if (align === 'center' || align === 'right') style.push(`text-align: ${align}`);
    for (const { name } of [...element.attributes]) if (!keptAttributes.test(name)) element.removeAttribute(name);
    if (style.length) element.setAttribute('style', style.join('; '));
  }
  for (const element of container.querySelectorAll('font, mark, span:not([style])')) element.replaceWith(...element.childNodes);
  readEmptyLines(container);
}

const block = /^(P|DIV|H[1-6]|UL|OL|BLOCKQUOTE|PRE|HR)$/;

/** Programs write an empty line as a block with a blank that cannot break or with line breaks, or as a line break between two blocks. */
function isEmptyLine(element: Element): boolean {
  if (element.nodeName !== 'BR') {
    const holdsLine = element.textContent!.includes('\u00a0') || element.querySelector('br');
    return !/\S/.test(element.textContent!) && !!holdsLine && !element.querySelector('img, hr, p, div, li');
  }
  const isBlockBeside = (side: 'previousSibling' | 'nextSibling') => {
    let beside = element[side];
    while (beside?.nodeName === '#text' && !/\S/.test(beside.nodeValue!)) beside = beside[side];
    return block.test(beside?.nodeName ?? '');
  };
  return isBlockBeside('previousSibling') && isBlockBeside('nextSibling');
}

/** Each empty line is an empty paragraph, but for those that only part the paragraphs of a mail or note. */
function readEmptyLines(container: HTMLElement) {
  const empty = new Set([...container.querySelectorAll('p, div, h1, h2, h3, h4, h5, h6, br')].filter(isEmptyLine));
  const inMail = [...container.querySelectorAll('div, br')].filter(line => {
    if (empty.has(line)) return line.nodeName === 'DIV' || line.nextElementSibling!.nodeName === 'DIV';
    return line.nodeName === 'DIV' && /\S/.test(line.textContent!) && !line.querySelector('div');
  });
  const kept = new Set(withoutSeparators(inMail, line => empty.has(line)));
  for (const line of inMail) if (!kept.has(line)) line.remove();
  for (const line of empty) line.replaceWith(container.ownerDocument.createElement('p'));
}

/** The sheet has no tables: each row becomes a line, unless its cells hold paragraphs of their own. */
function rowToParagraph(row: HTMLTableRowElement) {
  const parts = [...row.cells].flatMap((cell, index) => [...(index ? [' '] : []), ...cell.childNodes]);
  const line = row.ownerDocument.createElement(row.querySelector('p, div, ul, ol, h1, h2, h3, h4, h5, h6') ? 'div' : 'p');
  line.append(...parts);
  row.replaceWith(line);
}
