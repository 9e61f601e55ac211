import { cleanHtml } from '../../../lib/clean-html';
import { listsFromWord } from '../../../lib/lists-from-word';
import { deepestNesting, isNestedTooDeep } from '../../../lib/too-deep';

/** Formatting that means something in a book. Fonts, sizes and colours of other programs stay behind. */
const kept = ['font-weight', 'font-style', 'text-decoration', 'vertical-align'];

/**
 * Makes clean text of HTML from the clipboard. Text that was copied from a writing sheet keeps its whole formatting;
 * everything else keeps paragraphs, headings, lists, quotations, links, emphasis and centred lines.
 */
export function cleanPasted(html: string): string {
  if (isNestedTooDeep(html)) return textOnly(html);
  const container = cleanHtml(html);
  const slices = container.querySelectorAll('[data-pm-slice]');
  for (const slice of slices) slice.setAttribute('data-pm-slice', checkedSlice(slice.getAttribute('data-pm-slice')!));
  if (slices.length) keepLastBreaks(container);
  else simplify(container);
  return container.innerHTML;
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

function simplify(container: HTMLElement) {
  listsFromWord(container);
  for (const row of container.querySelectorAll('tr')) rowToParagraph(row);
  for (const element of container.querySelectorAll<HTMLElement>('*')) {
    const align = element.style.textAlign || element.getAttribute('align')?.toLowerCase();
    const style = kept
      .map(property => [property, element.style.getPropertyValue(property)])
      .filter(([, value]) => value)
      .map(([property, value]) => `${property}: ${value}`);
    if (align === 'center' || align === 'right') style.push(`text-align: ${align}`);
    for (const { name } of [...element.attributes]) if (!/^(href|src|alt|title|start)$/.test(name)) element.removeAttribute(name);
    if (style.length) element.setAttribute('style', style.join('; '));
  }
  for (const element of container.querySelectorAll('font, mark')) element.replaceWith(...element.childNodes);
  // Writing programs mark an empty line by a blank that cannot break.
  for (const paragraph of container.querySelectorAll('p')) if (paragraph.textContent === '\u00a0') paragraph.replaceChildren();
}

/** The sheet has no tables: each row becomes a line, unless its cells hold paragraphs of their own. */
function rowToParagraph(row: HTMLTableRowElement) {
  const parts = [...row.cells].flatMap((cell, index) => [...(index ? [' '] : []), ...cell.childNodes]);
  const line = row.ownerDocument.createElement(row.querySelector('p, div, ul, ol, h1, h2, h3, h4, h5, h6') ? 'div' : 'p');
  line.append(...parts);
  row.replaceWith(line);
}
