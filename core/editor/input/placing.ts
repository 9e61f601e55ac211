import { Fragment, type Node, type ResolvedPos, Slice } from 'prosemirror-model';
import { NodeSelection, Selection, TextSelection, type Transaction } from 'prosemirror-state';
import { liftTarget } from 'prosemirror-transform';
import { frontNode } from '../formatting/main-text';
import { goBelowPicture } from '../sheet/first-words';

// How copied lines, chapters and pictures take their place in the text.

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
 * Lets the author go on behind what was put in at `place`, if need be in a new paragraph. A picture or break that stands there would be
 * selected, and the next letter would take its place.
 */
export function writeBehind(tr: Transaction, { content }: Slice, place: ResolvedPos): Transaction {
  const { selection, doc } = tr;
  const { $from } = selection;
  let behind = $from.depth === 1 ? $from.before() : 0;
  if (selection instanceof NodeSelection) {
    let last = content.lastChild;
    while (last?.lastChild) last = last.lastChild;
    behind = selection.node === last ? selection.to : selection.from;
  } else if (place.parent.type.name === 'heading' || !endsChapter(doc, behind)) return goBelowPicture(tr);
  tr.insert(behind, doc.type.schema.nodes.paragraph!.create());
  return tr.setSelection(TextSelection.create(tr.doc, behind + 1));
}

/**
 * A pasted chapter begins on a line of its own, and below a list or quotation that ends there: behind other words its title would be none, and
 * within them the chapter would not begin a page. A quotation may begin with one.
 */
function beginChapter(tr: Transaction, { content }: Slice) {
  if (!content.content.some(({ type }) => type.name === 'heading')) return;
  const { parent, parentOffset, pos } = tr.selection.$from;
  const { type, content: title } = content.firstChild!;
  // What was cut from the middle of a title on comes back there.
  const isBehindWords = parent.isTextblock && parentOffset && (parent.type !== type || parentOffset === parent.content.size);
  if (isBehindWords && content.childCount > 1 && type.name === 'heading' && title.size) tr.split(pos);
  const endsAround = ($place: ResolvedPos) => $place.depth > 1 && ($place.node(-1).type.name === 'list_item' || $place.index(-1) > 0);
  for (let { $from, empty } = tr.selection; empty && !$from.parent.content.size && endsAround($from); ) {
    const range = $from.blockRange()!;
    const target = liftTarget(range);
    if (target === null) return;
    $from = tr.lift(range, target).selection.$from;
  }
}

/** Lines of a quotation that come into one are lines of that. The framework would begin a second quotation within it. */
function inQuotation(slice: Slice, { $from }: Selection): Slice {
  let { content, openStart, openEnd } = slice;
  for (let depth = 1; depth < $from.depth && openStart && openEnd; depth++) {
    const { type } = $from.node(depth);
    const quotation = content.firstChild!;
    if (type.name !== 'blockquote' || quotation.type !== type || content.childCount > 1) break;
    content = quotation.content;
    openStart--;
    openEnd--;
  }
  return new Slice(content, openStart, openEnd);
}

/** Whether a line is to take a chapter, or its beginning, whose title stands right above: it was cut out, and chapter mode has kept that. */
function isBelowTitle({ $from }: Selection, title: Node): boolean {
  const above = $from.depth === 1 ? $from.doc.maybeChild($from.index(0) - 1) : null;
  return above?.type === title.type && above.attrs.level === title.attrs.level && above.textContent === title.textContent;
}

/** Who marks the text below a title from the end of that title on has copied nothing of it. Without words it would begin a chapter. */
function leaveTitle(slice: Slice, selection: Selection): Slice {
  const { content, openStart, openEnd } = slice;
  const title = content.firstChild!;
  const { parent, parentOffset } = selection.$from;
  const isAtStart = parent.type.name === 'paragraph' && !parentOffset;
  if (!isAtStart || content.childCount < 2 || title.type.name !== 'heading') return slice;
  if (title.content.size ? !isBelowTitle(selection, title) : openStart !== 1) return slice;
  const rest = content.cut(title.nodeSize);
  return new Slice(rest, openStart && rest.firstChild!.isTextblock ? 1 : 0, openEnd);
}

/**
 * Who marks whole lines gets to the start of the next one, which is none of them, where she copies and where she pastes. A title there stays,
 * and no chapter without a name begins.
 */
function leaveNextLine(tr: Transaction, slice: Slice): Slice {
  const { $from, $to } = tr.selection;
  const { content, openStart, openEnd } = slice;
  const end = $to.depth === 1 && !$to.parentOffset && $to.parent.content.size ? $to.before() : 0;
  const isMarked = $from.pos < end - 1 && !!tr.doc.resolve(end).nodeBefore?.isTextblock;
  if (isMarked) tr.setSelection(TextSelection.create(tr.doc, $from.pos, end - 1));
  const next = content.lastChild!;
  if (content.childCount < 2 || openEnd !== 1 || !next.isTextblock || next.content.size) return slice;
  const rest = content.cut(0, content.size - next.nodeSize);
  const endsText = next.type.name === 'heading' && $to.parentOffset === $to.parent.content.size;
  if (isMarked || endsText) return new Slice(rest, openStart, rest.lastChild!.isTextblock ? 1 : 0);
  // What stands behind the caret goes on in this line.
  const isInTitle = $to.parent.type.name === 'heading' && $to.parentOffset < $to.parent.content.size;
  if (!isInTitle && next.type.name !== 'heading') return slice;
  const line = isInTitle ? $to.parent.copy() : next.type.schema.nodes.paragraph!.create();
  return new Slice(rest.addToEnd(line), openStart, openEnd);
}

