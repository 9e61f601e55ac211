import { type DOMOutputSpec, type Mark, type MarkSpec, type NodeSpec, type ParseRule, Schema } from 'prosemirror-model';
import { isPlainValue } from '../../../lib/plain-css';
import { safeHref } from '../../../lib/text';
import { attribute, isText, oneOf, within } from './attributes';
import { alignAttrs, layoutAttributes, paragraphLayout, sharedLayout } from './block-layout';
import { acceptedValue, declaredFamily, declaredValue } from './css-values';
import { imageAttributes, imageFromElement } from './image-layout';

const blankPageLabel = '▱ Absichtlich eingefügte Leerseite';

/** Blocks that are selected, moved and deleted as one piece. Whatever their element holds is no text of the book. */
const atom: NodeSpec = { group: 'block', atom: true, selectable: true };

const nodes: Record<string, NodeSpec> = {
  doc: { content: 'block+' },
  paragraph: {
    group: 'block',
    content: 'inline*',
    attrs: paragraphLayout,
    parseDOM: [
      { tag: 'p', getAttrs: alignAttrs },
      { tag: 'div.editor-textbox', getAttrs: alignAttrs },
    ],
    toDOM: node => ['p', layoutAttributes(node), 0],
  },
  blockquote: { group: 'block', content: 'block+', defining: true, parseDOM: [{ tag: 'blockquote' }], toDOM: () => ['blockquote', 0] },
  horizontal_rule: { group: 'block', parseDOM: [{ tag: 'hr' }], toDOM: () => ['hr'] },
  heading: {
    group: 'block',
    content: 'inline*',
    definingForContent: true,
    attrs: { level: attribute(oneOf(1, 2, 3, 4, 5, 6), 1), ...sharedLayout },
    parseDOM: [
      { tag: 'h1, h2, h3, h4, h5, h6', getAttrs: element => ({ ...alignAttrs(element), level: Number(element.nodeName.slice(1)) }) },
    ],
    toDOM: node => [`h${node.attrs.level}`, layoutAttributes(node), 0],
  },
  code_block: {
    group: 'block',
    content: 'text*',
    code: true,
    defining: true,
    attrs: sharedLayout,
    parseDOM: [{ tag: 'pre', preserveWhitespace: 'full', getAttrs: alignAttrs }],
    toDOM: node => ['pre', layoutAttributes(node), 0],
  },
  text: { group: 'inline' },
  hard_break: {
    group: 'inline',
    inline: true,
    selectable: false,
    linebreakReplacement: true,
    leafText: () => '\n',
    parseDOM: [{ tag: 'br', priority: 60, ignore: true, getAttrs: element => onlyHoldsLineOpen(element) && null }, { tag: 'br' }],
    toDOM: () => ['br'],
  },
  ordered_list: {
    group: 'block',
    content: 'list_item+',
    attrs: { order: attribute(Number.isInteger, 1) },
    parseDOM: [{ tag: 'ol', getAttrs: element => ({ order: (element as HTMLOListElement).start || 1 }) }],
    toDOM: node => ['ol', node.attrs.order === 1 ? {} : { start: node.attrs.order }, 0],
  },
  bullet_list: { group: 'block', content: 'list_item+', parseDOM: [{ tag: 'ul' }], toDOM: () => ['ul', 0] },
  list_item: { content: 'paragraph block*', defining: true, parseDOM: [{ tag: 'li' }], toDOM: () => ['li', 0] },
  sceneDivider: {
    ...atom,
    attrs: { mark: attribute(isText, '§') },
    parseDOM: [{ tag: '.scene-divider', priority: 60, getAttrs: element => ({ mark: element.textContent?.trim() || '§' }) }],
    toDOM: node => [
      'div',
      { class: 'scene-divider', 'data-block-type': 'scene-divider', contenteditable: 'false' },
      node.attrs.mark || '§',
    ],
  },
  sectionBreak: {
    ...atom,
    parseDOM: [{ tag: 'div[data-book-section-break], div.book-section-break', priority: 60 }],
    toDOM: () => ['div', { class: 'book-section-break', 'data-book-section-break': '1', contenteditable: 'false' }],
  },
  pageBreak: {
    ...atom,
    parseDOM: [{ tag: 'div[data-manual-page-break], hr.page-break', priority: 60 }],
    toDOM: () => ['div', { 'data-manual-page-break': '1', class: 'manual-page-break', contenteditable: 'false' }, ['br']],
  },
  blankPage: {
    ...atom,
    parseDOM: [{ tag: 'div[data-intentional-blank], div.intentional-blank-page', priority: 60 }],
    toDOM: () => [
      'div',
      { 'data-intentional-blank': '1', class: 'intentional-blank-page', contenteditable: 'false' },
      ['span', { class: 'intentional-blank-label' }, blankPageLabel],
    ],
  },
  image: {
    ...atom,
    draggable: true,
    attrs: {
      src: attribute(isText, null),
      alt: attribute(isText, null),
      title: attribute(isText, null),
      widthPercent: attribute(within(10, 100), null),
      imageLayout: attribute(oneOf('left', 'right', 'front'), 'block'),
    },
    parseDOM: [{ tag: 'img[src]', getAttrs: imageFromElement }],
    toDOM: node => ['img', imageAttributes(node)],
  },
};

