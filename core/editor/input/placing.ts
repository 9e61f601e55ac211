import { Fragment, type Node, type ResolvedPos, Slice } from 'prosemirror-model';
import { NodeSelection, type Selection, TextSelection, type Transaction } from 'prosemirror-state';
import { liftTarget } from 'prosemirror-transform';
import { frontNode } from '../formatting/main-text';
import { goBelowPicture } from '../sheet/first-words';

// How copied text takes its place. Words join the line at the caret. Of several lines the first and the last join the words beside them, but a title
// is always a line of its own, and begins a chapter between the blocks of the book.

/**
 * Whether a picture or divider that ends here is the last thing of its chapter: the words below it would go into the next title. A vignette
 * right above a title belongs to that.
 */
export function endsChapter(doc: Node, end: number): boolean {
  const { nodeBefore: sign, nodeAfter } = doc.resolve(end);
  if (nodeAfter?.type.name !== 'heading' || !/^(image|sceneDivider)$/.test(sign?.type.name ?? '')) return false;
  const above = doc.resolve(end - sign!.nodeSize).nodeBefore;
  return !!above && frontNode(above) !== 'break';
}

/**
 * Lets the author go on behind the picture or break that was put in at `place`, if need be in a new paragraph. It would be selected, or what
 * stands behind it, and the next letter would take its place.
 */
function writeBehind(tr: Transaction, put: Node, place: ResolvedPos): Transaction {
  const { selection, doc } = tr;
  const { $from } = selection;
  let behind = $from.depth === 1 ? $from.before() : 0;
  if (selection instanceof NodeSelection) behind = selection.node === put ? selection.to : selection.from;
  else if (place.parent.type.name === 'heading' || !endsChapter(doc, behind)) return goBelowPicture(tr);
  tr.insert(behind, doc.type.schema.nodes.paragraph!.create());
  return tr.setSelection(TextSelection.create(tr.doc, behind + 1));
}

/** Lines of a quotation that come into one are lines of that. The framework would begin a second quotation within it. */
function inQuotation(slice: Slice, selection: Selection): Slice {
  const { content, openStart, openEnd } = slice;
  const isWithin = selection.$from.depth > 1 && selection.$from.node(-1).type.name === 'blockquote';
  if (!isWithin || content.childCount > 1 || content.firstChild!.type.name !== 'blockquote' || !openStart || !openEnd) return slice;
  return inQuotation(new Slice(content.firstChild!.content, openStart - 1, openEnd - 1), selection);
}

/** A text box is one paragraph: what is pasted into it becomes its lines, or only the first would stand there. */
function inBox(slice: Slice, { $from }: Selection): Slice {
  const blocks = slice.content.content;
  if (!$from.parent.attrs.textbox || !blocks.every(({ type }) => type.name === 'paragraph')) return slice;
  const { paragraph, hard_break } = $from.doc.type.schema.nodes;
  const lines = blocks.flatMap(({ children }, index) => (index ? [hard_break!.create(), ...children] : children));
  return new Slice(Fragment.from(paragraph!.create(null, lines)), 1, 1);
}

/** Takes the caret out of a list or quotation, where a chapter would not begin a page. */
function leaveList(tr: Transaction) {
  if (tr.selection.$from.depth > 1 && tr.selection.$from.parentOffset) tr.split(tr.selection.from);
  for (;;) {
    const { $from } = tr.selection;
    const range = $from.depth > 1 ? $from.blockRange() : null;
    const target = range && liftTarget(range);
    if (target === null) return;
    tr.lift(range!, target);
  }
}

/** The line that was copied, or of which words were; null for several lines and for pictures. */
const onlyLine = ({ childCount, firstChild }: Fragment | Node): Node | null => {
  if (childCount !== 1) return null;
  return firstChild!.isTextblock ? firstChild : onlyLine(firstChild!);
};

const isTitle = ({ type }: Node) => type.name === 'heading';
const isEmpty = ({ isTextblock, content }: Node) => isTextblock && !content.size;

/** Words join those at their place. In an empty line they are a point of a list again, or a quotation. */
function asWords({ content, openStart, openEnd }: Slice, copied: Node, line: Node): Slice {
  if (line.content.size) return new Slice(Fragment.from(copied), 1, 1);
  // A few words of a centred line don't centre another, but the sign between two scenes does.
  return new Slice(content, /[\p{L}\p{N}]/u.test(copied.textContent) ? openStart : 0, openEnd);
}

/** Several lines, open where they join the words beside them. An empty title takes in the first one. */
function asLines(copied: Slice, { $from, $to }: Selection): Slice {
  const { content, openStart, openEnd } = copied;
  const { firstChild, lastChild, childCount } = content;
  const [first, last] = [firstChild!, lastChild!];
  // What was cut from the middle of a title on comes back there.
  if (isTitle(first) && isTitle($from.parent) && $from.parentOffset && $from.nodeAfter) return copied;
  const joins = $from.parentOffset
    ? isEmpty(first) || !(isTitle(first) || isTitle($from.parent))
    : isTitle($from.parent) && isEmpty($from.parent);
  // Who marks text down into a title, and cuts, has that whole again.
  const endsApart = isTitle($to.parent) || (isTitle(last) && (isEmpty(last) || !$from.parentOffset));
  // Who marks lines gets from the end of a title and to the start of the next line, and has copied nothing of those.
  let lines = content;
  if (isEmpty(last))
    lines = endsApart ? lines.cut(0, lines.size - 2) : lines.replaceChild(childCount - 1, last.type.create($to.parent.attrs));
  // Nor does a chapter have its title twice that comes below it, corrected elsewhere or cut out in chapter mode, which has kept it.
  const above = $from.depth === 1 && !$from.parentOffset ? $from.doc.maybeChild($from.index(0) - 1) : null;
  const isThere = isEmpty(first) || (above?.type === first.type && above.textContent === first.textContent);
  if (isTitle(first) && isThere && !joins) lines = lines.cut(first.nodeSize);
  return new Slice(lines, $from.depth > 1 || joins ? openStart : 0, endsApart ? 0 : openEnd);
}

/** Puts text in place of the selection, with the caret behind it. */
export function putIn(tr: Transaction, copied: Slice): Transaction {
  const given = inBox(inQuotation(copied, tr.selection), tr.selection);
  const line = onlyLine(given.content);
  if (!line && given.content.content.some(node => isTitle(node) && !isEmpty(node))) leaveList(tr);
  const { $from, $to } = tr.selection;
  const { content, openStart, openEnd } = line ? asWords(given, line, $from.parent) : asLines(given, tr.selection);
  const last = content.lastChild;
  // The keys mark a line up to the start of the next one, which stays apart.
  const isApart = !openEnd || (!$to.parentOffset && !$from.sameParent($to) && !isEmpty(last!));
  if (isApart && $to.parent.isTextblock && $to.parentOffset < $to.parent.content.size) {
    tr.split($to.pos).setSelection(TextSelection.create(tr.doc, $from.pos, $to.pos));
  }
  tr.replaceSelection(new Slice(content, openStart, Slice.maxOpen(content).openEnd));
  return last?.isLeaf ? writeBehind(tr, last, $from) : tr;
}
