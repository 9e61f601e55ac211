import type { Node } from 'prosemirror-model';
import { readLayout } from '../model/published';
import type { BlockLayout } from './published';

/** What every text block can have. */
const shared = {
  textAlign: null,
  lineHeight: null,
  keepWithNext: false,
  pageBreakBefore: false,
  firstLineIndentMm: null,
  widowOrphan: null,
  frontMatterGapMm: null,
} satisfies Partial<BlockLayout>;

export const sharedLayout = asAttributes(shared);
export const paragraphLayout = asAttributes({
  ...shared,
  tocRole: null,
  tocId: null,
  tocLevel: null,
  textbox: false,
} satisfies BlockLayout);

function asAttributes(defaults: Partial<BlockLayout>) {
  return Object.fromEntries(Object.entries(defaults).map(([name, value]) => [name, { default: value }]));
}

/** Reads the layout of a text block's element as the manuscript does. What is not set, or not meant for the block, keeps its default. */
export function alignAttrs(element: HTMLElement): Partial<BlockLayout> {
  const { align, ...layout } = readLayout(element, 'paragraph');
  const attribute = element.getAttribute('align')?.toLowerCase() ?? '';
  return { ...layout, textAlign: align ?? (/^(left|center|right|justify)$/.test(attribute) ? attribute : null) };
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
  if (layout.textbox) {
    attributes['data-tk-textbox'] = '1';
    attributes.class = attributes.class ? `${attributes.class} editor-textbox` : 'editor-textbox';
  }
  if (style.length) attributes.style = style.join('; ');
  return attributes;
}