/** Makes the selection ready for what was copied, and leaves out of that what was only touched when it was marked. */
export function makeRoom(tr: Transaction, copied: Slice): Slice {
  beginChapter(tr, copied);
  return leaveNextLine(tr, leaveTitle(inQuotation(copied, tr.selection), tr.selection));
}

/** Whether nothing of the text block at the selection will stay. */
const isReplaced = ({ $from, $to }: Selection) =>
  $from.parent.isTextblock && !$from.parentOffset && $to.parentOffset === $to.parent.content.size;

/** An empty line stands on the page like the first of the paragraphs that come into it. A few words of a centred line don't centre another. */
function setFirstLine(tr: Transaction, { content }: Slice) {
  const { $from } = tr.selection;
  const { type, attrs, textContent } = content.firstChild!;
  const isWhole = content.childCount > 1 || !/[\p{L}\p{N}]/u.test(textContent);
  if (type.name !== 'paragraph' || !isWhole) return;
  if ($from.depth !== 1 || $from.parent.type !== type || !isReplaced(tr.selection)) return;
  const { textAlign, lineHeight, frontMatterGapMm } = attrs;
  const layout = { textAlign, lineHeight, ...(frontMatterGapMm != null && { frontMatterGapMm }) };
  for (const [name, value] of Object.entries(layout)) tr.setNodeAttribute($from.before(), name, value);
}

/** A text box is one paragraph: what is pasted into it becomes its lines, or only the first would stand there. */
function inBox(slice: Slice, { $from }: Selection): Slice {
  const blocks = slice.content.content;
  if (!$from.parent.attrs.textbox || !blocks.every(({ type }) => type.name === 'paragraph')) return slice;
  const { paragraph, hard_break } = $from.doc.type.schema.nodes;
  const lines = blocks.flatMap(({ children }, index) => (index ? [hard_break!.create(), ...children] : children));
  return new Slice(Fragment.from(paragraph!.create(null, lines)), 1, 1);
}

/** A list may have been copied from an inner one on, and lacks its first words then. */
const isComplete = ({ type, content, firstChild }: Node): boolean => type.validContent(content) && (!firstChild || isComplete(firstChild));

/**
 * Whole lines that come to the start of another stand above it, as they are. So do paragraphs and pictures before a title, which would go into
 * the last one or leave an empty one above.
 */
export function putAbove(tr: Transaction, { content, openEnd }: Slice): boolean {
  const { empty, $from } = tr.selection;
  const { parent, parentOffset, depth } = $from;
  if (!empty || depth !== 1 || parentOffset || !parent.content.size || !isComplete(content.firstChild!)) return false;
  const last = content.lastChild!;
  const isSingle = content.childCount === 1;
  const isEnded = !isSingle && openEnd === 1 && last.isTextblock && !last.content.size;
  const isTitle = parent.type.name === 'heading';
  if (!isEnded && (!isTitle || (isSingle && !last.isAtom))) return false;
  tr.insert($from.before(), isEnded ? content.cut(0, content.size - last.nodeSize) : content);
  if (isTitle && !isSingle) tr.setSelection(Selection.near(tr.doc.resolve(tr.mapping.map($from.before())), -1));
  return true;
}

/** A whole copied chapter leaves the caret in what stands behind it: the next title, a quotation, or a picture, which would be selected. */
function goToEnd(tr: Transaction, { openEnd }: Slice) {
  const { $from } = tr.selection;
  const start = $from.depth ? $from.before(1) : $from.pos;
  const isBehind = !openEnd && start > 0 && $from.pos === start + $from.depth;
  if (isBehind) tr.setSelection(Selection.near(tr.doc.resolve(start), -1));
}

/** Takes away a heading whose words were replaced by whole blocks. The framework keeps it for text, and it would be a chapter without a name. */
function dropEmptiedHeading(tr: Transaction, { $from, empty }: Selection) {
  if (empty || $from.depth !== 1 || $from.parentOffset || $from.parent.type.name !== 'heading') return;
  const left = tr.doc.nodeAt($from.before());
  if (left?.type.name === 'heading' && !left.content.size && tr.doc.childCount > 1) tr.delete($from.before(), $from.before() + 2);
}

/** Puts text in place of the selection, with the caret behind it. */
export function putIn(tr: Transaction, text: Slice) {
  const { selection } = tr;
  setFirstLine(tr, text);
  const slice = inBox(text, selection);
  if (!putAbove(tr, slice)) tr.replaceSelection(slice);
  const last = slice.content.lastChild!;
  if (last.isBlock && last.isLeaf) writeBehind(tr, slice, selection.$from);
  else goToEnd(tr, slice);
  dropEmptiedHeading(tr, selection);
}