/** The first mark becomes the outermost element. */
const marks: Record<string, MarkSpec> = {
  link: {
    attrs: { href: attribute(href => typeof href === 'string' && safeHref(href) !== null), title: attribute(isText, null) },
    inclusive: false,
    parseDOM: [
      {
        tag: 'a[href]',
        getAttrs: element => {
          const href = safeHref(element.getAttribute('href')!);
          return href !== null && { href, title: element.getAttribute('title') };
        },
      },
    ],
    toDOM: mark => ['a', mark.attrs, 0],
  },
  em: {
    parseDOM: [{ tag: 'em' }, { tag: 'i' }, { style: 'font-style=italic' }, { style: 'font-style=normal', clearMark: is('em') }],
    toDOM: () => ['em', 0],
  },
  strong: {
    parseDOM: [
      { tag: 'strong' },
      // Some writing programs wrap everything they copy in a <b> that is not bold.
      { tag: 'b', getAttrs: element => element.style.fontWeight !== 'normal' && null },
      { style: 'font-weight', getAttrs: value => /^(bold(er)?|[5-9]\d\d+)$/.test(value) && null },
      { style: 'font-weight', getAttrs: value => /^(normal|lighter|[1-4]\d\d)$/.test(value) && null, clearMark: is('strong') },
    ],
    toDOM: () => ['strong', 0],
  },
  code: { code: true, parseDOM: [{ tag: 'code' }], toDOM: () => ['code', 0] },
  underline: { parseDOM: [{ tag: 'u' }, decoration('underline')], toDOM: () => ['u', 0] },
  strike: { parseDOM: [{ tag: 's' }, { tag: 'del' }, { tag: 'strike' }, decoration('line-through')], toDOM: () => ['s', 0] },
  textColor: styled('color', 'color', 'inherit', [
    {
      tag: 'font[color]',
      consuming: false,
      getAttrs: element => present('color', acceptedValue(element.ownerDocument, 'color', element.getAttribute('color')!)),
    },
  ]),
  dropCap: { inclusive: false, parseDOM: [{ tag: 'span.drop-cap', priority: 60 }], toDOM: () => ['span', { class: 'drop-cap' }, 0] },
  commentLink: {
    attrs: { id: attribute(isText) },
    inclusive: false,
    // Passages may overlap, and each keeps its comment.
    excludes: '',
    parseDOM: [{ tag: 'mark[data-comment-id]', priority: 60, getAttrs: element => present('id', element.dataset.commentId) }],
    toDOM: mark => ['mark', { class: 'manuscript-comment-mark', 'data-comment-id': mark.attrs.id }, 0],
  },
  highlight: styled('background-color', 'color', 'transparent', [
    {
      tag: 'mark:not([data-comment-id], .rep-inline-mark, .spell-inline-mark)',
      getAttrs: element => ({
        color:
          declaredValue(element, 'background-color') ??
          (acceptedValue(element.ownerDocument, 'background-color', element.dataset.color ?? '') || '#f3df9b'),
      }),
    },
  ]),
  fontFamily: styled('font-family', 'family', 'inherit'),
  fontSize: styled('font-size', 'size', 'inherit'),
  // Without buttons: what an imported text brings along stays as it is.
  letterSpacing: styled('letter-spacing', 'spacing', 'normal'),
  superscript: { parseDOM: [{ tag: 'sup' }, { style: 'vertical-align=super' }], toDOM: () => ['sup', 0] },
  subscript: { parseDOM: [{ tag: 'sub' }, { style: 'vertical-align=sub' }], toDOM: () => ['sub', 0] },
};

/** What the writing sheet can hold, in the markup of the manuscript model. */
export function buildSchema(): Schema {
  // A decorative initial would stand apart from the rest of a heading.
  const inHeadings = Object.keys(marks).filter(name => name !== 'dropCap');
  return new Schema({ nodes: { ...nodes, heading: { ...nodes.heading, marks: inHeadings.join(' ') } }, marks });
}

/** A mark that is one inline declaration, read from any element that carries it besides whatever else that element means. */
function styled(property: string, name: string, unset: string, others: ParseRule[] = []): MarkSpec {
  const declared = property === 'font-family' ? declaredFamily : (element: HTMLElement) => declaredValue(element, property);
  return {
    attrs: { [name]: attribute(isPlainValue, null) },
    parseDOM: [
      // Before every other rule, so that a coloured initial or comment anchor keeps its colour.
      {
        tag: `[style*="${property.split('-')[0]}" i]`,
        priority: 70,
        consuming: false,
        getAttrs: element => present(name, element.matches('.rep-inline-mark, .spell-inline-mark') ? null : declared(element)),
      },
      ...others,
    ],
    toDOM: (mark): DOMOutputSpec => [
      'span',
      { style: `${property}: ${mark.attrs[name] ?? unset}`, ...(property === 'background-color' && { 'data-highlight': '1' }) },
      0,
    ],
  };
}

/** The attribute when it has a value; otherwise the rule declines. */
function present(name: string, value: string | null | undefined) {
  return value ? { [name]: value } : false;
}

/** One declaration may name several lines at once, so this rule leaves it to the others too. */
function decoration(line: string): ParseRule {
  return { style: 'text-decoration', consuming: false, getAttrs: value => value.includes(line) && null };
}

function is(name: string) {
  return (mark: Mark) => mark.type.name === name;
}

/**
 * HTML shows no line after the last `<br>` of a block. Where a block holds nothing but line breaks, the last one is
 * therefore only there to give the block its height.
 */
function onlyHoldsLineOpen(element: HTMLElement): boolean {
  const block = element.parentElement?.closest('p, h1, h2, h3, h4, h5, h6, pre, li, blockquote, div, td, th, body');
  const breaks = block?.getElementsByTagName('br');
  // The text comes last, or a poem would be read once for each of its lines.
  return breaks?.[breaks.length - 1] === element && !block!.textContent && !block!.querySelector('img');
}
