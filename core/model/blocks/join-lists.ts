import { type Container, isList, listKind, readNesting, sharedWith } from './nesting';

interface Host extends Container {
  readonly element: Element;
}

/**
 * Makes running lists and whole quotations of the model's HTML, in which every block stands alone: numbering runs on, and
 * what lies in an item or quotation comes to lie in it. To be called on a parsed container before it becomes a sheet, a
 * preview or an export. What it makes is what the sheet writes, and reads back as the same blocks.
 */
export function joinLists(container: ParentNode) {
  let around: readonly Host[] = [];
  for (const element of [...container.children]) {
    const isListElement = element.tagName === 'UL' || element.tagName === 'OL';
    const block = isListElement ? element.firstElementChild : element;
    const usual = isListElement ? [listKind(element), 'li'] : element.tagName === 'BLOCKQUOTE' ? ['blockquote'] : [];
    if (!block) continue;
    const { kinds, joins } = readNesting(block, usual);
    block.removeAttribute('data-tk-within');
    block.removeAttribute('data-tk-joins');
    const isNext = around[0]?.element === element.previousSibling;
    const shared = isNext ? sharedWith(around, kinds, joins) : [];
    if (!kinds.length) {
      around = [];
    } else if (isListElement && element.children.length > 1) {
      // A list that the sheet wrote: it is whole already.
      if (shared[0]) shared[0].element.append(...element.children);
      if (shared[0]) element.remove();
      const list = shared[0]?.element ?? element;
      around = [
        { kind: kinds[0]!, element: list },
        { kind: 'li', element: list.lastElementChild! },
      ];
    } else {
      around = place(element, usual.length ? contentOf(block) : [element], shared, kinds);
    }
  }
}

/** Puts a block's content into the containers that go on, and into new ones for the rest. */
function place(element: Element, content: readonly Element[], shared: readonly Host[], kinds: readonly string[]): readonly Host[] {
  const around = [...shared];
  for (const kind of kinds.slice(shared.length)) {
    const made = element.ownerDocument.createElement(isList(kind) ? kind.slice(0, 2) : kind);
    if (kind.includes('=')) made.setAttribute('start', kind.slice(3));
    if (around.length) around.at(-1)!.element.append(made);
    else element.before(made);
    around.push({ kind, element: made });
  }
  around.at(-1)!.element.append(...content);
  if (!content.includes(element)) element.remove();
  return around;
}

/** Text that stands directly at the start of an item or quotation gets its paragraph. So does an empty one. */
export function beginWithParagraph(item: Element) {
  const inner = [...item.childNodes];
  const end = inner.findIndex(node => /^(P|DIV|H[1-6]|UL|OL|BLOCKQUOTE|PRE|HR|IMG|TABLE)$/.test(node.nodeName));
  const text = end < 0 ? inner : inner.slice(0, end);
  if (end < 0 || text.some(node => node.textContent?.trim())) {
    const made = item.ownerDocument.createElement('p');
    made.append(...text);
    item.prepend(made);
  }
}

/** The blocks in an item or quotation. Its id and layout belong to the first. */
function contentOf(item: Element): Element[] {
  beginWithParagraph(item);
  const first = item.firstElementChild!;
  for (const { name, value } of first.tagName === 'P' ? [...item.attributes] : []) {
    if (!first.hasAttribute(name)) first.setAttribute(name, value);
  }
  return [...item.children];
}
