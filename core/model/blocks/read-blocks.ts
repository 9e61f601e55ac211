import { parseInert } from '../../../lib/clean-html';
import { inGroups, joined, LongText } from '../../../lib/store/long-text';
import {
  type BlockLayout,
  type BlockType,
  emptyParagraph,
  type ImageLayout,
  type ManuscriptBlock,
  type Marks,
  plainMarks,
  uid,
} from '../records';
import { readFloat, readPercent, readPosition, styleValue } from './inline-css';
import { readLayout } from './layout';
import { type Container, listKind, nestingMembers, readNesting, sharedWith } from './nesting';
import { cleanText, marksInside, RunBuilder } from './read-inline';
import { isWrittenAlike } from './write-block';

const atoms = '[data-manual-page-break],[data-intentional-blank],[data-book-section-break],.scene-divider,.book-section-break';
/** What cannot stand inside a line of text. */
const blockContent = `p,div,h1,h2,h3,h4,h5,h6,blockquote,pre,ul,ol,li,hr,img,table,caption,td,th,dt,dd,figure,figcaption,section,article,${atoms}`;

const types: Record<string, BlockType> = {
  P: 'paragraph',
  H1: 'h1',
  H2: 'h2',
  H3: 'h3',
  H4: 'h4',
  H5: 'h5',
  H6: 'h6',
  BLOCKQUOTE: 'blockquote',
  PRE: 'pre',
  LI: 'list-item',
  HR: 'divider',
};

/** The type of an element that is a block whatever it holds. */
function blockType(element: Element): BlockType | undefined {
  if (element.hasAttributes() && element.matches(atoms)) {
    if (element.matches('.book-section-break,[data-book-section-break]')) return 'section-break';
    if (element.matches('.scene-divider')) return 'scene-divider';
    return element.hasAttribute('data-intentional-blank') ? 'blank-page' : 'page-break';
  }
  return types[element.tagName];
}

const atomTypes = new Set<BlockType>(['divider', 'page-break', 'blank-page', 'scene-divider', 'section-break']);
export const isAtom = (block: ManuscriptBlock) => atomTypes.has(block.type);

/** How an image element stands in the text. */
export function readImageLayout(element: Element): ImageLayout {
  const named = element.getAttribute('data-image-layout');
  if (named === 'block' || named === 'left' || named === 'right' || named === 'front') return named;
  const style = element.getAttribute('style');
  if (styleValue(style, 'position', readPosition) === 'absolute') return 'front';
  const float = styleValue(style, 'float', readFloat);
  return float === 'left' || float === 'right' ? float : 'block';
}

function readImage(element: Element): ManuscriptBlock {
  const width = styleValue(element.getAttribute('style'), 'width', readPercent);
  const widthPercent = width && width >= 10 && width <= 100 ? Math.round(width * 10) / 10 : null;
  const attribute = (name: string) => cleanText(element.getAttribute(name) ?? '');
  return {
    id: element.getAttribute('data-block-id') || uid(),
    type: 'image',
    src: attribute('src'),
    alt: attribute('alt'),
    title: attribute('title'),
    className: 'editor-image',
    imageLayout: readImageLayout(element),
    widthPercent,
    style: widthPercent === null ? '' : `width:${widthPercent}%;height:auto;max-width:100%`,
  };
}

/** The type that a paragraph has at its place. */
export function textType(path: readonly Container[]): Pick<ManuscriptBlock, 'type' | 'listType'> {
  const inner = path.at(-1)?.kind;
  if (inner === 'li') return { type: 'list-item', listType: path.at(-2)!.kind === 'ul' ? 'ul' : 'ol' };
  return { type: inner === 'blockquote' ? 'blockquote' : 'paragraph' };
}

/** Reads elements into blocks, taking unchanged ones over from earlier blocks of the same id. */
export class BlockReader {
  blocks: ManuscriptBlock[] = [];
  reused = 0;
  parsed = 0;
  /** What lies around the last block. */
  #around: readonly Container[] = [];

  constructor(private readonly earlier?: ReadonlyMap<string, ManuscriptBlock>) {}

