import type { SheetNode } from '../../core/editor/published';
import { isTextBlock, type ManuscriptBlock, renderBlocks, runsText } from '../../core/model/published';
import { parseInert } from '../../lib/clean-html';
import { softHyphen } from '../pages/hyphens';

// A page knows a place by its top-level block and the units before it there. This finds the same place in the sheet or the manuscript.

const otherUnits = 'br, img, hr';

/** How many units of a block on a page stand before a point in it. The soft hyphens that the page has added are none. */
export function unitsBefore(block: HTMLElement, node: Node, offset: number): number {
  const range = block.ownerDocument.createRange();
  range.setStart(block, 0);
  range.setEnd(node, offset);
  const before = range.cloneContents();
  const text = block.dataset.hyphenated ? before.textContent!.replaceAll(softHyphen, '') : before.textContent!;
  return text.length + before.querySelectorAll(otherUnits).length;
}

/** One paragraph of a top-level block, or something between its paragraphs. */
export interface Stretch<Start> {
  /** One character for each unit. */
  text: string;
  /** Where its text begins, and how far a caret can go from there; null for what takes no caret. */
  caret: { start: Start; length: number } | null;
}

/** A paragraph without any text is written with one more line break, which holds its line open. */
const written = (text: string) => (/^\n*$/.test(text) ? `${text}\n` : text);

/** What a top-level block of the sheet is made of, with positions in the document. */
export function stretchesInSheet(doc: SheetNode, index: number): Stretch<number>[] {
  const stretches: Stretch<number>[] = [];
  const from = doc.resolve(0).posAtIndex(index);
  doc.nodesBetween(from, from + doc.child(index).nodeSize, (node, position) => {
    const { size } = node.content;
    if (node.isTextblock)
      stretches.push({ text: written(node.textBetween(0, size, '', '\n')), caret: { start: position + 1, length: size } });
    else if (node.isLeaf) stretches.push({ text: node.type.name === 'sceneDivider' ? node.attrs.mark : '\n', caret: null });
    return !node.isTextblock;
  });
  return stretches;
}

/** The same for the manuscript, in which each paragraph of a list or quotation is a block: from the one with this id on, with their ids. */
export function* stretchesInManuscript(blocks: readonly ManuscriptBlock[], firstId: string | null): Generator<Stretch<string>> {
  const first = blocks.findIndex(block => block.id === firstId);
  for (const block of first < 0 ? [] : blocks.slice(first)) {
    if (isTextBlock(block)) {
      const text = runsText(block.runs);
      yield { text: text || '\n', caret: { start: block.id, length: text.length } };
    } else yield { text: parseInert(renderBlocks([block])).textContent || '\n', caret: null };
  }
}

/** A piece of a top-level block, as it stands on a page. */
export interface PagePiece {
  /** The units of its block on earlier pages. */
  start: number;
  /** Null when it holds more than text, and can't be compared. */
  text: string | null;
  /** How many units it has. */
  length: number;
}

/**
 * The place so many units into a piece. Between two paragraphs it is the start of the second, unless `leansBack` is set. Throws a
 * sentence for the author when the text is no longer that of the page, or takes no caret: it never looks for something similar.
 */
export function placeOf<Start>(stretches: Iterable<Stretch<Start>>, piece: PagePiece, offset: number, leansBack = false) {
  const target = piece.start + Math.min(offset, piece.length);
  const end = piece.start + piece.length;
  let found: { caret: Stretch<Start>['caret']; into: number } | undefined;
  let text = '';
  for (const stretch of stretches) {
    if (!found || text.length < target || (text.length === target && !leansBack))
      found = { caret: stretch.caret, into: target - text.length };
    text += stretch.text;
    if (text.length >= end) break;
  }
  if (!found || (piece.text !== null && text.slice(piece.start, end) !== piece.text)) {
    throw new Error('Diese Druckseite passt nicht mehr zum aktuellen Manuskript. Bitte Vorschau neu öffnen.');
  }
  if (!found.caret) throw new Error('Dieses Spezialelement kann nicht direkt bearbeitet werden.');
  return { start: found.caret.start, offset: Math.min(found.into, found.caret.length) };
}
