import type { AttributeSpec, Node } from 'prosemirror-model';
import { lineHeights, readLayout } from '../../model/published';
import type { BlockLayout } from '../published';
import { attribute, isFlag, oneOf, within } from './attributes';

/** What every text block can have. */
export const sharedLayout = {
  textAlign: attribute(oneOf('left', 'right', 'center', 'justify', 'start', 'end'), null),
  lineHeight: attribute(oneOf(...lineHeights), null),
  keepWithNext: attribute(isFlag, false),
  pageBreakBefore: attribute(isFlag, false),
  firstLineIndentMm: attribute(within(0, 30), null),
  widowOrphan: attribute(isFlag, null),
  frontMatterGapMm: attribute(within(0, 80), null),
  titleLine: attribute(isFlag, false),
};

export const paragraphLayout: Record<keyof BlockLayout, AttributeSpec> = {
  ...sharedLayout,
  tocRole: attribute(oneOf('title', 'entry'), null),
  tocId: attribute(id => typeof id === 'string' && /^[\w-]{1,80}$/.test(id), null),
  tocLevel: attribute(oneOf(1, 2, 3), null),
  textbox: attribute(isFlag, false),
};

/** Reads the layout of a text block's element as the manuscript does. What is not set, or not meant for the block, keeps its default. */
export function alignAttrs(element: HTMLElement): Partial<BlockLayout> {
  const { align, ...layout } = readLayout(element, 'paragraph');
  const named = element.getAttribute('align')?.toLowerCase() ?? '';
  return { ...layout, textAlign: align ?? (/^(left|center|right|justify)$/.test(named) ? named : null) };
}

/** The attributes that draw a text block with its layout, and from which `alignAttrs` reads it again. */
export function layoutAttributes(node: Node): Record<string, string> {
  const layout = node.attrs as BlockLayout;
  const attributes: Record<string, string> = {};
  const style: string[] = [];
  if (layout.textAlign) style.push(`text-align: ${layout.textAlign}`);
  if (layout.lineHeight) style.push(`line-height: ${layout.lineHeight}`);
  if (layout.tocRole && layout.tocId) {
    attributes['data-tk-toc-role'] = layout.tocRole;
    attributes['data-tk-toc-id'] = layout.tocId;
    if (layout.tocRole === 'entry' && layout.tocLevel) attributes['data-tk-toc-level'] = String(layout.tocLevel);
    attributes.class = `tk-manuscript-toc-${layout.tocRole}`;
  }
  if (layout.frontMatterGapMm != null) {
    attributes['data-tk-frontmatter-gap-mm'] = String(layout.frontMatterGapMm);
    style.push(`margin-top:${layout.frontMatterGapMm}mm`);
  }
  if (layout.keepWithNext) attributes['data-tk-keep-next'] = '1';
  if (layout.pageBreakBefore) attributes['data-tk-page-break-before'] = '1';
  if (layout.firstLineIndentMm != null) {
    attributes['data-tk-first-line-mm'] = String(layout.firstLineIndentMm);
    style.push(`--tk-first-line-mm: ${layout.firstLineIndentMm}mm`);
  }
  if (layout.widowOrphan != null) attributes['data-tk-widow-control'] = layout.widowOrphan ? 'on' : 'off';
  if (layout.titleLine) attributes['data-tk-title-line'] = '1';
  if (layout.textbox) {
    attributes['data-tk-textbox'] = '1';
    attributes.class = attributes.class ? `${attributes.class} editor-textbox` : 'editor-textbox';
  }
  if (style.length) attributes.style = style.join('; ');
  return attributes;
}

/**
 * Whether the Enter key before a line of a title page has left the space above it to this empty line. Any other line, such as the first
 * of a chapter, is set differently and does not become one of a title page.
 */
export function hasPushed(empty: Node, line: Node): boolean {
  const gap = empty.attrs.frontMatterGapMm;
  if (gap == null || empty.content.size || line.attrs.frontMatterGapMm != null) return false;
  return empty.hasMarkup(line.type, { ...line.attrs, frontMatterGapMm: gap });
}
