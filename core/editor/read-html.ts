import { DOMParser, type Node, type Schema, type Slice } from 'prosemirror-model';
import { parseInert } from '../../lib/clean-html';
import { joinLists } from '../model/published';

/** Reads the program's own HTML into a document. Blank text gives one empty paragraph. Nothing of it runs or loads meanwhile. */
export function readHtml(schema: Schema, html: string): Node {
  return DOMParser.fromSchema(schema).parse(prepare(parseInert(html.trim() || '<p><br></p>')), { preserveWhitespace: true });
}

/** Reads HTML to be put into text: its first and last paragraph are open, so that they join what is around them. */
export function readSlice(schema: Schema, container: HTMLElement): Slice {
  return DOMParser.fromSchema(schema).parseSlice(prepare(container), { preserveWhitespace: true });
}

/** Brings markup that the schema would tear apart into its own shape. */
function prepare(container: HTMLElement): HTMLElement {
  joinLists(container);
  for (const list of container.querySelectorAll('ul + ul, ol + ol')) joinWithPrevious(list);
  for (const image of container.querySelectorAll('p > img:only-child')) {
    if (!image.parentElement!.textContent?.trim()) image.parentElement!.replaceWith(image);
  }
  for (const block of container.querySelectorAll<HTMLElement>('li, blockquote')) passLayoutOn(block);
  return container;
}

/** The manuscript keeps list items one by one; on the sheet neighbours of one kind are one list, or its numbers would not run on. */
function joinWithPrevious(list: Element) {
  const previous = list.previousElementSibling!;
  if (list.previousSibling !== previous && list.previousSibling?.textContent?.trim()) return;
  previous.append(...list.childNodes);
  list.remove();
}

/** Layout that stands on a list item or quotation belongs to the paragraph in it. */
function passLayoutOn(block: HTMLElement) {
  const layout = [...block.attributes].filter(({ name }) => name === 'style' || name === 'align' || name.startsWith('data-tk-'));
  if (!layout.length) return;
  const paragraph = block.ownerDocument.createElement('p');
  for (const { name, value } of layout) {
    paragraph.setAttribute(name, value);
    block.removeAttribute(name);
  }
  while (block.firstChild && !isBlock(block.firstChild)) paragraph.append(block.firstChild);
  if (paragraph.firstChild || !block.firstChild) block.prepend(paragraph);
}

function isBlock(node: ChildNode): boolean {
  return /^(P|DIV|H[1-6]|UL|OL|BLOCKQUOTE|PRE|HR|IMG|TABLE)$/.test(node.nodeName);
}
