import { isNumber, labelAttribute, writeLabels } from './list-labels';

/**
 * Makes lists of what Word writes in their place: paragraphs that begin with their sign or number. A copied passage that is a single
 * list counts from 1, for it may go on another one.
 */
export function listsFromWord(container: HTMLElement, isCopied = false) {
  for (const item of container.querySelectorAll('p[style*="mso-list" i]')) {
    const sign = item.querySelector('[style*="mso-list:ignore" i], [style*="mso-list: ignore" i]');
    if (!sign) continue;
    const label = sign.textContent!.trim();
    const tag = isNumber(label) ? 'ol' : 'ul';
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
  if (!container.querySelector('.from-word')) return;
  writeLabels(container);
  const lists = container.querySelectorAll('ol');
  if (isCopied && lists.length === 1) lists[0]!.removeAttribute('start');
}
