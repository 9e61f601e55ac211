import { DOMParser, type Node, type Schema, type Slice } from 'prosemirror-model';
import { parseInert } from '../../../lib/clean-html';
import { beginWithParagraph, joinLists } from '../../model/published';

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
  // The framework would eat blanks at the start of such text.
  for (const host of container.querySelectorAll('li, blockquote')) beginWithParagraph(host);
  return container;
}
