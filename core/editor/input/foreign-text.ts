import { Fragment, type ResolvedPos, type Node as SheetNode, Slice } from 'prosemirror-model';
import type { Selection } from 'prosemirror-state';
import { wholeLetters } from '../../../lib/text';
import { joinBrokenLines, joinPrintedLines, longestVerse } from '../../model/published';
import { quotesAt, textBefore, withQuotes } from './quotes';
import { isRaised } from './raised';

// Text of other programs, once its markup is clean. Each kind has its own way to tell where a paragraph, a stanza or a scene ends.

/**
 * The lines with one empty line in each gap between stanzas or scenes. Where an empty one stands below most paragraphs, as in mails and notes, only a
 * wider gap is one.
 */
export function withoutSeparators<Line>(lines: readonly Line[], isEmpty: (line: Line) => boolean): Line[] {
  const isText = (line: Line | undefined) => line !== undefined && !isEmpty(line);
  const text = lines.slice(lines.findIndex(isText), lines.findLastIndex(isText) + 1);
  const later = text.slice(1).filter(isText);
  const close = text.filter((line, index) => isText(line) && isText(text[index - 1]));
  const kept = 2 * close.length >= later.length ? 1 : 2;
  return text.filter((line, index) => isText(line) || text.slice(index - kept, index).findLastIndex(isText) === 0);
}

/** Word processors have signs of their own for a line that ends within a paragraph. */
const lineEnd = /\r\n?|[\n\v\u2028\u2029]/;

/** The lines of plain text. Those that a program has broken at a fixed width, as in old text files and mails, are whole paragraphs again. */
export const linesOf = (text: string) =>
  withoutSeparators(
    joinBrokenLines(
      text
        .replace(/\r\n?/g, '\n')
        .replace(/^[^\S\n]+$/gm, '')
        .replace(/^\n+|\n+$/g, ''),
    )
      .split(lineEnd)
      .map(line => (line.trim() ? line : '')),
    line => !line,
  );

/** Plain text as paragraphs, one for each of its lines. A line that has ended doesn't join the words at the place. */
export function pastedLines(text: string, $place: ResolvedPos): Slice {
  const { doc, parent, parentOffset } = $place;
  const { schema } = doc.type;
  const marks = $place.marks().filter(mark => !isRaised(mark));
  const lines = /\S/.test(text) ? linesOf(text) : text.split(lineEnd);
  if (parentOffset && /^\s*[\r\n]\s*\S/.test(text)) lines.unshift('');
  if (parentOffset < parent.content.size && /\S\s*[\r\n]\s*$/.test(text)) lines.push('');
  const paragraphs = lines.map(line => schema.nodes.paragraph!.create(null, line ? schema.text(line, marks) : null));
  return new Slice(Fragment.from(paragraphs), 1, 1);
}

/** What stands between the line breaks of a paragraph. */
function linesIn(block: SheetNode): SheetNode[][] {
  const lines: SheetNode[][] = [[]];
  for (const child of block.children) {
    if (child.type.name === 'hard_break') lines.push([]);
    else lines.at(-1)!.push(child);
  }
  return lines;
}

const lengthOf = (line: readonly SheetNode[]) => line.reduce((sum, { nodeSize }) => sum + nodeSize, 0);
const isLong = (line: readonly SheetNode[]) => lengthOf(line) > longestVerse;

/** A story may come as one paragraph with a line break for each of its own, and is told by its long lines. Verses stay together. */
function paragraphsOf(block: SheetNode): readonly SheetNode[] {
  if (block.type.name !== 'paragraph') return [block];
  const lines = linesIn(block);
  if (lines.length < 2 || 2 * lengthOf(lines.filter(isLong).flat()) < block.content.size) return [block];
  const isEmpty = (line: readonly SheetNode[]) => line.every(({ text }) => !text?.trim());
  return withoutSeparators(lines, isEmpty).map(line => block.copy(Fragment.from(line)));
}

/** Whether this paragraph holds verses. */
const isStanza = (block: SheetNode | undefined) =>
  block?.type.name === 'paragraph' && block.children.some(({ type }) => type.name === 'hard_break') && paragraphsOf(block)[0] === block;

/** Web pages and word processors set a distance between the stanzas of a poem, which the book's paragraphs don't have. */
const stanzaApart = (block: SheetNode, index: number, blocks: readonly SheetNode[]): readonly SheetNode[] =>
  isStanza(blocks[index - 1]) && isStanza(block) ? [block.type.create(), block] : paragraphsOf(block);

