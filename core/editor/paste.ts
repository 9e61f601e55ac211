import { cleanHtml } from '../../lib/clean-html';

/** Formatting that means something in a book. Fonts, sizes and colours of other programs stay behind. */
const kept = ['font-weight', 'font-style', 'text-decoration', 'vertical-align'];

/**
 * Makes clean text of HTML from the clipboard. Text that was copied from a writing sheet keeps its whole formatting;
 * everything else keeps paragraphs, headings, lists, quotations, links, emphasis and centred lines.
 */
export function cleanPasted(html: string): string {
  const container = cleanHtml(html);
  if (!container.querySelector('[data-pm-slice]')) simplify(container);
  return container.innerHTML;
}

function simplify(container: HTMLElement) {
  listsOfWord(container);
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

/** Word writes list items as paragraphs that begin with their sign or number. */
function listsOfWord(container: HTMLElement) {
  for (const item of container.querySelectorAll('p[style*="mso-list" i]')) {
    const sign = item.querySelector('[style*="mso-list:ignore" i], [style*="mso-list: ignore" i]');
    if (!sign) continue;
    const tag = /^\s*(\d+|[a-z]+)[.)]/i.test(sign.textContent ?? '') ? 'ol' : 'ul';
    sign.remove();
    const entry = container.ownerDocument.createElement('li');
    entry.append(...item.childNodes);
    const before = item.previousElementSibling;
    if (before?.nodeName.toLowerCase() === tag && before.classList.contains('from-word')) {
      before.append(entry);
      item.remove();
      continue;
    }
    const list = container.ownerDocument.createElement(tag);
    list.className = 'from-word';
    list.append(entry);
    item.replaceWith(list);
  }
}

/** The sheet has no tables: each row becomes a line, unless its cells hold paragraphs of their own. */
function rowToParagraph(row: HTMLTableRowElement) {
  const parts = [...row.cells].flatMap((cell, index) => [...(index ? [' '] : []), ...cell.childNodes]);
  const line = row.ownerDocument.createElement(row.querySelector('p, div, ul, ol, h1, h2, h3, h4, h5, h6') ? 'div' : 'p');
  line.append(...parts);
  row.replaceWith(line);
}
