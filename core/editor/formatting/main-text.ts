import type { Node } from 'prosemirror-model';
import {
  type FrontBlock,
  type FrontLine,
  frontBlock,
  longestFront,
  type ManuscriptBlock,
  runsText,
  titlePages,
} from '../../model/published';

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
  const { titleLine: isTitle, pageBreakBefore: beginsPage, level } = block.attrs;
  return { kind: frontNode(block), text: block.textBetween(0, block.content.size, '\n', '\n'), isTitle, beginsPage, level };
}

/** The index of the block behind the title pages, the inserted ones and those set by hand. */
export const titlePagesEnd = (book: readonly Node[], bookTitle?: string) =>
  titlePages(book.slice(0, longestFront).map(frontLine), bookTitle).at(-1)?.to ?? 0;

function storedLine(block: ManuscriptBlock): FrontLine {
  const { type, runs, titleLine: isTitle, pageBreakBefore: beginsPage } = block;
  return { kind: frontBlock(block), text: runsText(runs), isTitle, beginsPage, level: Number(type[1]) };
}

const ends = new WeakMap<readonly ManuscriptBlock[], number>();

/** The same for the manuscript, which is read once until it changes. */
export function storedTitlePagesEnd(book: readonly ManuscriptBlock[]): number {
  if (!ends.has(book)) ends.set(book, titlePages(book.slice(0, longestFront).map(storedLine)).at(-1)?.to ?? 0);
  return ends.get(book)!;
}