/** Straight quotation marks become those of the book, but for program code. */
function inQuotes(content: Fragment, $place: ResolvedPos): Fragment {
  const text = content.textBetween(0, content.size, '\n');
  if (!/["']/.test(text)) return content;
  const quotes = quotesAt($place);
  const read = (node: SheetNode, before: string): SheetNode => {
    if (node.type.spec.code || node.isLeaf) return node;
    if (!node.isTextblock) return node.copy(Fragment.from(node.children.map(child => read(child, ''))));
    const written = withQuotes(node.textBetween(0, node.content.size, '\n', '\n'), quotes, before);
    let at = 0;
    const texts = node.children.map(child => {
      const text = written.slice(at, (at += child.nodeSize));
      const isCode = child.marks.some(({ type }) => type.spec.code);
      return child.isText && !isCode ? child.type.schema.text(text, child.marks) : child;
    });
    return node.copy(Fragment.from(texts));
  };
  const before = textBefore($place);
  // Speech opens also right behind a word or full stop, but geht's has an apostrophe.
  const isApart = (/\p{L}$/u.test(before) ? /^"\p{L}/u : /^["']\p{L}/u).test(text);
  return Fragment.from(content.content.map((node, index) => read(node, index ? '' : isApart ? `${before} ` : before)));
}

const inWholeLetters = (content: Fragment): Fragment =>
  Fragment.from(
    content.content.map(node => {
      if (!node.isText) return node.copy(inWholeLetters(node.content));
      return node.type.schema.text(wholeLetters(node.text!), node.marks);
    }),
  );

/** The blanks at the edges of copied words, of which only the plain text tells: they part words, and stand before no full stop or beside another. */
function withEdges(block: SheetNode, plain: string, { $from, $to }: Selection): SheetNode {
  const text = block.textContent;
  if (!text.trim()) return block;
  const after = $to.parent.textBetween($to.parentOffset, $to.parent.content.size, '\n', '\n');
  const blankAt = (edge: RegExp, isWanted: boolean) =>
    isWanted && (edge.test(text) || edge.test(plain)) ? [block.type.schema.text(' ')] : [];
  return block.copy(
    Fragment.from([
      ...blankAt(/^[ \u00a0]/, /\S$/.test(textBefore($from))),
      ...block.content.cut(/^ [^ ]/.test(text) ? 1 : 0, block.content.size - (/[^ ] $/.test(text) ? 1 : 0)).content,
      ...blankAt(/[ \u00a0]$/, /^[^\s.,;:!?…“«‘)]/.test(after)),
    ]),
  );
}

/** The browser's PDF viewer copies the lines of a page as if they were markup, in which a line end is a blank. */
function isPlainText({ text = '', marks }: SheetNode, plain: string): boolean {
  const words = (written: string) => written.trim().replace(/\s+/g, ' ');
  return !marks.length && /\S\s*[\r\n]\s*\S/.test(plain) && words(text) === words(plain);
}

const withoutCounting = (text: string) => text.replace(/[\d\s.)§]/g, '');

/**
 * LibreOffice leaves numbers out of its markup: those of fields, as in "(siehe S. 15)", and the blank or the whole number before a title. The plain
 * text has them, in a line that is else the same. That of many notes and chats is Markdown, whose signs are none of the text.
 */
function withNumbers(blocks: readonly SheetNode[], plain: string): SheetNode[] {
  const lines = plain.split('\n').map(line => line.trim().replace(/ +/g, ' '));
  const words = lines.map(withoutCounting);
  let next = 0;
  const read = (block: SheetNode, isPoint: boolean): SheetNode => {
    const { type, textContent: text, content } = block;
    if (!text) return block;
    if (!block.isTextblock) return block.copy(Fragment.from(block.children.map(child => read(child, type.name === 'list_item'))));
    if (content.size !== text.length) return block;
    const own = withoutCounting(text);
    const found = own ? words.indexOf(own, next) : -1;
    if (found < 0) return block;
    next = found + 1;
    return inWordsOf(lines[found]!, block, isPoint);
  };
  return blocks.map(block => read(block, false));
}

/** The block with all signs of this line, but for the label of a point. Unchanged when it has signs that the line has not. */
function inWordsOf(line: string, block: SheetNode, isPoint: boolean): SheetNode {
  // Word writes a tab behind the number of a title, and a browser leaves that out of the plain text.
  if (block.textContent.endsWith(line.replace('\t', ' '))) return block;
  const text = block.textContent;
  // Where each sign of the text stands in the line.
  const places: number[] = [];
  for (let index = text.length, at = line.length; index--; places[index] = at) {
    at = at ? line.lastIndexOf(text[index]!, at - 1) : -1;
    if (at < 0) return block;
  }
  let offset = 0;
  let end = isPoint ? places[0]! : 0;
  const texts = block.children.map(({ nodeSize, marks }) => {
    const start = end;
    offset += nodeSize;
    end = offset < text.length ? places[offset - 1]! + 1 : line.length;
    return block.type.schema.text(line.slice(start, end), marks);
  });
  return block.copy(Fragment.from(texts));
}

/** What other programs have copied, as text of this book. `plain` is the same as plain text. */
export function foreignText({ content, openStart, openEnd }: Slice, plain: string, selection: Selection): Slice {
  const { firstChild } = content;
  if (!firstChild) return Slice.empty;
  if (content.childCount === 1 && isPlainText(firstChild, plain)) {
    const lines = joinPrintedLines(plain.trim().replace(/\r\n?/g, '\n'));
    return foreignText(pastedLines(lines, selection.$from), plain, selection);
  }
  if (firstChild.isInline) {
    const line = firstChild.type.schema.nodes.paragraph!.create(null, content);
    return foreignText(new Slice(Fragment.from(line), 1, 1), plain, selection);
  }
  const numbered = withNumbers(content.content, plain);
  const isSingle = numbered.length === 1 && firstChild.isTextblock && !firstChild.type.spec.code;
  const blocks = isSingle ? [withEdges(numbered[0]!, plain, selection)] : numbered;
  const read = inWholeLetters(Fragment.from(blocks.flatMap(stanzaApart)));
  return new Slice(inQuotes(read, selection.$from), openStart, openEnd);
}
