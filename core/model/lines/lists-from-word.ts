import { inLetters, roman } from '../../../lib/roman';
import { isListNumber, labelAttribute, writeLabels } from './list-labels';

/** Foreign markup may name any first number. */
const countsByLetters = ({ type, start }: HTMLOListElement) => /^[ai]$/i.test(type) && start > 0 && start < 1000;

/** HTML tells neither dot nor bracket. */
function letterLabel(type: string, number: number): string {
  const isSmall = type === type.toLowerCase();
  const letter = /i/i.test(type) ? roman(number) : inLetters(number);
  return isSmall ? `${letter.toLowerCase()})` : `${letter}.`;
}

const isHeading = (element: Element | null) => /^H\d$/.test(element?.nodeName ?? '');

/** Other programs number headings as a list, and web pages list their posts. In the book no point begins with a heading. */
function headingsFromLists(container: HTMLElement) {
  for (const list of [...container.querySelectorAll<HTMLOListElement>('ol, ul')].toReversed()) {
    const items = [...list.children];
    if (!items.every(item => isHeading(item) || isHeading(item.firstElementChild))) continue;
    for (const [index, { firstElementChild: heading }] of list.nodeName === 'OL' ? items.entries() : []) {
      if (isHeading(heading) && !/^\s*\d+[.)]/.test(heading!.textContent!)) heading!.prepend(`${list.start + index}. `);
    }
    list.replaceWith(...items.flatMap(item => (isHeading(item) ? item : [...item.childNodes])));
  }
}

/**
 * Makes lists of what Word writes in their place: paragraphs that begin with their sign or number. The letters that other programs' lists
 * count by are text in the book. A copied passage that is a single list counts from 1, for it may go on another one.
 */
export function listsFromWord(container: HTMLElement, isCopied = false) {
  headingsFromLists(container);
  for (const list of container.querySelectorAll('ol')) {
    const items = countsByLetters(list) ? [...list.children].filter(({ nodeName }) => nodeName === 'LI') : [];
    for (const [index, item] of items.entries()) item.setAttribute(labelAttribute, letterLabel(list.type, list.start + index));
  }
  // A heading keeps its number, with one blank for those that stand for a tab.
  for (const sign of container.querySelectorAll(':is(h1, h2, h3, h4, h5, h6) [style*="mso-list:ignore" i]')) {
    sign.replaceWith(`${sign.textContent!.trim()} `);
  }
  for (const item of container.querySelectorAll('p[style*="mso-list" i]')) {
    const sign = item.querySelector('[style*="mso-list:ignore" i], [style*="mso-list: ignore" i]');
    if (!sign) continue;
    const label = sign.textContent!.trim();
    const tag = isListNumber(label) ? 'ol' : 'ul';
    sign.remove();
    const entry = container.ownerDocument.createElement('li');
    entry.append(...item.childNodes);
    if (tag === 'ol') entry.setAttribute(labelAttribute, label);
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
  const isFromWord = container.querySelector('.from-word');
  if (isFromWord || container.querySelector(`[${labelAttribute}]`)) writeLabels(container);
  if (isCopied && isFromWord && container.childElementCount === 1) container.firstElementChild!.removeAttribute('start');
}