  /** Reads one node of a container; wrappers around blocks leave nothing of their own. */
  visit(node: Node, path: readonly Container[] = []) {
    if (node.nodeType === 3) {
      const text = cleanText(node.nodeValue ?? '');
      if (/\S/.test(text)) this.add({ id: uid(), ...textType(path), runs: [{ text, marks: plainMarks }] }, path);
    }
    if (node.nodeType !== 1) return;
    const element = node as Element;
    if (element.tagName === 'UL' || element.tagName === 'OL') return this.#list(element, path);
    if (element.tagName === 'IMG') return this.add(readImage(element), this.#pathOf(element, path), element);
    const type = blockType(element) ?? (isLineOfText(element) ? 'paragraph' : undefined);
    if (type === 'list-item') this.#block(element, type, [...path, { kind: 'ul' }, { kind: 'li' }]);
    else if (type === 'blockquote') this.#block(element, type, [...path, { kind: 'blockquote' }]);
    else if (type) this.#block(element, type, path);
    else for (const child of element.childNodes) this.visit(child, path);
  }

  /** Everything read so far, never empty. */
  take(): ManuscriptBlock[] {
    if (!this.blocks.length) this.add(emptyParagraph(), []);
    return this.blocks;
  }

  /** Takes a block in; `source` is the element when the block is all of it. */
  add(block: ManuscriptBlock, path: readonly Container[], source?: Element) {
    const placed = path.length ? { ...block, ...nestingMembers(block, path, this.#around) } : block;
    this.#around = path;
    const earlier = this.earlier?.get(block.id);
    const isSame = earlier !== undefined && isWrittenAlike(earlier, placed);
    this.blocks.push(isSame ? earlier : placed);
    if (isSame && source && (isAtom(placed) || !source.firstElementChild)) this.reused++;
    else this.parsed++;
  }

  #list(element: Element, path: readonly Container[]) {
    const list = { kind: listKind(element) };
    let item: Container | undefined;
    for (const child of element.children) {
      if (child.tagName === 'LI') this.#block(child, 'list-item', [...path, list, (item = { kind: 'li' })]);
      // A list directly inside a list is how word processors write a deeper level.
      else this.visit(child, item && /^[UO]L$/.test(child.tagName) ? [...path, list, item] : path);
    }
  }

  /** The model's own HTML has every block stand alone and says where it belongs. */
  #pathOf(element: Element, path: readonly Container[]): readonly Container[] {
    if (!element.hasAttribute('data-tk-within') && !element.hasAttribute('data-tk-joins')) return path;
    const usual = path.map(container => container.kind);
    const { kinds, joins } = readNesting(element, usual);
    const shared = sharedWith(this.#around, kinds, joins);
    return [...shared, ...kinds.slice(shared.length).map(kind => ({ kind }))];
  }

  #block(element: Element, type: BlockType, usualPath: readonly Container[]) {
    const id = element.getAttribute('data-block-id') || uid();
    const path = this.#pathOf(element, usualPath);
    if (type === 'scene-divider') {
      this.add({ id, type, runs: [], mark: cleanText(element.textContent ?? '').trim() || '§' }, path, element);
    } else if (atomTypes.has(type)) {
      this.add({ id, type, runs: [] }, path, element);
    } else {
      const isText = type === 'paragraph' || type === 'list-item' || type === 'blockquote';
      const shell = { id, ...(isText ? textType(path) : { type }), ...readLayout(element, type) };
      if (element.firstElementChild && element.querySelector(blockContent)) new Pieces(this, shell, path).read(element);
      else this.add({ ...shell, runs: readRuns(element) }, path, element);
    }
  }
}

function isLineOfText(element: Element): boolean {
  const blockChild = /^(P|DIV|H[1-6]|BLOCKQUOTE|PRE|UL|OL|LI|HR|IMG)$/;
  return element.tagName === 'DIV' && [...element.children].every(child => !blockChild.test(child.tagName));
}

function readRuns(element: Element) {
  const runs = new RunBuilder();
  if (element.firstElementChild) walkInline(element, plainMarks, runs);
  else runs.add(cleanText(element.textContent ?? ''), plainMarks);
  return runs.take();
}

/** Walks inline content; `nested` is asked to take elements that are no inline content. */
function walkInline(parent: Node, marks: Marks, runs: RunBuilder, nested?: (element: Element, marks: Marks) => boolean) {
  for (const node of parent.childNodes) {
    if (node.nodeType === 3) runs.add(cleanText(node.nodeValue ?? ''), marks);
    if (node.nodeType !== 1) continue;
    const element = node as Element;
    if (element.tagName === 'BR') runs.add('\n', marks);
    else if (!nested?.(element, marks)) walkInline(element, marksInside(element, marks), runs, nested);
  }
}

/**
 * Takes an element apart that holds more than one line of text: several paragraphs in a quotation or list item, a list in
 * a list, an image in a paragraph. Each becomes a block of its own in the order of the text.
 */
class Pieces {
  #runs = new RunBuilder();
  #written = 0;

