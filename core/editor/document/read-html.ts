import { DOMParser, type Node, type Schema, type Slice } from 'prosemirror-model';
import { parseInert } from '../../../lib/clean-html';
import { joinLists } from '../../model/published';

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
  for (const image of container.querySelectorAll('p > img:only-child')) {
    if (!image.parentElement!.textContent?.trim()) image.parentElement!.replaceWith(image);
  }
  for (const host of container.querySelectorAll('li, blockquote')) wrapText(host);
  return container;
}

/** Text that stands directly in a list item or quotation gets its paragraph here; the framework would eat blanks at its start. */
function wrapText(host: Element) {
  const end = [...host.childNodes].findIndex(node => /^(P|DIV|H[1-6]|UL|OL|BLOCKQUOTE|PRE|HR|IMG)$/.test(node.nodeName));
  const text = [...host.childNodes].slice(0, end < 0 ? undefined : end);
  if (end >= 0 && !text.some(node => node.textContent?.trim())) return;
  const paragraph = host.ownerDocument.createElement('p');
  paragraph.append(...text);
  host.prepend(paragraph);
}
