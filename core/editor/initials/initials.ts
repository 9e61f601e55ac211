import { isHistoryTransaction } from 'prosemirror-history';
import type { Node } from 'prosemirror-model';
import { type EditorState, Plugin, PluginKey, type Transaction } from 'prosemirror-state';
import { Mapping } from 'prosemirror-transform';
import { isLineStart, listOfPersons, type ManuscriptBlock, runsText } from '../../model/published';
import { bookAround } from '../formatting/lines-near';
import { changedRanges, type Range } from '../sheet/changed-ranges';

/** A paragraph's first letter and up to three opening marks before it, behind the blanks at its start. */
export const initialLetters = /^(\s*)(["'„“”‚‘’«»‹›>❮❯⟪⟫]{0,3}\p{L})/u;

/**
 * The characters that form a paragraph's decorative initial: its first letter and the quotation marks before it. Null when
 * it starts with anything else. `start` is the position of the paragraph's content; only its first `reach` characters count.
 */
export function findChapterInitialRange(paragraph: Node, start: number, reach = 32): Range | null {
  if (paragraph.type.name !== 'paragraph') return null;
  let text = '';
  for (let i = 0; i < paragraph.childCount && text.length < reach; i++) text += paragraph.child(i).text ?? '\ufffc';
  const match = initialLetters.exec(text.slice(0, reach));
  if (!match) return null;
  const from = start + match[1]!.length;
  return { from, to: from + match[2]!.length };
}

/** Puts the initial where it belongs and takes it from everywhere else in the paragraph. */
export function setInitial(tr: Transaction, paragraph: Node, position: number, range: Range | null): Transaction {
  const { dropCap } = paragraph.type.schema.marks;
  tr.removeMark(position + 1, position + paragraph.nodeSize - 1, dropCap);
  return range ? tr.addMark(range.from, range.to, dropCap!.create()) : tr;
}

/**
 * While the author writes, the first paragraph of every chapter gets its initial, and the initial follows the text. Looks only at what the
 * edit has touched and at the paragraph below, and one undo takes back both. Only a new title asks how the other chapters look.
 */
export function automaticInitialsPlugin() {
  return new Plugin({
    key: new PluginKey('tintenkate-automatic-chapter-initials'),
    appendTransaction(transactions, { doc: before }, state) {
      const isAuthors = (tr: Transaction) => tr.getMeta('addToHistory') !== false && !tr.getMeta('appendedTransaction');
      const edits = transactions.filter(tr => tr.docChanged && isAuthors(tr));
      // An undo brings back the initials, too.
      if (edits.every(isHistoryTransaction)) return null;
      const written = changedRanges(edits).filter(({ hasNewText }) => hasNewText);
      const isPasted = edits.some(tr => tr.getMeta('paste'));
      const beginsPasted = (position: number) => isPasted && written.some(({ from }) => from === position || from === position + 1);
      const { doc, selection, tr } = state;
      for (const range of written) mendTorn(tr, range);
      if (isSwitchedOn()) {
        for (const position of touchedParagraphs(written, state)) {
          const paragraph = tr.doc.nodeAt(position)!;
          if (!takesInitial(paragraph) && !hasInitial(paragraph)) continue;
          const index = doc.resolve(position).index(0);
          if (beginsPasted(position) && goesOn(doc, index)) setInitial(tr, paragraph, position, null);
          if (!opensChapter(doc, index)) continue;
          const range = isBeingIndented(paragraph, position + 1, written) ? null : ownInitial(paragraph, position + 1);
          if (isInPlace(paragraph, position + 1, range) || isAsBefore(index, before, doc)) continue;
          setInitial(tr, paragraph, position, range);
        }
        // A line that becomes a title, or text again, is selected and keeps its words.
        const ends = written.length ? written.map(({ to }) => to) : [selection.to];
        for (const end of ends) followTitle(tr, end, before, transactions);
      }
      return tr.docChanged ? tr : null;
    },
  });
}

/** An initial that was joined to other text is a letter like the others. Text typed before one takes it over. */
function mendTorn(tr: Transaction, { from, to }: Range) {
  const { dropCap } = tr.doc.type.schema.marks;
  tr.doc.nodesBetween(from, Math.min(to, tr.doc.content.size), (block, position) => {
    if (!block.isTextblock) return true;
    const start = position + 1;
    let before = '';
    block.forEach((child, offset) => {
      if (!dropCap!.isInSet(child.marks)) before += child.text ?? '\n';
      else if (!isLineStart(before)) {
        tr.removeMark(start + offset, start + offset + child.nodeSize, dropCap);
        const isTyped = from >= start && isLineStart(block.textBetween(0, from - start));
        const range = isTyped && findChapterInitialRange(block, start);
        if (range) tr.addMark(range.from, range.to, dropCap!.create());
      }
    });
    return false;
  });
}

/**
 * Takes the initial of the paragraph below an edit if that was a chapter's first until then and follows other text or a section's heading now.
 * Where a title has come above it instead, it gets one if the other chapters have theirs, and that of a line above which was deleted or centred.
 */
function followTitle(tr: Transaction, end: number, before: Node, transactions: readonly Transaction[]) {
  const { doc } = tr;
  const $end = doc.resolve(end);
  let index = $end.indexAfter(0);
  while (doc.maybeChild(index)?.type.name === 'paragraph' && !hasText(doc.child(index))) index++;
  const paragraph = doc.maybeChild(index);
  if (paragraph?.type.name !== 'paragraph') return;
  const positionOf = (block: number) => $end.posAtIndex(block, 0);
  const formerly = (block: number) => {
    const origin = new Mapping(transactions.flatMap(({ mapping }) => mapping.maps)).invert();
    return before.resolve(origin.map(positionOf(block) + 1));
  };
  const above = textAbove(doc, index);
  const formerlyAbove = () => textAbove(before, formerly(index).index(0));
  if (hasInitial(paragraph)) {
    const isWithin = above?.type.name === 'paragraph' || above?.attrs.level > 2;
    if (isWithin && isTitle(formerlyAbove())) setInitial(tr, paragraph, positionOf(index), null);
    return;
  }
  if (!isTitle(above) || !takesInitial(paragraph)) return;
  const line = formerlyAbove();
  if (!line || !hasInitial(line) || !before.children.includes(above!)) {
    const title = blockAbove(doc, index, block => !hasText(block));
    if (!isTitle(title)) return;
    const { parent, nodeBefore } = formerly(doc.children.lastIndexOf(title!, index));
    if (isTitle(parent) || isTitle(nodeBefore) || !chaptersHaveInitials(doc)) return;
  }
  setInitial(tr, paragraph, positionOf(index), ownInitial(paragraph, positionOf(index) + 1));
}

/** Whether most other chapters of the book have initials. The sheet may hold only a section. */
function chaptersHaveInitials({ children }: Node): boolean {
  const { blocks, from, to } = bookAround();
  const onSheet = (block: Node) => ({ isTitle: isTitle(block), text: block.textContent, isMarked: hasInitial(block) });
  const stored = ({ type, runs = [] }: ManuscriptBlock) => ({
    isTitle: type === 'h2',
    text: runsText(runs),
    isMarked: runs.some(({ marks }) => marks.dropCap),
  });
  let isOpen = false;
  let balance = 1;
  for (const { isTitle, text, isMarked } of [
    ...blocks.slice(0, from).map(stored),
    ...children.map(onSheet),
    ...blocks.slice(to).map(stored),
  ]) {
    if (isOpen && !isTitle && text.trim()) balance += isMarked ? 1 : -1;
    isOpen = isTitle || (isOpen && !text.trim());
  }
  return balance > 0;
}

/** A chapter that only changes its place, or holds the caret while another goes, stays as it is: no undo would take an initial off it. */
function isAsBefore(index: number, before: Node, after: Node): boolean {
  const paragraph = after.child(index);
  const isCopy = after.children.indexOf(paragraph) < index;
  return !isCopy && opensChapter(before, before.children.indexOf(paragraph));
}

function isSwitchedOn(): boolean {
  try {
    return window.TintenkateKapitelinitialen?.automaticEnabled() === true;
  } catch {
    return false;
  }
}

/** The top-level paragraphs that hold the caret or into which text has come. Mere formatting, or a comment, touches none. */
function touchedParagraphs(written: readonly Range[], { doc, selection }: EditorState): Set<number> {
  const positions = new Set<number>();
  const { $from } = selection;
  if (written.length && $from.depth === 1 && $from.parent.type.name === 'paragraph') positions.add($from.before(1));
  for (const { from, to } of written) {
    if (from === to) continue;
    doc.nodesBetween(from, Math.min(to, doc.content.size), (node, position) => {
      if (node.type.name === 'paragraph') positions.add(position);
      return false;
    });
  }
  return positions;
}

/** The next block above, at most eight away, that isn't a paragraph of the kind that is passed over. */
function blockAbove(doc: Node, index: number, isPassed: (paragraph: Node) => boolean): Node | null {
  for (let i = index - 1; i >= Math.max(0, index - 8); i--) {
    const block = doc.child(i);
    if (block.type.name !== 'paragraph' || !isPassed(block)) return block;
  }
  return null;
}

/** That of a chapter. Beside the initial of a list of persons the second one would stand. */
const isTitle = (block: Node | null) => block?.type.name === 'heading' && block.attrs.level === 2 && !listOfPersons.test(block.textContent);

/** Whether nothing but empty paragraphs, at most seven, lies between this block and a heading of level 2. */
const opensChapter = (doc: Node, index: number) => isTitle(blockAbove(doc, index, block => !hasText(block)));

/** Whether a paragraph has text and isn't indented with blanks, behind which an initial would stand apart from its word. */
const takesInitial = (paragraph: Node) => /^[ \u00a0]?\S/.test(paragraph.textContent);

/** Whether blanks that indent it were typed just now. */
function isBeingIndented(paragraph: Node, start: number, written: readonly Range[]): boolean {
  const text = start + paragraph.textContent.search(/\S/);
  return !takesInitial(paragraph) && written.some(({ from, to }) => from >= start && to <= text);
}

/** The number of a stanza or section, and a chapter's name: "Kapitel 1: Der Sturm", but not "Kapitel 1 war fertig" */
const nameOfSection = /^\s*(?:[IVXLC]+\.?\s*$|(?:Kapitel|KAPITEL)\s+[\dIVXLC]+\b(?!,|\s+\p{Ll}))/u;

/** What of a paragraph would be its initial at a chapter's beginning. That of a section's name would push the text below aside. */
function ownInitial(paragraph: Node, start: number): Range | null {
  return nameOfSection.test(paragraph.textContent) ? null : findChapterInitialRange(paragraph, start);
}

/** Above a paragraph; a date or number, which has no initial, leaves it to the text below, and so does a line on which none is drawn. */
const textAbove = (doc: Node, index: number) =>
  blockAbove(doc, index, block => /center|right/.test(block.attrs.textAlign) || !ownInitial(block, 0));

/** Whether a paragraph stands right below running text, where the beginning of another chapter was put, too. */
const goesOn = (doc: Node, index: number) =>
  doc.maybeChild(index - 1)?.type.name === 'paragraph' && textAbove(doc, index) === doc.child(index - 1);

const hasInitial = ({ children, type }: Node) => children.some(({ marks }) => type.schema.marks.dropCap!.isInSet(marks));

export function hasText(block: Node): boolean {
  return /\S/.test(block.textContent);
}

/** Whether exactly the letters of the range carry the mark. */
function isInPlace(paragraph: Node, start: number, range: Range | null): boolean {
  const { dropCap } = paragraph.type.schema.marks;
  let right = true;
  paragraph.forEach((child, offset) => {
    if (!child.isText) return;
    const from = start + offset;
    const to = from + child.nodeSize;
    const inside = !!range && from >= range.from && to <= range.to;
    const overlaps = !!range && from < range.to && to > range.from;
    if (dropCap!.isInSet(child.marks) ? !inside : overlaps) right = false;
  });
  return right;
}

/**
 * The paragraph that an initial by hand is meant for: the one at the caret, or the first one with text below the heading or
 * empty paragraph at the caret.
 */
export function initialTarget({ doc, selection }: EditorState): { paragraph: Node; position: number; below: boolean } | null {
  const { $from } = selection;
  if ($from.parent.type.name === 'paragraph' && hasText($from.parent)) {
    return { paragraph: $from.parent, position: $from.before(), below: false };
  }
  if (!/^(heading|paragraph)$/.test($from.parent.type.name)) return null;
  let position = $from.after(1);
  for (let i = $from.index(0) + 1; i < doc.childCount; i++) {
    const block = doc.child(i);
    if (/^(heading|pageBreak|blankPage)$/.test(block.type.name)) return null;
    if (block.type.name === 'paragraph' && hasText(block)) return { paragraph: block, position, below: true };
    position += block.nodeSize;
  }
  return null;
}
