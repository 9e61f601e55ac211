import type { Node } from 'prosemirror-model';
import {
  declarations,
  endsSentence,
  type FrontLine,
  frontBlock,
  isSetApart,
  longestFront,
  type ManuscriptBlock,
  runsText,
} from '../../model/published';
import { quoteFamilies } from '../document/css-values';
import { endOfFront, frontNode, mainTextStart } from './main-text';
import { points } from './text-size';

/** In points. Larger letters are meant for a title. */
export const largestText = 14;

/** What a line is, as far as its look depends on that. A verse is centred or set to the right; a heading has the name of its element. */
export type LineKind = 'text' | 'verse' | `h${number}`;

export interface Run {
  readonly family: string | null;
  readonly size: string | null;
  readonly length: number;
}

/** A paragraph or heading with words, on the sheet or in the manuscript. */
export interface Line {
  readonly kind: LineKind;
  readonly words: string;
  readonly textAlign: string | null;
  readonly lineHeight: string | null;
  readonly runs: readonly Run[];
}

/**
 * The lines above this top-level block, the nearest first: those of the sheet and, where it holds only a section, of the book before it.
 * They end with this page where it is a title page, or else where those end, unless `isAll` is set. Null stands for a block that tells
 * nothing, like a picture, or what is meant for one place.
 */
export function* linesAbove({ children }: Node, index: number, isAll = false): Generator<Line | null> {
  yield* upwards(children, index, sheetLine, () => (isAll ? 0 : mainTextStart(children.slice(0, pageStart(children, index)))));
  const { blocks, from } = bookAround();
  yield* upwards(blocks, from, storedLine, () => (isAll ? 0 : endOfFront(blocks.slice(0, longestFront).map(storedFrontLine))));
}

const pageStart = (blocks: readonly Node[], index: number) =>
  blocks.slice(0, index).findLastIndex(block => /break|heading/.test(frontNode(block))) + 1;

function* upwards<Block>(blocks: readonly Block[], end: number, read: (block: Block) => Line | null, findStart: () => number) {
  let start: number | undefined;
  for (let index = end - 1; index >= 0; index--) {
    if (index < longestFront && index < (start ??= findStart())) return;
    yield read(blocks[index]!);
  }
}

/** The lines from this top-level block on, the nearest first, and of the book behind the sheet's section. */
export function* linesBelow({ children }: Node, index: number): Generator<Line | null> {
  const start = index < longestFront ? Math.max(index, mainTextStart(children)) : index;
  for (let at = start; at < children.length; at++) yield sheetLine(children[at]!);
  const { blocks, to } = bookAround();
  for (let at = to; at < blocks.length; at++) yield storedLine(blocks[at]!);
}

/** The manuscript, and where the section that the sheet holds stands in it; empty when the sheet holds the whole book. */
export function bookAround(): { blocks: readonly ManuscriptBlock[]; from: number; to: number } {
  const mode = window.TintenkateChapterMode;
  const blocks = mode?.isActive() ? (window.ManuscriptCore?.getState()?.blocks ?? []) : [];
  const key = mode?.activeKey();
  const from = blocks.findIndex(({ id }) => id === key);
  return from < 0 ? { blocks: [], from: 0, to: 0 } : { blocks, from, to: from + (mode!.mountedBlocks()?.length ?? 0) };
}

/** What a paragraph or heading of the sheet tells. */
export function sheetLine({ type, attrs, children, textContent }: Node): Line | null {
  const { textAlign, lineHeight, textbox, tocRole, frontMatterGapMm, level } = attrs;
  const isHeading = type.name === 'heading';
  if (!(isHeading || type.name === 'paragraph') || textbox || tocRole || frontMatterGapMm != null) return null;
  const valueIn = (text: Node, name: string, attribute: string): string | null =>
    text.marks.find(mark => mark.type.name === name)?.attrs[attribute] ?? null;
  const runs = children.map(text => ({
    family: valueIn(text, 'fontFamily', 'family'),
    size: valueIn(text, 'fontSize', 'size'),
    length: text.text?.length ?? 0,
  }));
  return lineOf(isHeading ? `h${level}` : null, textContent, textAlign, lineHeight, runs);
}

/** Font and size of a style attribute. Most of a book has the same one. */
let lastRead = { style: '', family: null as string | null, size: null as string | null };

function readFont(style: string): typeof lastRead {
  if (style === lastRead.style) return lastRead;
  const values = new Map(declarations(style));
  lastRead = { style, family: quoteFamilies(values.get('font-family') ?? '') || null, size: values.get('font-size') ?? null };
  return lastRead;
}

function storedLine(block: ManuscriptBlock): Line | null {
  const { type, within, textbox, tocRole, frontMatterGapMm, align = null, lineHeight = null, runs = [] } = block;
  const heading = /^h\d$/.test(type) ? (type as LineKind) : null;
  if (!(heading || type === 'paragraph') || within || textbox || tocRole || frontMatterGapMm !== undefined) return null;
  const read = runs.map(({ text, marks }) => {
    const { family, size } = readFont(marks.style ?? '');
    return { family, size, length: text.length };
  });
  return lineOf(heading, runsText(runs), align, lineHeight, read);
}

/** Whether these words are text and no title: a sentence, or a verse of a picture book, which may end with a comma. */
export const areText = (words: string) => endsSentence(words) || words.trimEnd().endsWith(',');

function lineOf(
  heading: LineKind | null,
  words: string,
  textAlign: string | null,
  lineHeight: string | null,
  runs: readonly Run[],
): Line | null {
  const isTypedTitle = () => !areText(words) && runs.some(({ size }) => points(size ?? '') > largestText);
  if (!words.trim() || (!heading && isTypedTitle())) return null;
  return { kind: heading ?? (isSetApart(textAlign) ? 'verse' : 'text'), words, textAlign, lineHeight, runs };
}

function storedFrontLine(block: ManuscriptBlock): FrontLine {
  const isApart = isSetApart(block.align) || !!block.runs?.every(({ marks }) => marks.italic);
  const { titleLine: isTitle, pageBreakBefore: beginsPage } = block;
  return { kind: frontBlock(block), text: runsText(block.runs), isApart, isTitle, beginsPage };
}
