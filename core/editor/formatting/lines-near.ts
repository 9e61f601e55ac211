import type { Node, ResolvedPos, Schema } from 'prosemirror-model';
import { type ManuscriptBlock, renderBlock, runsText } from '../../model/published';
import { readHtml } from '../document/read-html';
import { frontNode, storedTitlePagesEnd, titlePagesEnd } from './main-text';

/** The manuscript, and where the section that the sheet holds stands in it; empty when the sheet holds the whole book. */
export function bookAround(): { blocks: readonly ManuscriptBlock[]; from: number; to: number } {
  const mode = window.TintenkateChapterMode;
  const blocks = mode?.isActive() ? (window.ManuscriptCore?.getState()?.blocks ?? []) : [];
  const key = mode?.activeKey();
  const from = blocks.findIndex(({ id }) => id === key);
  return from < 0 ? { blocks: [], from: 0, to: 0 } : { blocks, from, to: from + (mode!.mountedBlocks()?.length ?? 0) };
}

/** In letters. Below the title of the book stand fewer, like "Ein Roman" and the author's name. */
const shortestChapter = 30;

/**
 * The paragraphs near this place, or the headings with such a name: first those above it, the nearest first, then those below. Where the sheet holds
 * only a section, the book around it counts, too. The line at the place itself, title pages and text boxes tell nothing of others, nor does the
 * title of the book tell how its chapters look: no text stands between that and the first of them.
 */
export function* linesNear($place: ResolvedPos, headings?: RegExp): Generator<Node> {
  let letters = 0;
  for (const { kind, length, isAbove, read } of blocksNear($place)) {
    if (kind === 'paragraph') letters += length;
    if (!length || !(headings ?? /^paragraph$/).test(kind) || (headings && isAbove && letters < shortestChapter)) continue;
    const line = read();
    if (line !== $place.parent && (headings || (frontNode(line) === 'text' && !line.attrs.textbox))) yield line;
  }
}

/** A block of the sheet, or of the book around it, which is read only when its look is asked for. */
interface BlockNear {
  kind: string;
  length: number;
  isAbove: boolean;
  read(): Node;
}

function* blocksNear($place: ResolvedPos): Generator<BlockNear> {
  const { children, type } = $place.doc;
  const index = $place.index(0);
  const { blocks, from, to } = bookAround();
  // No chapter further on has title pages.
  const start = from ? 0 : titlePagesEnd(children);
  const onSheet = (block: Node, isAbove: boolean): BlockNear => {
    const kind = block.type.name === 'heading' ? `h${block.attrs.level}` : block.type.name;
    return { kind, length: block.content.size, isAbove, read: () => block };
  };
  const stored = (block: ManuscriptBlock, isAbove: boolean): BlockNear => {
    const length = runsText(block.runs).length;
    return { kind: block.type, length, isAbove, read: () => asOnSheet(type.schema, block) };
  };
  for (let at = index - 1; at >= start; at--) yield onSheet(children[at]!, true);
  for (let at = from - 1, first = storedTitlePagesEnd(blocks); at >= first; at--) yield stored(blocks[at]!, true);
  for (let at = Math.max(index, start); at < children.length; at++) yield onSheet(children[at]!, false);
  for (let at = to; at < blocks.length; at++) yield stored(blocks[at]!, false);
}

const read = new WeakMap<ManuscriptBlock, Node>();

function asOnSheet(schema: Schema, block: ManuscriptBlock): Node {
  const known = read.get(block) ?? readHtml(schema, renderBlock(block)).firstChild!;
  read.set(block, known);
  return known;
}
