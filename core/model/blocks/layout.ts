import type { BlockLayout, BlockType, ManuscriptBlock } from '../records';
import { lineHeights, readAlign, readLineHeight, styleValue } from './inline-css';

type Writable<T> = { -readonly [K in keyof T]: T[K] };

/** A number attribute within 0 to the limit. */
function millimetres(element: Element, name: string, limit: number): number | undefined {
  const text = element.getAttribute(name)?.trim();
  const value = text ? Number(text) : Number.NaN;
  return value >= 0 && value <= limit ? value : undefined;
}

const tocId = /^[\w-]{1,80}$/;

/** Paragraphs of lists and quotations are paragraphs, too. */
const isParagraph = (type: BlockType) => type === 'paragraph' || type === 'list-item' || type === 'blockquote';

/** Reads how a block is set. Everything that is not set stays absent. */
export function readLayout(element: Element, type: BlockType): BlockLayout {
  if (!element.hasAttributes()) return {};
  const layout: Writable<BlockLayout> = {};
  const style = element.getAttribute('style');
  const align = styleValue(style, 'text-align', readAlign);
  if (align) layout.align = align;
  const lineHeight = styleValue(style, 'line-height', readLineHeight);
  if (lineHeight) layout.lineHeight = lineHeight;
  if (element.getAttribute('data-tk-keep-next') === '1') layout.keepWithNext = true;
  if (element.getAttribute('data-tk-page-break-before') === '1') layout.pageBreakBefore = true;
  const indent = millimetres(element, 'data-tk-first-line-mm', 30);
  if (indent !== undefined) layout.firstLineIndentMm = indent;
  const widow = element.getAttribute('data-tk-widow-control');
  if (widow === 'on' || widow === 'off') layout.widowOrphan = widow === 'on';
  const gap = millimetres(element, 'data-tk-frontmatter-gap-mm', 80);
  if (gap !== undefined) layout.frontMatterGapMm = gap;
  if (element.getAttribute('data-tk-title-line') === '1') layout.titleLine = true;
  if (isParagraph(type)) readParagraphOnly(element, layout);
  return layout;
}

function readParagraphOnly(element: Element, layout: Writable<BlockLayout>) {
  if (element.classList.contains('editor-textbox') || element.getAttribute('data-tk-textbox') === '1') layout.textbox = true;
  const role = element.getAttribute('data-tk-toc-role');
  const id = element.getAttribute('data-tk-toc-id');
  if ((role !== 'title' && role !== 'entry') || !id || !tocId.test(id)) return;
  layout.tocRole = role;
  layout.tocId = id;
  const level = Number(/^[123]$/.exec(element.getAttribute('data-tk-toc-level') ?? '')?.[0]);
  if (role === 'entry' && level) layout.tocLevel = level as 1 | 2 | 3;
}

/** Writes the layout as attributes, each with a blank before it. */
export function layoutAttributes(block: ManuscriptBlock): string {
  let text = '';
  const styles: string[] = [];
  const { align, frontMatterGapMm: gap, lineHeight, firstLineIndentMm: indent } = block;
  if (align && readAlign(align)) styles.push(`text-align:${align}`);
  if (block.keepWithNext) text += ' data-tk-keep-next="1"';
  if (block.pageBreakBefore) text += ' data-tk-page-break-before="1"';
  if (isWithin(gap, 80)) {
    text += ` data-tk-frontmatter-gap-mm="${gap}"`;
    styles.push(`margin-top:${gap}mm`);
  }
  if (lineHeight && lineHeights.includes(lineHeight)) styles.push(`line-height:${lineHeight}`);
  if (isWithin(indent, 30)) {
    text += ` data-tk-first-line-mm="${indent}"`;
    styles.push(`--tk-first-line-mm:${indent}mm`);
  }
  if (block.widowOrphan !== undefined) text += ` data-tk-widow-control="${block.widowOrphan ? 'on' : 'off'}"`;
  if (block.titleLine) text += ' data-tk-title-line="1"';
  if (isParagraph(block.type)) text += paragraphAttributes(block);
  return styles.length ? `${text} style="${styles.join(';')}"` : text;
}

function paragraphAttributes(block: ManuscriptBlock): string {
  let text = block.textbox ? ' class="editor-textbox" data-tk-textbox="1"' : '';
  if (!block.tocRole || !block.tocId || !tocId.test(block.tocId)) return text;
  text += ` data-tk-toc-role="${block.tocRole === 'title' ? 'title' : 'entry'}" data-tk-toc-id="${block.tocId}"`;
  if (block.tocRole === 'entry' && block.tocLevel) text += ` data-tk-toc-level="${Number(block.tocLevel)}"`;
  return text;
}

function isWithin(value: unknown, limit: number): value is number {
  return typeof value === 'number' && value >= 0 && value <= limit;
}
