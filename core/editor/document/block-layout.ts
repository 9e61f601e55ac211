import type { AttributeSpec, Node } from 'prosemirror-model';
import { lineHeights, readLayout, writeLayout } from '../../model/published';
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
export function layoutAttributes({ attrs }: Node): Record<string, string> {
  const { attributes, style } = writeLayout({ ...attrs, align: attrs.textAlign }, 'paragraph');
  const { class: ofTextbox, ...others } = attributes;
  const classes = [attrs.tocRole && attrs.tocId && `tk-manuscript-toc-${attrs.tocRole}`, ofTextbox].filter(Boolean);
  return {
    ...others,
    ...(classes.length && { class: classes.join(' ') }),
    ...(style.length && { style: style.map(declaration => declaration.join(': ')).join('; ') }),
  };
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
