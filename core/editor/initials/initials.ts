import { isHistoryTransaction } from 'prosemirror-history';
import type { Node } from 'prosemirror-model';
import { type EditorState, Plugin, PluginKey, type Transaction } from 'prosemirror-state';
import { changedRanges } from '../sheet/changed-ranges';

interface Range {
  from: number;
  to: number;
}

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
 * While the author writes, the first paragraph of every chapter gets its initial, and the initial follows the text. Looks
 * only at what the edit has touched, and leaves no step of its own in the undo history.
 */
export function automaticInitialsPlugin() {
  return new Plugin({
    key: new PluginKey('tintenkate-automatic-chapter-initials'),
    appendTransaction(transactions, before, state) {
      const isAuthors = (tr: Transaction) => tr.getMeta('addToHistory') !== false && !tr.getMeta('appendedTransaction');
      const edits = transactions.filter(tr => tr.docChanged && isAuthors(tr));
      if (!edits.length || !isSwitchedOn()) return null;
      let tr: Transaction | null = null;
      const touched = edits.every(isHistoryTransaction) ? reopenedParagraphs : touchedParagraphs;
      for (const position of touched(edits, state)) {
        const paragraph = state.doc.nodeAt(position)!;
        if (!hasText(paragraph)) continue;
        const index = state.doc.resolve(position).index(0);
        if (!opensChapter(state.doc, index)) continue;
        const range = isNumber(paragraph) ? null : findChapterInitialRange(paragraph, position + 1);
        if (isInPlace(paragraph, position + 1, range) || isAsBefore(index, before.doc, state.doc)) continue;
        tr = setInitial(tr ?? state.tr, paragraph, position, range);
      }
      return tr?.setMeta('addToHistory', false);
    },
  });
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
function touchedParagraphs(edits: readonly Transaction[], { doc, selection }: EditorState): Set<number> {
  const positions = new Set<number>();
  const { $from } = selection;
  const written = changedRanges(edits).filter(({ hasNewText }) => hasNewText);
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

/** The top-level paragraphs inside which an undo or redo has changed text. One that comes back whole comes back as it was. */
function reopenedParagraphs(edits: readonly Transaction[], { doc }: EditorState): Set<number> {
  const edges = changedRanges(edits).flatMap(({ from, to, hasNewText }) => (hasNewText ? [from, to] : []));
  const inside = edges.map(edge => doc.resolve(edge)).filter(({ depth, parent }) => depth === 1 && parent.type.name === 'paragraph');
  return new Set(inside.map($edge => $edge.before(1)));
}

/** Whether nothing but empty paragraphs, at most seven, lies between this block and a heading of level 2. */
function opensChapter(doc: Node, index: number): boolean {
  for (let i = index - 1; i >= Math.max(0, index - 8); i--) {
    const block = doc.child(i);
    if (block.type.name !== 'paragraph' || hasText(block)) return block.type.name === 'heading' && block.attrs.level === 2;
  }
  return false;
}

/** Whether there is only the number of a stanza or section: a large one would push the text below aside. */
const isNumber = ({ textContent }: Node) => /^\s*[IVXLC]+\.?\s*$/.test(textContent);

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
