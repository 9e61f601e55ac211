/**
 * Makes running lists and whole quotations of the model's HTML, in which every block stands alone: numbering runs on,
 * deeper items lie in the item above them, further paragraphs in their item or quotation. To be called on a parsed container
 * before it becomes a sheet, a preview or an export. What it makes is what the sheet writes, and reads back as the same blocks.
 */
export function joinLists(container: ParentNode) {
  for (const element of [...container.children]) {
    const isList = isListElement(element);
    const items = isList ? [...element.children] : element.tagName === 'BLOCKQUOTE' ? [element] : [];
    const first = items[0];
    if (!first) continue;
    const depth = Number(take(first, 'data-tk-depth') ?? 0);
    const continued = take(first, 'data-tk-continued') === '1';
    for (const item of items) textIntoParagraph(item);

    const before = element.previousSibling as Element | null;
    if (before?.nodeType !== 1 || isListElement(before) !== isList || (!isList && before.tagName !== 'BLOCKQUOTE')) continue;
    const host = hostAt(before, continued || !depth ? depth : depth - 1, isList);
    if (!host) continue;
    if (continued) {
      const id = first.getAttribute('data-block-id');
      if (id) first.firstElementChild?.setAttribute('data-block-id', id);
      host.append(...first.childNodes);
      element.remove();
    } else if (depth) {
      if (!isList || !runsOn(host.lastElementChild, element)) host.append(element);
    } else if (isList) {
      runsOn(before, element);
    }
  }
}

const isListElement = (element: Element) => element.tagName === 'UL' || element.tagName === 'OL';

function take(element: Element, name: string): string | null {
  const value = element.getAttribute(name);
  if (value !== null) element.removeAttribute(name);
  return value;
}

/** Moves the items into the list before, unless that is of the other kind or the numbering begins anew. */
function runsOn(list: Element | null, next: Element): boolean {
  if (list?.tagName !== next.tagName || next.hasAttribute('start')) return false;
  list.append(...next.children);
  next.remove();
  return true;
}

/** The last item, or the last quotation, that lies so many levels deep. */
function hostAt(root: Element, depth: number, isList: boolean): Element | null {
  let host = isList ? root.lastElementChild : root;
  for (let level = 0; level < depth; level++) {
    const deeper: Element | null = host?.lastElementChild ?? null;
    if (!deeper || (isList ? !isListElement(deeper) : deeper.tagName !== 'BLOCKQUOTE')) return null;
    host = isList ? deeper.lastElementChild : deeper;
  }
  return host;
}

/** Puts the text of an item or quotation into a paragraph, which also takes over how it is set. */
function textIntoParagraph(item: Element) {
  const inner = [...item.childNodes];
  const end = inner.findIndex(node => /^(P|DIV|H[1-6]|UL|OL|BLOCKQUOTE|PRE|HR|IMG|TABLE)$/.test(node.nodeName));
  const text = end < 0 ? inner : inner.slice(0, end);
  const layout = [...item.attributes].filter(({ name }) => name === 'style' || name === 'align' || name.startsWith('data-tk-'));
  if (end >= 0 && !layout.length && text.every(node => !node.textContent?.trim())) return;
  const paragraph = item.ownerDocument.createElement('p');
  for (const { name, value } of layout) {
    paragraph.setAttribute(name, value);
    item.removeAttribute(name);
  }
  paragraph.append(...text);
  item.prepend(paragraph);
}
