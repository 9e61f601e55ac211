import { escapeXml } from '../../../lib/text';

/** The attribute by which an item says how its own document labels it: "3.", "c)", "§ 1". */
export const labelAttribute = 'data-tk-label';

/** The start of a numbered item, for HTML that `writeLabels` gets. */
export const labelledItem = (label = '') => (label ? `<li ${labelAttribute}="${escapeXml(label)}">` : '<li>');

/** Whether the sign of an item counts. A letter alone is a bullet in a font of ornaments. */
export const isListNumber = (sign: string) => /\d|[A-Za-z][.)]/.test(sign);

/** How an item begins in plain text, by the number of items around it and, in a list that counts, its own number. */
export const signInText = (depth: number, number: number | null) => `${'    '.repeat(depth)}${number === null ? '•' : `${number}.`} `;

/** What the lists of a book can write by themselves. */
const plainNumber = /^([1-9]\d{0,5})[.)]?$/;

const isList = (node: Node | null): node is HTMLElement => /^[OU]L$/.test(node?.nodeName ?? '');

/** Where a deeper list begins, some programs put an item around it that has nothing else. A note, behind a rule, may be a list. */
const isShell = (item: Element) => isList(item.firstChild) && !item.matches(`[${labelAttribute}], hr + ol > li`);

function countLists(around: Element | null | undefined): number {
  const list = around?.closest('ol, ul');
  return list ? 1 + countLists(list.parentElement) : 0;
}

/**
 * Has each numbered item begin with the label that its document shows. A list of the book counts 1, 2, 3, from any number on; any other
 * label becomes a part of the text, set in by its depth. What has none in between belongs to the item above it.
 */
export function writeLabels(container: ParentNode) {
  const items = [...container.querySelectorAll('li')];
  const depths = new Map(items.map(item => [item, countLists(item)]));
  for (const item of items) if (isShell(item)) item.replaceWith(...item.childNodes);
  for (const list of container.querySelectorAll('ol, ul')) if ([...list.children].every(isList)) list.replaceWith(...list.childNodes);
  for (const list of container.querySelectorAll('ol')) {
    if ([...list.children].some(item => item.hasAttribute(labelAttribute))) writeList(list, depths);
  }
}

function emptyLine(document: Document): Element {
  const line = document.createElement('p');
  line.append(document.createElement('br'));
  return line;
}

type Depths = ReadonlyMap<Element, number>;

function writeList(list: HTMLOListElement, depths: Depths) {
  const { ownerDocument: document, previousElementSibling: before } = list;
  // Notes that an editor has added go on in the list of the book's own.
  let open = before?.nodeName === 'OL' ? (before as HTMLOListElement) : null;
  for (const item of [...list.children]) {
    const label = item.getAttribute(labelAttribute);
    item.removeAttribute(labelAttribute);
    const number = Number(plainNumber.exec(label ?? '')?.[1]);
    if (number) {
      if (!open || number !== open.start + open.childElementCount) {
        // The sheet takes a neighbour that begins with 1 for more of the same list.
        if (open && number === 1) list.before(emptyLine(document));
        open = document.createElement('ol');
        if (number > 1) open.start = number;
        list.before(open);
      }
      open.append(item);
    } else if (label) {
      list.before(...typedItem(item, label, depths));
      open = null;
    } else {
      const content = item.nodeName === 'LI' ? contentOf(item) : [item];
      if (open?.lastElementChild) open.lastElementChild.append(...content);
      else list.before(...content);
    }
  }
  list.remove();
}

const isBlock = ({ nodeName }: Node) => /^(P|H\d|[OU]L|BLOCKQUOTE|DIV|HR|TABLE)$/.test(nodeName);

/** What an item holds. It begins with a paragraph. */
function contentOf(item: Element): ChildNode[] {
  const content = [...item.childNodes];
  if (content[0]?.nodeName === 'P') return content;
  const end = content.findIndex(isBlock);
  const line = item.ownerDocument.createElement('p');
  line.append(...content.splice(0, end < 0 ? content.length : end));
  return [line, ...content];
}

/** Where a label looks like all of its line: chapters whose titles are bold lines that count by themselves have bold numbers, too. */
function wholeText(line: Element): Element {
  const inner = line.childNodes.length === 1 ? line.firstElementChild : null;
  return inner && /^(B|STRONG|I|EM)$/.test(inner.nodeName) ? wholeText(inner) : line;
}

/** As deep as the text of the book's lists. */
const indentMm = 5;

/** An item's content, which begins with the label. */
function typedItem(item: Element, label: string, depths: Depths): ChildNode[] {
  const content = contentOf(item);
  const line = content[0] as HTMLElement;
  const around = item.parentElement!.closest('li');
  const indent = indentMm * (depths.get(item)! - 1 - (around ? depths.get(around)! : 0));
  if ((indent || !around) && !line.style.textAlign) line.dataset.tkFirstLineMm = String(Math.min(30, indent));
  wholeText(line).prepend(/^\S/.test(line.textContent!) ? `${label} ` : label);
  return content;
}
