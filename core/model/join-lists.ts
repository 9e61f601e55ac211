/**
 * Makes running lists and whole quotations of the model's HTML, in which every block stands alone: numbering runs on,
 * deeper items lie in the item above them, further paragraphs in their item or quotation. To be called on a parsed container
 * before it becomes a sheet, a preview or an export. What it makes reads back as the same blocks.
 */
export function joinLists(container: ParentNode) {
  for (const element of [...container.children]) {
    const isList = isListElement(element);
    const item = isList ? element.firstElementChild : element;
    if (!item || (!isList && element.tagName !== 'BLOCKQUOTE')) continue;
    const depth = Number(take(item, 'data-tk-depth') ?? 0);
    const continued = take(item, 'data-tk-continued') === '1';
    moveLayout(item);
    const before = element.previousSibling as Element | null;
    if (before?.nodeType !== 1 || isListElement(before) !== isList || (!isList && before.tagName !== 'BLOCKQUOTE')) continue;
    if (continued) {
      const host = hostAt(before, depth, isList);
      if (!host) continue;
      wrapText(host);
      const paragraph = wrapText(item);
      const id = item.getAttribute('data-block-id');
      if (id) paragraph.setAttribute('data-block-id', id);
      host.append(...item.childNodes);
      element.remove();
    } else if (depth) {
      const host = hostAt(before, depth - 1, isList);
      if (!host) continue;
      if (!isList) wrapText(host);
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

/** Puts the text of an item or quotation that has no paragraph yet into one. */
function wrapText(host: Element): Element {
  if (host.firstElementChild?.tagName === 'P') return host.firstElementChild;
  const paragraph = host.ownerDocument.createElement('p');
  const end = [...host.childNodes].find(node => node.nodeType === 1 && /^(UL|OL|BLOCKQUOTE|P)$/.test(node.nodeName)) ?? null;
  while (host.firstChild && host.firstChild !== end) paragraph.append(host.firstChild);
  host.prepend(paragraph);
  return paragraph;
}

/** The layout belongs to the paragraph: there the sheet looks for it. */
function moveLayout(item: Element) {
  const layout = [...item.attributes].filter(({ name }) => name === 'style' || name.startsWith('data-tk-'));
  if (!layout.length) return;
  const paragraph = wrapText(item);
  for (const { name, value } of layout) {
    paragraph.setAttribute(name, value);
    item.removeAttribute(name);
  }
}
