/*
 * Translates a block's layout from element attributes into model members and back. `readLayout`
 * drops what is absent, malformed or out of range, and `writeLayout` applies the same limits
 * before it returns attributes and style declarations. The bounds 30 and 80, the id pattern and
 * the attribute names therefore have to change on both sides together. Text box and table of
 * contents members pass only for the types that `isParagraph` accepts.
 */
import type { BlockLayout, BlockType } from '../records';
import { lineHeights, readAlign, readLineHeight, styleValue } from './inline-css';

type Writable<T> = { -readonly [K in keyof T]: T[K] };

/** A number attribute within 0 to the limit. */
function millimetres(element: Element, name: string, limit: number): number | undefined {
  const text = element.getAttribute(name)?.trim();
  // `Number('')` would be 0, so an empty attribute has to become NaN, which fails both
  // comparisons. With a limit of 30, "7.5" gives 7.5 and "31" gives undefined.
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
  // In "line-height:1.5;line-height:1.3" the second value reads as the empty text, which still
  // replaces the 1.5 before it; being falsy, it then leaves the member absent.
  const lineHeight = styleValue(style, 'line-height', readLineHeight);
  if (lineHeight) layout.lineHeight = lineHeight;
  if (element.getAttribute('data-tk-keep-next') === '1') layout.keepWithNext = true;
  if (element.getAttribute('data-tk-page-break-before') === '1') layout.pageBreakBefore = true;
  const indent = millimetres(element, 'data-tk-first-line-mm', 30);
  // Zero is a setting of its own, so the test is for undefined and not for a falsy value.
  if (indent !== undefined) layout.firstLineIndentMm = indent;
  const widow = element.getAttribute('data-tk-widow-control');
  // There are three states: "on" is true, "off" is false, and anything else leaves the member
  // absent.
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
  // A role without a valid id is dropped whole, level included. The text box above is read first,
  // so that this return doesn't lose it.
  if ((role !== 'title' && role !== 'entry') || !id || !tocId.test(id)) return;
  layout.tocRole = role;
  layout.tocId = id;
  // Without a match `Number(undefined)` is NaN, which is falsy: "2" sets level 2, "4" sets none.
  const level = Number(/^[123]$/.exec(element.getAttribute('data-tk-toc-level') ?? '')?.[0]);
  if (role === 'entry' && level) layout.tocLevel = level as 1 | 2 | 3;
}

/** The attributes and style declarations from which `readLayout` reads the layout again, in the manuscript and on the sheet. Null is not set. */
export function writeLayout(layout: { readonly [K in keyof BlockLayout]?: BlockLayout[K] | null | false }, type: BlockType) {
  const attributes: Record<string, string> = {};
  const style: [name: string, value: string][] = [];
  const { align, frontMatterGapMm: gap, lineHeight, firstLineIndentMm: indent, widowOrphan, tocRole, tocId: id, tocLevel } = layout;
  if (align && readAlign(align)) style.push(['text-align', align]);
  if (layout.keepWithNext) attributes['data-tk-keep-next'] = '1';
  if (layout.pageBreakBefore) attributes['data-tk-page-break-before'] = '1';
  if (isWithin(gap, 80)) {
    attributes['data-tk-frontmatter-gap-mm'] = String(gap);
    // The margin only shows the gap: `readLayout` takes the number from the attribute and ignores
    // this declaration. The indent below works the same way.
    style.push(['margin-top', `${gap}mm`]);
  }
  // Compared as text, so only the listed spelling is written: "1.5" passes, "1.50" doesn't.
  if (lineHeight && lineHeights.includes(lineHeight)) style.push(['line-height', lineHeight]);
  if (isWithin(indent, 30)) {
    attributes['data-tk-first-line-mm'] = String(indent);
    style.push(['--tk-first-line-mm', `${indent}mm`]);
  }
  // False has to be written as "off" here, while null and undefined write nothing.
  if (typeof widowOrphan === 'boolean') attributes['data-tk-widow-control'] = widowOrphan ? 'on' : 'off';
  if (layout.titleLine) attributes['data-tk-title-line'] = '1';
  if (!isParagraph(type)) return { attributes, style };
  if (layout.textbox) Object.assign(attributes, { class: 'editor-textbox', 'data-tk-textbox': '1' });
  if (tocRole && id && tocId.test(id)) {
    Object.assign(attributes, { 'data-tk-toc-role': tocRole === 'title' ? 'title' : 'entry', 'data-tk-toc-id': id });
    if (tocRole === 'entry' && tocLevel) attributes['data-tk-toc-level'] = String(Number(tocLevel));
  }
  return { attributes, style };
}

/**
 * NaN fails both comparisons, and a number held as text is refused.
 */
function isWithin(value: unknown, limit: number): value is number {
  return typeof value === 'number' && value >= 0 && value <= limit;
}
