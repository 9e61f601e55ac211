import type { Node } from 'prosemirror-model';
import { acceptedValue } from './css-values';
import type { BlockLayout } from './published';

export const lineHeights: readonly string[] = ['1', '1.15', '1.25', '1.5', '1.75', '2'];

/** What a heading can have. */
const shared = {
  textAlign: null,
  lineHeight: null,
  keepWithNext: false,
  pageBreakBefore: false,
  firstLineIndentMm: null,
  widowOrphan: null,
  frontMatterGapMm: null,
} satisfies Partial<BlockLayout>;

export const headingLayout = asAttributes(shared);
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

/** Reads the layout of a paragraph or heading element. Each attribute stands for itself; one that makes no sense is left out. */
export function alignAttrs(element: HTMLElement): BlockLayout {
  const data = (name: string) => element.getAttribute(`data-tk-${name}`);
  const align = element.style.textAlign || acceptedValue(element.ownerDocument, 'text-align', element.getAttribute('align') ?? '');
  const lineHeight = element.style.lineHeight;
  const widowControl = data('widow-control');
  const role = data('toc-role');
  const tocId = data('toc-id');
  const level = data('toc-level');
  return {
    textAlign: align && align !== 'start' ? align : null,
    lineHeight: lineHeights.includes(lineHeight) ? lineHeight : null,
    keepWithNext: data('keep-next') === '1',
    pageBreakBefore: data('page-break-before') === '1',
    firstLineIndentMm: data('first-line-mm') ? within(data('first-line-mm'), 30) : null,
    widowOrphan: widowControl === 'on' || (widowControl === 'off' ? false : null),
    frontMatterGapMm: within(data('frontmatter-gap-mm'), 80),
    tocRole: role === 'title' || role === 'entry' ? role : null,
    tocId: tocId && /^[\w-]{1,80}$/.test(tocId) ? tocId : null,
    tocLevel: level && /^[123]$/.test(level) ? (Number(level) as 1 | 2 | 3) : null,
    textbox: element.classList.contains('editor-textbox') || data('textbox') === '1',
  };
}

function within(text: string | null, most: number): number | null {
  const value = text === null ? Number.NaN : Number(text);
  return value >= 0 && value <= most ? value : null;
}

/** The attributes that draw a paragraph or heading with its layout, and from which `alignAttrs` reads it again. */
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
