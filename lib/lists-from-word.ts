/** Makes lists of what Word writes in their place: paragraphs that begin with their sign or number. */
export function listsFromWord(container: HTMLElement) {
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
