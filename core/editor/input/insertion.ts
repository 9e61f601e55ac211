import { Fragment, type Mark, type Node, type ResolvedPos, Slice } from 'prosemirror-model';
import { type EditorState, NodeSelection, Selection, TextSelection, type Transaction } from 'prosemirror-state';
import { liftTarget } from 'prosemirror-transform';
import type { EditorView } from 'prosemirror-view';
import { parseInert } from '../../../lib/clean-html';
import { activeWorkId } from '../../../lib/store/key-value';
import { isSetApart } from '../../model/published';
import { readSlice } from '../document/read-html';
import { isEmptyLine } from '../formatting/chosen-look';
import { bookAround } from '../formatting/lines-near';
import { type Look, layOut, lookAt, lookAtCaret, setInLook } from '../formatting/look';
import { frontNode } from '../formatting/main-text';
import type { InsertOptions } from '../published';
import { beginParagraph, goBelowPicture } from '../sheet/first-words';
import { liveSheet } from '../sheet/live-sheet';
import { foreignText } from './foreign-text';
import { picturesIn, whyNoRoom } from './picture-room';
import { backOnLine } from './raised';

/**
 * Inserts HTML in one step, in the look of its place where it has none of its own. Declines blank markup and markup with decorative initials,
 * which only the sheet itself sets.
 */
export function insertHtmlAtSelection(html: string, options: InsertOptions = {}): boolean {
  const view = liveSheet()?.view;
  if (!view || !String(html ?? '').trim()) return false;
  const container = parseInert(String(html));
  if (container.querySelector('.drop-cap')) return false;
  const slice = readSlice(view.state.schema, container);
  const put = (tr: Transaction) => {
    const place = Number.isInteger(options.position) ? tr.selection.from : undefined;
    const set = new Slice(setInLook(view.state, slice.content, place), slice.openStart, slice.openEnd);
    const { $from } = tr.selection;
    if (!putAbove(tr, set)) tr.replaceSelection(set);
    return writeBehind(tr, set, $from);
  };
  return slice.size > 0 && insert(view, options, put);
}

/** Inserts plain text in the formatting of its surroundings. */
export function insertTextAtSelection(text: string, options: InsertOptions = {}): boolean {
  const view = liveSheet()?.view;
  const put = (tr: Transaction) => {
    const { from } = tr.selection;
    return backOnLine(tr.insertText(String(text)), from);
  };
  return !!view && !!text && insert(view, options, put);
}

function insert(view: EditorView, { position, focus }: InsertOptions, put: (tr: Transaction) => Transaction): boolean {
  if (!Number.isInteger(position)) beginParagraph(view.state, view.dispatch);
  const { tr, doc } = view.state;
  if (Number.isInteger(position)) {
    tr.setSelection(Selection.near(doc.resolve(Math.max(0, Math.min(position!, doc.content.size)))));
  }
  view.dispatch(put(tr).scrollIntoView());
  if (focus !== false) view.focus();
  return true;
}