  constructor(
    private readonly reader: BlockReader,
    private readonly shell: Omit<ManuscriptBlock, 'runs'>,
    private readonly path: readonly Container[],
  ) {}

  read(element: Element) {
    walkInline(element, plainMarks, this.#runs, (child, marks) => this.#nested(child, marks));
    this.#close();
  }

  #nested(element: Element, marks: Marks): boolean {
    if (!element.matches(blockContent)) return false;
    const { type } = this.shell;
    const isPlain = /^(P|DIV|SECTION|ARTICLE|FIGURE|FIGCAPTION)$/.test(element.tagName) && !element.matches(atoms);
    if (isPlain && (type === 'pre' || /^h\d$/.test(type))) {
      // A heading stays one heading, whatever a word processor put into it.
      if (!this.#runs.isBlank) this.#runs.add('\n', plainMarks);
      return false;
    }
    this.#close();
    if (isPlain) {
      walkInline(element, marks, this.#runs, (child, inner) => this.#nested(child, inner));
      this.#close(element);
      return true;
    }
    // A list item begins with a line of text, if only an empty one.
    if (type === 'list-item' && !this.#written) this.#write({});
    this.reader.visit(element, this.path);
    return true;
  }

  /** Ends a piece. Blanks between elements are none, but an empty paragraph is one. */
  #close(element?: Element) {
    const isParagraph = element?.tagName === 'P' && !element.querySelector(blockContent);
    if (this.#runs.isBlank && !isParagraph) this.#runs.take();
    else this.#write(element ? readLayout(element, this.shell.type) : {}, element?.getAttribute('data-block-id'));
  }

  #write(layout: BlockLayout, id?: string | null) {
    const { shell } = this;
    const isFirst = !this.#written++;
    // A page break or a gap before it is meant once.
    const { pageBreakBefore, frontMatterGapMm, ...further } = shell;
    const runs = this.#runs.take();
    this.reader.add({ ...(isFirst ? shell : further), ...layout, id: id || (isFirst ? shell.id : uid()), runs }, this.path);
  }
}

const copies = new WeakMap<ManuscriptBlock, ManuscriptBlock[]>();

/**
 * Gives every repeated id a new one: splitting an element on a plain sheet copies its id, too, and a chapter can be there
 * twice. The same repetition gets the same new id every time.
 */
export function uniqueIds(blocks: readonly ManuscriptBlock[], taken: Iterable<string> = []): ManuscriptBlock[] {
  const seen = new Set(taken);
  return blocks.map(block => {
    if (block.id && !seen.has(block.id)) {
      seen.add(block.id);
      return block;
    }
    const made = copies.get(block) ?? [];
    let copy = made.find(({ id }) => !seen.has(id));
    if (!copy) {
      copy = { ...block, id: uid() };
      copies.set(block, [...made, copy]);
    }
    seen.add(copy.id);
    return copy;
  });
}

/** Reads everything in a container. */
export function collectBlocks(container: Node): ManuscriptBlock[] {
  const reader = new BlockReader();
  for (const node of container.childNodes) reader.visit(node);
  return uniqueIds(reader.take());
}

/** Reads HTML that the program wrote, or that was cleaned before. */
export function blocksFromHtml(html: string): ManuscriptBlock[] {
  return collectBlocks(parseInert(html ?? ''));
}

/** Reads HTML and takes blocks over that are unchanged since; `reused` counts the plain ones among them. */
export function blocksFromHtmlSmart(html: string | LongText, previous?: readonly ManuscriptBlock[] | null) {
  if (!previous?.length) return { blocks: blocksFromHtml(String(html ?? '')), reused: 0, parsed: -1 };
  const reader = new BlockReader(new Map(previous.filter(block => block.id).map(block => [block.id, block])));
  const texts = html instanceof LongText ? inGroups(html.parts).map(joined) : [html ?? ''];
  for (const text of texts) for (const node of parseInert(text).childNodes) reader.visit(node);
  return { blocks: uniqueIds(reader.take()), reused: reader.reused, parsed: reader.parsed };
}
