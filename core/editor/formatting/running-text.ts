import type { Mark, Node } from 'prosemirror-model';
import type { EditorState } from 'prosemirror-state';
import type { Transform } from 'prosemirror-transform';
import { declarations, frontBlock, type ManuscriptBlock, runsText } from '../../model/published';
import { quoteFamilies } from '../document/css-values';
import { endsLikeText, type FrontLine, isSetApart, longestFront, mainTextStart } from './main-text';
import { points } from './text-size';

/** How text goes on; null stands for what the book gives every paragraph. */
export interface Look {
  /** Font and size, if the text has its own. */
  readonly marks: readonly Mark[];
  readonly textAlign: string | null;
  readonly lineHeight: string | null;
}

interface Stretch {
  readonly family: string | null;
  readonly size: string | null;
  readonly textAlign: string | null;
  readonly lineHeight: string | null;
  readonly length: number;
}

/** How far back the text is read, in blocks: further than a letter in its own font goes, and not into chapters that were set differently. */
const near = 60;

/** In points. Larger letters are meant for a title. */
export const largestText = 14;

/**
 * The look that most of the running text above this top-level block has: a letter in small type is no other book. Null when no text is
 * there. Where the sheet holds only a section, the text before it counts too.
 */
export function usualLook({ doc, schema }: EditorState, index: number): Look | null {
  const first = index - near;
  const start = first < longestFront ? Math.max(first, mainTextStart(doc.children.slice(0, index))) : first;
  const before = blocksBefore(near - (index - start)).flatMap(storedStretches);
  const text = [...before, ...doc.children.slice(start, index).flatMap(stretches)];
  if (!text.length) return null;
  const most = (name: 'family' | 'size' | 'textAlign' | 'lineHeight') => {
    const lengths = new Map<string | null, number>();
    for (const { [name]: value, length } of text) lengths.set(value, (lengths.get(value) ?? 0) + length);
    return [...lengths].reduce((one, other) => (other[1] >= one[1] ? other : one))[0];
  };
  const { fontFamily, fontSize } = schema.marks;
  const [family, size] = [most('family'), most('size')];
  const marks = [...(family ? [fontFamily!.create({ family })] : []), ...(size ? [fontSize!.create({ size })] : [])];
  return { marks, textAlign: most('textAlign'), lineHeight: most('lineHeight') };
}

/** The same around it: what stands above the first text looks like that. */
export const lookAround = (state: EditorState, index: number) => usualLook(state, index) ?? usualLook(state, index + near);

/** Gives the text of the block at this place those marks of which it has no other. */
export function addMissing(tr: Transform, position: number, marks: readonly Mark[]) {
  tr.doc.nodeAt(position)!.forEach((text, offset) => {
    const start = position + 1 + offset;
    for (const mark of marks) if (!mark.type.isInSet(text.marks)) tr.addMark(start, start + text.nodeSize, mark);
  });
}

/** The running text of a block. What is meant for one place has none. */
function stretches(block: Node): Stretch[] {
  const { textAlign, lineHeight, textbox, tocRole, frontMatterGapMm } = block.attrs;
  if (block.type.name !== 'paragraph' || textbox || tocRole || frontMatterGapMm != null || isSetApart(textAlign)) return [];
  const valueIn = (text: Node, name: string, attribute: string): string | null =>
    text.marks.find(({ type }) => type.name === name)?.attrs[attribute] ?? null;
  const found = block.children.map(text => ({
    family: valueIn(text, 'fontFamily', 'family'),
    size: valueIn(text, 'fontSize', 'size'),
    textAlign,
    lineHeight,
    length: text.text?.length ?? 0,
  }));
  return isTitle(found, block.textContent) ? [] : found;
}

/** Font and size of a style attribute. Most of a book has the same one. */
let lastRead = { style: '', family: null as string | null, size: null as string | null };

function readFont(style: string): typeof lastRead {
  if (style === lastRead.style) return lastRead;
  const values = new Map(declarations(style));
  lastRead = { style, family: quoteFamilies(values.get('font-family') ?? '') || null, size: values.get('font-size') ?? null };
  return lastRead;
}

/** The same for a block of the manuscript. */
function storedStretches(block: ManuscriptBlock): Stretch[] {
  const { type, within, textbox, tocRole, frontMatterGapMm, align = null, lineHeight = null, runs = [] } = block;
  if (type !== 'paragraph' || within || textbox || tocRole || frontMatterGapMm !== undefined || isSetApart(align)) return [];
  const found = runs.map(({ text, marks }) => {
    const { family, size } = readFont(marks.style ?? '');
    return { family, size, textAlign: align, lineHeight, length: text.length };
  });
  return isTitle(found, runsText(runs)) ? [] : found;
}

const isTitle = (text: readonly Stretch[], words: string) =>
  !words.trim() || (!endsLikeText(words) && text.some(({ size }) => points(size ?? '') > largestText));

/** The last blocks of the book's running text before the section that the sheet holds. */
function blocksBefore(count: number): readonly ManuscriptBlock[] {
  if (count <= 0) return [];
  const mode = window.TintenkateChapterMode;
  const key = mode?.isActive() ? mode.activeKey() : null;
  const blocks = key ? (window.ManuscriptCore?.getState()?.blocks ?? []) : [];
  const end = blocks.findIndex(({ id }) => id === key);
  return end > 0 ? blocks.slice(Math.max(end - count, mainTextStart(blocks, storedFrontLine)), end) : [];
}

function storedFrontLine(block: ManuscriptBlock): FrontLine {
  const isApart = isSetApart(block.align) || !!block.runs?.every(({ marks }) => marks.italic);
  return { kind: frontBlock(block), text: runsText(block.runs), isApart };
}
