import { isHistoryTransaction } from 'prosemirror-history';
import type { Node } from 'prosemirror-model';
import { type EditorState, Plugin, PluginKey, type Selection, type Transaction } from 'prosemirror-state';
import { isLineStart, listOfPersons } from '../../model/published';
import { isEmptyLine, isSetApart } from '../formatting/chosen-look';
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

/** Where the initial of a paragraph lies. */
function presentInitial({ children, type }: Node, start: number): Range | null {
  const isInitial = ({ marks }: Node) => !!type.schema.marks.dropCap!.isInSet(marks);
  const first = children.findIndex(isInitial);
  const end = (count: number) => children.slice(0, count).reduce((place, { nodeSize }) => place + nodeSize, start);
  return first < 0 ? null : { from: end(first), to: end(children.findLastIndex(isInitial) + 1) };
}

/** Puts the initial where it belongs and takes it from everywhere else in the paragraph. */
export function setInitial(tr: Transaction, paragraph: Node, position: number, range: Range | null): Transaction {
  const { dropCap } = paragraph.type.schema.marks;
  const present = presentInitial(paragraph, position + 1);
  if (present?.from === range?.from && present?.to === range?.to) return tr;
  tr.removeMark(position + 1, position + paragraph.nodeSize - 1, dropCap);
  return range ? tr.addMark(range.from, range.to, dropCap!.create()) : tr;
}

/**
 * While the author writes, the first paragraph of every chapter gets its initial, and loses it when it isn't the first any more. Looks only at what
 * the edit has touched and at the paragraph below, and one undo takes back both.
 */
export function automaticInitialsPlugin() {
  return new Plugin({
    key: new PluginKey('tintenkate-automatic-chapter-initials'),
    appendTransaction(transactions, { doc: before }, { doc, selection, tr }) {
      const isAuthors = (edit: Transaction) => edit.getMeta('addToHistory') !== false && !edit.getMeta('appendedTransaction');
      const edits = transactions.filter(edit => edit.docChanged && isAuthors(edit));
      // An undo brings back the initials, too.
      if (edits.every(isHistoryTransaction)) return null;
      const written = changedRanges(edits).filter(({ hasNewText }) => hasNewText);
      for (const range of written) mendTorn(tr, range);
      if (!isSwitchedOn()) return tr.docChanged ? tr : null;
      const begins = edits.some(edit => edit.getMeta('paste')) ? written.flatMap(({ from }) => [from, from - 1]) : [];
      for (const index of touchedBlocks(doc, selection, written)) {
        const paragraph = tr.doc.child(index);
        if (paragraph.type.name !== 'paragraph') continue;
        const position = selection.$from.posAtIndex(index, 0);
        // What was there before changes only with its place. A copy is new.
        const isCopy = doc.children.indexOf(doc.child(index)) < index;
        const earlier = isCopy ? -1 : before.children.indexOf(doc.child(index));
        const isPassed = earlier < 0 ? (line: Node) => !hasText(line) : showsNone;
        const hasOpened = opensChapter(before, earlier, isPassed);
        if (opensChapter(doc, index, isPassed)) {
          if (earlier < 0 || (!hasOpened && bookHasInitials(before)))
            setInitial(tr, paragraph, position, ownInitial(paragraph, position + 1));
          // A deleted title with which the sheet began comes back in chapter mode.
        } else if ((hasOpened && index) || (begins.includes(position) && goesOn(doc, index))) setInitial(tr, paragraph, position, null);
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

/** In a book without initials, what was written before gets none. The sheet may hold only a section. */
const bookHasInitials = (sheet: Node) =>
  sheet.children.some(block => presentInitial(block, 0)) ||
  !!window.ManuscriptCore?.getState()?.blocks.some(({ runs }) => runs?.some(({ marks }) => marks.dropCap));

function isSwitchedOn(): boolean {
  try {
    return window.TintenkateKapitelinitialen?.automaticEnabled() === true;
  } catch {
    return false;
  }
}

/** The top-level blocks into which text has come, and the next ones with text. Mere formatting touches only what is below. */
function touchedBlocks(doc: Node, { $to }: Selection, written: readonly Range[]): Set<number> {
  const touched = new Set<number>();
  const below = $to.depth ? $to.after(1) : $to.pos;
  for (const { from, to } of written.length ? written : [{ from: below, to: below }]) {
    let end = doc.resolve(to).indexAfter(0);
    for (let index = doc.resolve(from).index(0); index < end; index++) touched.add(index);
    while (end < doc.childCount - 1 && isEmptyLine(doc.child(end))) end++;
    if (end < doc.childCount) touched.add(end);
  }
  return touched;
}

/** Whether no paragraph but passed ones, at most seven, lies between this block and a chapter's title. */
function opensChapter({ children }: Node, index: number, isPassed: (paragraph: Node) => boolean): boolean {
  const above = children
    .slice(Math.max(0, index - 8), Math.max(0, index))
    .findLast(block => block.type.name !== 'paragraph' || !isPassed(block));
  // Beside the initial of a list of persons the second one would stand.
  return above?.type.name === 'heading' && above.attrs.level === 2 && !listOfPersons.test(above.textContent);
}

/** Whether a paragraph stands right below running text, where the beginning of another chapter was put, too. */
const goesOn = (doc: Node, index: number) => doc.maybeChild(index - 1)?.type.name === 'paragraph' && hasText(doc.child(index - 1));

/**
 * The number of a stanza or section, "Kapitel 1: Der Sturm" typed as text, but not "Kapitel 1 war fertig", and what is indented with blanks: an
 * initial would stand apart from its word.
 */
const withoutInitial = /^(?:\s*[IVXLC]+\.?\s*$|\s{2}|\s?(?:Kapitel|KAPITEL)\s+[\dIVXLC]+\b(?!,|\s+\p{Ll}))/u;

/** What of a paragraph is its initial at a chapter's beginning. */
const ownInitial = (paragraph: Node, start: number) =>
  withoutInitial.test(paragraph.textContent) ? null : findChapterInitialRange(paragraph, start);

/** A motto or date above the first paragraph of a chapter, on which no initial is drawn, leaves it to that. */
const showsNone = (paragraph: Node) => isSetApart(paragraph) || !ownInitial(paragraph, 0);

export function hasText(block: Node): boolean {
  return /\S/.test(block.textContent);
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
