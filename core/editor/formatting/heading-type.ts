import type { Attrs, NodeType } from 'prosemirror-model';
import { type EditorState, TextSelection, type Transaction } from 'prosemirror-state';
import { Transform } from 'prosemirror-transform';
import type { Range } from '../sheet/changed-ranges';
import { FormatStep } from './format-step';
import { addMissing, lookAt } from './look';

/**
 * Turns text blocks at the selection into paragraphs or headings. What was text loses the look of text and gets that of the headings, and the
 * other way round. What it has of its own stays.
 */
export function typeChange(state: EditorState, type: NodeType, attributes: Attrs | null = null) {
  const { from: place } = state.selection;
  const text = lookAt(state, place);
  const isHeading = type.name === 'heading';
  const look = isHeading ? lookAt(state, place, attributes!.level) : text;
  const { textAlign, lineHeight } = look;

  return (tr: Transform, from: number, to: number) => {
    const others: number[] = [];
    tr.doc.nodesBetween(from, to, (block, position) => {
      if (block.isTextblock && (block.type.name === 'heading') !== isHeading) others.push(position);
    });
    tr.setBlockType(from, to, type, block => ({
      ...attributes,
      ...(isHeading || block.type.name === 'heading' ? { textAlign, lineHeight } : {}),
    }));
    for (const position of others) {
      const block = tr.doc.nodeAt(position)!;
      // An item of a list stays one.
      if (block.type !== type) continue;
      if (isHeading) {
        block.forEach(({ marks, nodeSize }, offset) => {
          const start = position + 1 + offset;
          for (const mark of marks.filter(mark => mark.isInSet(text.marks))) tr.removeMark(start, start + nodeSize, mark);
        });
      }
      addMissing(tr, position, look.marks);
    }
  };
}

/** In letters. A paragraph that is longer is no title of several lines. */
const longestTitle = 200;

/**
 * Makes a paragraph of the lines that are marked, or hold the caret, where a text has line breaks instead of paragraphs: a heading would take in
 * the whole story. Answers where they stand then, and null where a heading takes the whole paragraph.
 */
function partLines(tr: Transform, from: number, to: number): Range | null {
  const $from = tr.doc.resolve(from);
  const { parent, depth } = $from;
  if (depth !== 1 || parent.type.name !== 'paragraph' || !$from.sameParent(tr.doc.resolve(to))) return null;
  const breaks: number[] = [];
  parent.forEach(({ type }, offset) => {
    if (type.name === 'hard_break') breaks.push($from.start() + offset);
  });
  // Who marks a line with the keys may get to the start of the next one.
  const end = to > from + 1 && breaks.includes(to - 1) ? to - 1 : to;
  const above = breaks.findLast(place => place < from);
  const below = breaks.find(place => place >= end);
  const isMarked = from < end && from === (above ?? $from.start() - 1) + 1 && end === (below ?? $from.end());
  if ((above === undefined && below === undefined) || (!isMarked && parent.content.size <= longestTitle)) return null;
  if (below !== undefined) partAt(tr, below);
  if (above !== undefined) partAt(tr, above);
  return { from: tr.mapping.map(from), to: tr.mapping.map(end, -1) };
}

/** Ends the paragraph at this line break, and with it the empty lines there. */
function partAt(tr: Transform, place: number) {
  const isBreak = (at: number) => tr.doc.nodeAt(at)?.type.name === 'hard_break';
  let [first, end] = [place, place + 1];
  while (isBreak(first - 1)) first--;
  while (isBreak(end)) end++;
  tr.delete(first, end);
  const { parent, parentOffset } = tr.doc.resolve(first);
  const attrs = { ...parent.attrs, pageBreakBefore: false, frontMatterGapMm: null };
  if (parentOffset && parentOffset < parent.content.size) tr.split(first, 1, [{ type: parent.type, attrs }]);
}

/**
 * Changes only these lines of a paragraph and selects them, in one step: so an undo leaves nothing of what has followed from it, like an
 * initial. False, with nothing changed, where all of the paragraph is meant.
 */
export function changeLines(tr: Transaction, { from, to }: Range, change: (tr: Transform, from: number, to: number) => void): boolean {
  const parted = new Transform(tr.doc);
  const lines = partLines(parted, from, to);
  if (!lines) return false;
  change(parted, lines.from, lines.to);
  const $from = tr.doc.resolve(from);
  const grown = parted.doc.content.size - tr.doc.content.size;
  tr.step(new FormatStep($from.before(), $from.after(), parted.doc.slice($from.before(), $from.after() + grown)));
  tr.setSelection(TextSelection.create(tr.doc, lines.from, lines.to));
  return true;
}
