import type { Node } from 'prosemirror-model';
import { type FrontBlock, type FrontLine, isSetApart, longestFront, titlePages } from '../../model/published';

/** What a top-level node of the writing sheet says about the book's first pages. */
export function frontNode({ type, attrs, textContent }: Node): FrontBlock {
  if (attrs.tocRole) return 'contents';
  if (attrs.frontMatterGapMm != null) return 'title';
  if (type.name === 'pageBreak' || type.name === 'blankPage') return 'break';
  if (type.name === 'heading' && attrs.level <= 3) return 'heading';
  if (type.name === 'image') return 'picture';
  return type.name === 'paragraph' && !textContent.trim() ? 'blank' : 'text';
}

function frontLine(block: Node): FrontLine {
  const { textAlign, titleLine: isTitle, pageBreakBefore: beginsPage } = block.attrs;
  const isItalic = ({ marks }: Node) => marks.some(({ type }) => type.name === 'em');
  const isApart = isSetApart(textAlign) || block.children.every(isItalic);
  return { kind: frontNode(block), text: block.textContent, isApart, isTitle, beginsPage };
}

/** The index of the block behind the pages that are surely no text: short ones may be poems. */
export const titlePagesEnd = (book: readonly Node[]) => titlePages(book.slice(0, longestFront).map(frontLine)).sureEnd;

/** Whether all words of a line are bold, as those of a title without a heading's style. */
export function isAllBold(line: Element): boolean {
  const text = line.textContent!.trim();
  const bold = Array.from(line.querySelectorAll('b,strong'), ({ textContent }) => textContent).join('');
  return !!text && bold.trim() === text;
}