export function deleteSelectedText(): boolean {
  const view = liveSheet()?.view;
  if (!view || view.state.selection.empty) return false;
  view.dispatch(view.state.tr.deleteSelection().scrollIntoView());
  return true;
}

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
function writeBehind(tr: Transaction, { content }: Slice, place: ResolvedPos): Transaction {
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

/** A comment belongs to the passage for which it was written, and not to its copy, as long as that passage is there. */
export function leaveComments(slice: Slice, view: EditorView): Slice {
  const { doc, selection, schema } = view.state;
  const present = new Map<string, string>();
  const textOf = ({ text }: Node) => text ?? '\n';
  const note = (node: Node) => {
    for (const { type, attrs } of node.marks) {
      if (type === schema.marks.commentLink) present.set(attrs.id, (present.get(attrs.id) ?? '') + textOf(node));
    }
  };
  doc.nodesBetween(0, selection.from, note);
  doc.nodesBetween(selection.to, doc.content.size, note);
  // What is dragged within the sheet is no copy.
  if (!present.size || view.dragging) return slice;
  // Of a passage that was cut in two, both parts keep it.
  const isThere = (node: Node, { type, attrs }: Mark) =>
    type === schema.marks.commentLink && !!present.get(attrs.id)?.includes(textOf(node));
  const withoutCopies = (node: Node) => node.mark(node.marks.filter(mark => !isThere(node, mark)));
  const copied = ({ content }: Fragment): Fragment =>
    Fragment.from(content.map(node => (node.isInline ? withoutCopies(node) : node.copy(copied(node.content)))));
  return new Slice(copied(slice.content), slice.openStart, slice.openEnd);
}

/** Whether nothing of the text block at the selection will stay. */
const isReplaced = ({ $from, $to }: Selection) =>
  $from.parent.isTextblock && !$from.parentOffset && $to.parentOffset === $to.parent.content.size;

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
  if (isMarked) return new Slice(rest, openStart, rest.lastChild!.isTextblock ? 1 : 0);
  // What stands behind the caret goes on in this line.
  const isInTitle = $to.parent.type.name === 'heading' && $to.parentOffset < $to.parent.content.size;
  if (!isInTitle && next.type.name !== 'heading') return slice;
  const line = isInTitle ? $to.parent.copy() : next.type.schema.nodes.paragraph!.create();
  return new Slice(rest.addToEnd(line), openStart, openEnd);
}

/** A list may have been copied from an inner one on, and lacks its first words then. */
const isComplete = ({ type, content, firstChild }: Node): boolean => type.validContent(content) && (!firstChild || isComplete(firstChild));

/**
 * Whole lines that come to the start of another stand above it, as they are. So do paragraphs and pictures before a title, which would go into
 * the last one or leave an empty one above.
 */
