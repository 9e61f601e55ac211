import { Pace } from '../../../lib/async/pause';
import { LongText, longestJoined } from '../../../lib/store/long-text';
import { safeHref } from '../../../lib/text';
import { commentsOn, type ImageLayout, type ManuscriptBlock, type TextRun, uid } from '../records';
import { inlineStyle } from './inline-css';
import { writeLayout } from './layout';
import { nestingAttributes } from './nesting';

const signs: Record<string, string> = { '&': '&amp;', '<': '&lt;', '>': '&gt;', '"': '&quot;', "'": '&#39;' };

function esc(value: unknown): string {
  return String(value ?? '').replace(/[&<>"']/g, sign => signs[sign]!);
}

/** Whether an initial may stand behind this text. Beside the words of its line it would be drawn in front of them. */
export const isLineStart = (before: string) => !/[\p{L}\p{N}]/u.test(before.slice(before.lastIndexOf('\n') + 1));

/** Writes runs as inline HTML: the link innermost, the chapter initial outermost and one, however its letters look. */
function renderRuns(runs: readonly TextRun[]): string {
  let html = '';
  let before = '';
  let isInitial = false;
  for (const { text, marks } of runs) {
    let inner = esc(text);
    if (inner.includes('\n')) inner = inner.replaceAll('\n', '<br>');
    const href = marks.href && safeHref(marks.href);
    if (href) inner = `<a href="${esc(href)}">${inner}</a>`;
    if (marks.sub) inner = `<sub>${inner}</sub>`;
    if (marks.sup) inner = `<sup>${inner}</sup>`;
    if (marks.strike) inner = `<s>${inner}</s>`;
    if (marks.underline) inner = `<u>${inner}</u>`;
    if (marks.italic) inner = `<em>${inner}</em>`;
    if (marks.bold) inner = `<strong>${inner}</strong>`;
    const style = marks.style && inlineStyle(marks.style);
    if (style) inner = `<span style="${esc(style)}">${inner}</span>`;
    for (const id of commentsOn(marks).reverse()) {
      inner = `<mark class="manuscript-comment-mark" data-comment-id="${esc(id)}">${inner}</mark>`;
    }
    if (!marks.dropCap) before += text;
    if (isInitial !== (!!marks.dropCap && isLineStart(before))) {
      html += isInitial ? '</span>' : '<span class="drop-cap">';
      isInitial = !isInitial;
    }
    html += inner;
  }
  return isInitial ? `${html}</span>` : html;
}

/** A block's element without its id, which stands right behind the start. */
type Written = readonly [start: string, rest: string];
const written = new WeakMap<ManuscriptBlock, Written>();

/** Writes a block. Each block object is written once and remembered for as long as it lives. */
function writtenOf(block: ManuscriptBlock): Written {
  let parts = written.get(block);
  if (!parts) {
    const [start, rest] = write(block);
    parts = [start, nestingAttributes(block) + rest];
    written.set(block, parts);
  }
  return parts;
}

/** Writes a block as one element. */
export function renderBlock(block: ManuscriptBlock): string {
  const [start, rest] = writtenOf(block);
  return `${start} data-block-id="${esc(block.id || uid())}"${rest}`;
}

/** The same without the id. */
export function renderWithoutId(block: ManuscriptBlock): string {
  return writtenOf(block).join('');
}

/** Whether two blocks are written alike, apart from their ids. */
export function isWrittenAlike(a: ManuscriptBlock, b: ManuscriptBlock): boolean {
  const [startA, restA] = writtenOf(a);
  const [startB, restB] = writtenOf(b);
  return startA === startB && restA === restB;
}

/** Writes blocks one after another; nothing at all becomes one empty paragraph. */
export function renderBlocks(blocks: readonly ManuscriptBlock[]): string {
  return blocks.map(renderBlock).join('') || '<p><br></p>';
}

/** The same for a whole book, leaving the window its turns. */
export async function renderBlocksInSlices(blocks: readonly ManuscriptBlock[]): Promise<string> {
  const pace = new Pace();
  const parts: string[] = [];
  for (let start = 0; start < blocks.length; start += 200) {
    parts.push(renderBlocks(blocks.slice(start, start + 200)));
    await pace.next();
  }
  return parts.join('');
}

/** The same, in its parts where the pictures make it long. */
export const renderBook = async (blocks: readonly ManuscriptBlock[], longest = longestJoined): Promise<string | LongText> =>
  picturesLength(blocks) > longest ? toLongText(blocks) : renderBlocksInSlices(blocks);

/** How many characters the pictures of a book have as data addresses. */
export const picturesLength = (blocks: readonly ManuscriptBlock[]) => blocks.reduce((sum, { src }) => sum + (src?.length ?? 0), 0);

/** The blocks as the parts of one text. Each is written when it is asked for: all at once would be the pictures' size in memory again. */
export const toLongText = (blocks: readonly ManuscriptBlock[]) =>
  new LongText(
    blocks.map(block => ({
      get html() {
        return renderBlock(block);
      },
    })),
  );

function write(block: ManuscriptBlock): Written {
  const locked = 'contenteditable="false"';
  switch (block.type) {
    case 'image':
      return ['<img', writeImage(block)];
    case 'divider':
      return ['<hr', '>'];
    case 'section-break':
      return ['<div', ` class="book-section-break" data-book-section-break="1" ${locked}></div>`];
    case 'page-break': {
      const label = '<span class="manual-page-break-label">┼ Seitenumbruch</span>';
      return ['<div', ` data-manual-page-break="1" class="manual-page-break" ${locked}>${label}</div>`];
    }
    case 'blank-page': {
      const label = '<span class="intentional-blank-label">▱ Absichtlich eingefügte Leerseite</span>';
      return ['<div', ` data-intentional-blank="1" class="intentional-blank-page" ${locked}>${label}</div>`];
    }
    case 'scene-divider':
      return ['<div', ` class="scene-divider" ${locked}>${esc(block.mark || '§')}</div>`];
    case 'list-item': {
      const list = block.listType === 'ol' ? 'ol' : 'ul';
      return [`<${list}><li`, `${writeText(block)}</li></${list}>`];
    }
    default: {
      const tag = /^(h[1-6]|blockquote|pre)$/.test(block.type) ? block.type : 'p';
      return [`<${tag}`, `${writeText(block)}</${tag}>`];
    }
  }
}

function writeText(block: ManuscriptBlock): string {
  const { attributes, style } = writeLayout(block, block.type);
  if (style.length) attributes.style = style.map(declaration => declaration.join(':')).join(';');
  const layout = Object.entries(attributes).map(([name, value]) => ` ${name}="${value}"`);
  return `${layout.join('')}>${renderRuns(block.runs ?? []) || '<br>'}`;
}

const imageStyles: Record<ImageLayout, string> = {
  block: 'display:block;float:none;position:static;clear:both;margin:12px auto;',
  left: 'display:block;float:left;position:static;clear:none;margin:6px 16px 12px 0;',
  right: 'display:block;float:right;position:static;clear:none;margin:6px 0 12px 16px;',
  front: 'display:block;float:none;position:absolute;z-index:5;margin:0;',
};

/** The style attribute of an image: where it stands and how wide it is. */
export function imageStyle(layout: ImageLayout, widthPercent: number | null | undefined): string {
  const isSet = typeof widthPercent === 'number' && widthPercent >= 10 && widthPercent <= 100;
  const width = isSet ? `width:${widthPercent}%;` : layout === 'block' ? '' : 'width:45%;';
  return `height:auto;max-width:100%;box-sizing:border-box;${imageStyles[layout]}${width}`;
}

function writeImage(block: ManuscriptBlock): string {
  const layout = block.imageLayout && Object.hasOwn(imageStyles, block.imageLayout) ? block.imageLayout : 'block';
  const width = block.widthPercent ?? Number.parseFloat(/^width:([\d.]+)%/.exec(block.style ?? '')?.[1] ?? '');
  const title = block.title ? ` title="${esc(block.title)}"` : '';
  return ` data-image-layout="${layout}" class="${esc(block.className || 'editor-image')}" src="${esc(block.src)}" alt="${esc(block.alt)}"${title} style="${imageStyle(layout, width)}">`;
}
