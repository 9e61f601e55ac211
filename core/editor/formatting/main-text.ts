import type { Node } from 'prosemirror-model';
import { type FrontBlock, frontPages } from '../../model/published';

/** What a top-level node of the writing sheet says about the book's first pages. */
export function frontNode({ type, attrs, textContent }: Node): FrontBlock {
  if (attrs.tocRole) return 'contents';
  if (attrs.frontMatterGapMm != null) return 'title';
  if (type.name === 'pageBreak' || type.name === 'blankPage') return 'break';
  if (type.name === 'heading' && attrs.level <= 3) return 'heading';
  if (type.name === 'image') return 'picture';
  return type.name === 'paragraph' && !textContent.trim() ? 'blank' : 'text';
}

/** More blocks than title pages and contents have. */
const longestFront = 400;

/** The index of the block with which the main text begins: behind the title pages, the inserted ones and those set by hand. */
export function mainTextStart(book: readonly Node[]): number {
  const blocks = book.slice(0, longestFront);
  let start = frontPages(blocks, frontNode).at(-1)?.to ?? 0;
  for (let index = start; index < blocks.length; index++) {
    const kind = frontNode(blocks[index]!);
    if (kind !== 'break' && kind !== 'heading') continue;
    if (!isTitlePage(blocks.slice(start, index))) break;
    start = kind === 'break' ? index + 1 : index;
    if (kind === 'heading') break;
  }
  return start;
}

const imprint = /©|\bISBN\b|\bImpressum\b|\bCopyright\b|\bAlle Rechte\b/;
const sentenceEnd = /[.!?…:,;–—"“”„«»‹›‘’']$/;

/** A title, a name or a dedication ends without a sign, and few of them stand on a page. */
function isTitlePage(page: readonly Node[]): boolean {
  const lines = page.map(({ textContent }) => textContent.trim()).filter(Boolean);
  return (
    lines.length <= 40 && (lines.some(line => imprint.test(line)) || (lines.length <= 6 && !lines.some(line => sentenceEnd.test(line))))
  );
}
