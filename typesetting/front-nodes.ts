import type { SheetNode } from '../core/editor/published';
import type { FrontBlock } from '../core/model/published';

/** What a top-level node of the writing sheet says about the book's first pages. */
export function frontNode({ type, attrs, textContent }: SheetNode): FrontBlock {
  if (attrs.tocRole) return 'contents';
  if (attrs.frontMatterGapMm != null) return 'title';
  if (type.name === 'pageBreak' || type.name === 'blankPage') return 'break';
  if (type.name === 'heading' && attrs.level <= 3) return 'heading';
  if (type.name === 'image') return 'picture';
  return type.name === 'paragraph' && !textContent.trim() ? 'blank' : 'text';
}