function putAbove(tr: Transaction, { content, openEnd }: Slice): boolean {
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

/** The first pasted line takes its place on the page along into an empty line. A few words of a centred line don't centre another. */
function alignLikeFirst(tr: Transaction, { content }: Slice) {
  const { $from } = tr.selection;
  const first = content.firstChild!;
  const isWhole = content.childCount > 1 || !/[\p{L}\p{N}]/u.test(first.textContent);
  if (first.type.name !== 'paragraph' || !isWhole) return;
  if ($from.depth !== 1 || $from.parent.type.name !== 'paragraph' || !isReplaced(tr.selection)) return;
  // Below a centred caption the first of several paragraphs would be centred alone.
  const isAlone = content.childCount > 1 && isSetApart($from.parent.attrs.textAlign) && $from.parent.attrs.frontMatterGapMm == null;
  for (const name of ['textAlign', 'frontMatterGapMm']) {
    if (first.attrs[name] != null || isAlone) tr.setNodeAttribute($from.before(), name, first.attrs[name]);
  }
}

/** Takes away a heading whose words were replaced by whole blocks. The framework keeps it for text, and it would be a chapter without a name. */
function dropEmptiedHeading(tr: Transaction, { $from, empty }: Selection) {
  if (empty || $from.depth !== 1 || $from.parentOffset || $from.parent.type.name !== 'heading') return;
  const left = tr.doc.nodeAt($from.before());
  if (left?.type.name === 'heading' && !left.content.size && tr.doc.childCount > 1) tr.delete($from.before(), $from.before() + 2);
}

/** A whole copied book leaves the caret in the line behind it, which may be the next chapter's title. */
function goToEnd(tr: Transaction, { content, openEnd }: Slice) {
  const { $head } = tr.selection;
  const isBehind = !openEnd && content.lastChild!.isTextblock && $head.depth === 1 && !$head.parentOffset && $head.index(0) > 0;
  if (isBehind) tr.setSelection(Selection.near(tr.doc.resolve($head.before()), -1));
}

/** A text box is one paragraph: what is pasted into it becomes its lines, or only the first would stand there. */
function inBox(slice: Slice, { $from }: Selection): Slice {
  const blocks = slice.content.content;
  if (!$from.parent.attrs.textbox || !blocks.every(({ type }) => type.name === 'paragraph')) return slice;
  const { paragraph, hard_break } = $from.doc.type.schema.nodes;
  const lines = blocks.flatMap(({ children }, index) => (index ? [hard_break!.create(), ...children] : children));
  return new Slice(Fragment.from(paragraph!.create(null, lines)), 1, 1);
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

/**
 * A pasted chapter begins on a line of its own, and below a list that ends there: behind other words its title would be none, and as a point
 * of the list the chapter would not begin a page. Nor would one of this book in a quotation, into which articles with headings may come.
 */
function beginChapter(tr: Transaction, { content }: Slice, isFromSheet: boolean) {
  if (!content.content.some(({ type }) => type.name === 'heading')) return;
  const { parent, parentOffset, pos } = tr.selection.$from;
  const { type, attrs, content: title } = content.firstChild!;
  // What was cut from the middle of a title on comes back there.
  const isBehindWords = parent.isTextblock && parentOffset && (parent.type !== type || parentOffset === parent.content.size);
  if (isBehindWords && content.childCount > 1 && type.name === 'heading' && title.size) tr.split(pos);
  const isOwn = isFromSheet && content.childCount > 1;
  // In a book of articles the next one comes, and who has gone on to a new line below a quotation is done with that.
  const isNext = type.name === 'heading' && tr.doc.children.some(other => other.type === type && other.attrs.level === attrs.level);
  const isWithin = ($place: ResolvedPos) =>
    $place.depth > 1 && (isOwn || $place.node(-1).type.name === 'list_item' || (isNext && $place.index(-1) > 0));
  for (let { $from, empty } = tr.selection; empty && !$from.parent.content.size && isWithin($from); ) {
    const range = $from.blockRange()!;
    const target = liftTarget(range);
    if (target === null) return;
    $from = tr.lift(range, target).selection.$from;
  }
}

/** Which book text was copied from last, and how its running text looks. */
let source: { workId: string; look: Look } | null = null;

export function noteCopy({ state }: EditorView): false {
  source = { workId: activeWorkId(), look: lookAt(state, state.selection.from) };
  return false;
}

/** The look that copied text brings along from another book. One that has no text yet takes it over. */
function foreignLook({ children }: Node): Look | null {
  const hasText = bookAround().blocks.length || children.some(({ type, content }) => type.name === 'paragraph' && content.size);
  return source && hasText && source.workId !== activeWorkId() ? source.look : null;
}

/** What differs from the look of its book stays as it is. */
function withoutLook(content: Fragment, look: Look): Fragment {
  const plain = (node: Node): Node => {
    const marks = node.marks.filter(mark => !mark.isInSet(look.marks));
    if (node.isText) return node.mark(marks);
    const attrs = { ...node.attrs };
    for (const name of ['textAlign', 'lineHeight'] as const) if (attrs[name] === look[name]) attrs[name] = null;
    return node.type.create(attrs, withoutLook(node.content, look), marks);
  };
  return Fragment.from(content.content.map(plain));
}

/**
 * Pastes text of other programs and books as text of this book that looks like its place, and what was copied from it as it is. `moving` has
 * taken that out where it was dragged from.
 */
export function pasteBlocks(
  view: EditorView,
  { clipboardData }: Pick<ClipboardEvent, 'clipboardData'>,
  pasted: Slice,
  moving?: Transaction,
): boolean {
  const isFromSheet = !!clipboardData?.getData('text/html').includes('data-pm-slice');
  // A photo that was cut out of the book comes back in any case.
  const refusal = isFromSheet ? null : whyNoRoom(view.state.doc, picturesIn(pasted.content));
  if (refusal) {
    void window.customAlert?.('Bild einfügen', refusal, '⚠️', 'EINFÜGEN');
    return true;
  }
  // The browser puts in a screenshot. For a photo of a web page or another file it would only delete what is selected.
  const file = pasted.size ? undefined : clipboardData?.files?.[0];
  const isPicture = !!file?.type.startsWith('image/');
  if (file && !(isPicture && !clipboardData!.getData('text/html'))) {
    const place = 'In deinen Text kommt ein Bild mit „Einfügen“ → „Bild einfügen“.';
    if (isPicture) void window.customAlert?.('Bild einfügen', place, '▧', 'EINFÜGEN');
    return true;
  }
  if (!moving) beginParagraph(view.state, view.dispatch);
  const tr = moving ?? view.state.tr;
  if (!pasted.size || tr.selection.$from.parent.type.spec.code) return false;
  beginChapter(tr, pasted, isFromSheet);
  let copied = leaveNextLine(tr, leaveTitle(inQuotation(pasted, tr.selection), tr.selection));
  const { selection } = tr;
  const look = isFromSheet && !moving ? foreignLook(view.state.doc) : null;
  if (look) copied = new Slice(withoutLook(copied.content, look), copied.openStart, copied.openEnd);
  const text = isFromSheet ? copied : foreignText(copied, clipboardData?.getData('text/plain') ?? '', selection);
  alignLikeFirst(tr, text);
  const slice = inBox(isFromSheet && !look ? text : setLikePlace(view.state, tr, text), selection);
  if (!putAbove(tr, slice)) tr.replaceSelection(slice);
  const last = slice.content.lastChild!;
  if (last.isBlock && last.isLeaf) writeBehind(tr, slice, selection.$from);
  else goToEnd(tr, slice);
  dropEmptiedHeading(tr, selection);
  view.dispatch(
    tr
      .scrollIntoView()
      .setMeta('paste', true)
      .setMeta('uiEvent', moving ? 'drop' : 'paste'),
  );
  return true;
}

function setLikePlace(state: EditorState, tr: Transaction, { content, openStart, openEnd }: Slice): Slice {
  const { $from } = tr.selection;
  // The first line joins this one.
  if (isEmptyLine($from.parent)) layOut(tr, $from, lookAtCaret(state));
  return new Slice(setInLook(state, content), openStart, openEnd);
}

/**
 * Pastes what is dragged here from another program, at the pointer, and a chapter of this sheet, whose title would join the words there. Other
 * text of the sheet the framework moves.
 */
export function dropBlocks(view: EditorView, event: DragEvent, dropped: Slice, isMoved: boolean): boolean {
  const { clientX, clientY, dataTransfer } = event;
  const { content } = dropped;
  const isChapter = content.childCount > 1 && content.firstChild!.type.name === 'heading';
  const place = (view.dragging && !isChapter) || !dropped.size ? null : view.posAtCoords({ left: clientX, top: clientY });
  if (!place) return false;
  const { tr, selection } = view.state;
  if (view.dragging && isMoved) {
    // Dropped on itself it stays.
    if (place.pos >= selection.from && place.pos <= selection.to) return true;
    tr.deleteSelection();
  }
  tr.setSelection(Selection.near(tr.doc.resolve(tr.mapping.map(place.pos))));
  view.focus();
  if (view.dragging) return pasteBlocks(view, { clipboardData: dataTransfer }, dropped, tr);
  view.dispatch(tr);
  return pasteBlocks(view, { clipboardData: dataTransfer }, dropped);
}

/** Puts a divider or break in place of the selection. The author goes on writing behind it, if need be in a new paragraph. */
export function insertBlock(view: EditorView, node: Node): boolean {
  const { selection, tr } = view.state;
  view.dispatch(writeBehind(tr.replaceSelectionWith(node, false), new Slice(Fragment.from(node), 0, 0), selection.$from));
  view.focus();
  return true;
}
