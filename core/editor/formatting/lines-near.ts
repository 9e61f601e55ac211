import type { Node, ResolvedPos, Schema } from 'prosemirror-model';
import { type ManuscriptBlock, renderBlock } from '../../model/published';
import { readHtml } from '../document/read-html';
import { frontNode, titlePagesEnd } from './main-text';

/** The manuscript, and where the section that the sheet holds stands in it; empty when the sheet holds the whole book. */
export function bookAround(): { blocks: readonly ManuscriptBlock[]; from: number; to: number } {
  const mode = window.TintenkateChapterMode;
  const blocks = mode?.isActive() ? (window.ManuscriptCore?.getState()?.blocks ?? []) : [];
  const key = mode?.activeKey();
  const from = blocks.findIndex(({ id }) => id === key);
  return from < 0 ? { blocks: [], from: 0, to: 0 } : { blocks, from, to: from + (mode!.mountedBlocks()?.length ?? 0) };
}

/**
 * The paragraphs near this place, or the headings of one level: first those above it, the nearest first, then those below. Where the sheet holds
 * only a section, the book around it counts, too. The line at the place itself, title pages and text boxes tell nothing of others.
 */
export function* linesNear($place: ResolvedPos, level?: number): Generator<Node> {
  const isMeant = (block: Node) =>
    level
      ? block.type.name === 'heading' && block.attrs.level === level && block.content.size > 0
      : block.type.name === 'paragraph' && frontNode(block) === 'text' && !block.attrs.textbox;
  for (const block of blocksNear($place, level ? `h${level}` : 'paragraph')) if (block !== $place.parent && isMeant(block)) yield block;
}

const read = new WeakMap<ManuscriptBlock, Node>();

function asOnSheet(schema: Schema, block: ManuscriptBlock): Node {
  const known = read.get(block) ?? readHtml(schema, renderBlock(block)).firstChild!;
  read.set(block, known);
  return known;
}

function* blocksNear($place: ResolvedPos, stored: string): Generator<Node> {
  const { children, type } = $place.doc;
  const index = $place.index(0);
  const { blocks, from, to } = bookAround();
  const start = titlePagesEnd(children);
  for (let at = index - 1; at >= start; at--) yield children[at]!;
  for (let at = from - 1; at >= 0; at--) if (blocks[at]!.type === stored) yield asOnSheet(type.schema, blocks[at]!);
  for (let at = Math.max(index, start); at < children.length; at++) yield children[at]!;
  for (let at = to; at < blocks.length; at++) if (blocks[at]!.type === stored) yield asOnSheet(type.schema, blocks[at]!);
}
