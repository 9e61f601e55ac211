import { Fragment, type Node, type ResolvedPos } from 'prosemirror-model';
import { type EditorState, Selection, TextSelection, type Transaction } from 'prosemirror-state';
import { canSplit } from 'prosemirror-transform';
import { endsChapter, goBelowPicture, hasPushed } from '../../core/editor/published';
import { safeHref } from '../../lib/text';

/** What the Insert tab does to the text, as transactions on the live sheet. Each is complete in itself. */

const isBlank = (node: Node | null | undefined) => {
  let blank = !!node && !node.isAtom && !node.textContent.trim();
  if (blank) node!.descendants(child => (blank &&= !child.isAtom || child.isText || child.type.name === 'hard_break'));
  return blank;
};

/** Divides everything around a place, level by level, and answers the place between the two parts. */
function divide(tr: Transaction, { pos, depth }: ResolvedPos): number {
  let at = pos;
  for (let level = 0; level < depth; level++) {
    // A list item begins with a paragraph, also when a list inside it or a heading is cut off.
    if (!canSplit(tr.doc, at)) tr.insert(at, tr.doc.type.schema.nodes.paragraph!.create());
    tr.split(at++);
  }
  return at;
}

/**
 * Puts whole blocks in place of the selection, between the top-level blocks of the book. A paragraph around the caret is
 * divided there; a part without content does not stay. The caret ends in the last of the new blocks, or behind it when it holds no text.
 */
export function insertBlocks(state: EditorState, blocks: Fragment): Transaction {
  const tr = state.tr.deleteSelection();
  const { $from } = tr.selection;
  const at = divide(tr, $from);
  tr.insert(at, blocks);
  let end = at + blocks.size;
  const behind = $from.depth ? tr.doc.resolve(end).nodeAfter : null;
  if (isBlank(behind)) tr.delete(end, end + behind!.nodeSize);
  const before = $from.depth ? tr.doc.resolve(at).nodeBefore : null;
  if (isBlank(before)) {
    tr.delete(at - before!.nodeSize, at);
    end -= before!.nodeSize;
  }
  // An empty line leaves the space that it has taken from a line of a title page.
  const { parent } = state.selection.$from;
  const next = tr.doc.nodeAt(end);
  if (next && hasPushed(parent, next)) tr.setNodeAttribute(end, 'frontMatterGapMm', parent.attrs.frontMatterGapMm);
  if (parent.type.name !== 'heading' && endsChapter(tr.doc, end)) tr.insert(end, state.schema.nodes.paragraph!.create());
  // Never leave an image or a break selected: the next letter would replace it.
  const last = Selection.near(tr.doc.resolve(end), -1);
  const caret = blocks.lastChild?.isTextblock ? last : Selection.findFrom(tr.doc.resolve(end), 1, true);
  return goBelowPicture(tr.setSelection(caret ?? last)).scrollIntoView();
}

/** Without the paragraphs that the selection only touches: the keys select a line up to the start of the next one. */
function withoutTouched(state: EditorState): EditorState {
  const { doc, selection, tr } = state;
  const { $from, $to } = selection;
  if ($from.sameParent($to)) return state;
  const start = $from.parentOffset === $from.parent.content.size ? Selection.near(doc.resolve($from.after()), 1).from : $from.pos;
  const end = $to.parentOffset ? $to.pos : Selection.near(doc.resolve($to.before()), -1).to;
  return start < end ? state.apply(tr.setSelection(TextSelection.create(doc, start, end))) : state;
}

/** Puts the selected paragraphs, or the selected part of one, into boxes, with the caret behind the words. Null when something else is selected. */
export function boxSelection(selected: EditorState): Transaction | null {
  const state = withoutTouched(selected);
  const passage = state.selection.content().content;
  if (isBlank(state.doc.type.create(null, passage)) || passage.content.some(({ type }) => type.name !== 'paragraph')) return null;
  const boxes = passage.content.map(({ type, attrs, content }) => type.create({ ...attrs, textbox: true }, content));
  const tr = insertBlocks(state, Fragment.from(boxes));
  // She goes on writing behind the last one, too.
  if (tr.doc.lastChild!.attrs.textbox) tr.insert(tr.doc.content.size, state.schema.nodes.paragraph!.create());
  return tr;
}

/** What a new paragraph behind a section break takes over. */
const carried = ['textAlign', 'lineHeight', 'textbox', 'firstLineIndentMm'];

/** Divides the paragraph at the selection's start by a section break; no text is lost. Null when no paragraph is there. */
export function breakSection(state: EditorState): Transaction | null {
  const { $from } = state.selection;
  const paragraph = $from.parent;
  if (paragraph.type.name !== 'paragraph') return null;
  const { nodes } = state.schema;
  const rest = paragraph.slice($from.parentOffset).content;
  const attributes = Object.fromEntries(carried.map(name => [name, paragraph.attrs[name]]));
  const next = nodes.paragraph!.create(attributes, isBlank(nodes.paragraph!.create(null, rest)) ? null : rest);
  const tr = state.tr.delete($from.pos, $from.end());
  const behind = $from.pos + 1;
  tr.insert(behind, [nodes.sectionBreak!.create(), next]);
  return tr.setSelection(TextSelection.create(tr.doc, behind + 2)).scrollIntoView();
}

/** Takes out the section break before the caret's paragraph and joins the two it parted. Null when the caret stands elsewhere. */
export function joinSections(state: EditorState): Transaction | null {
  const { $from, empty } = state.selection;
  if (!empty || $from.parentOffset || $from.parent.type.name !== 'paragraph') return null;
  const start = $from.before();
  const $start = state.doc.resolve(start);
  const index = $start.index();
  const sectionBreak = index >= 2 ? $start.parent.child(index - 1) : null;
  if (sectionBreak?.type.name !== 'sectionBreak' || $start.parent.child(index - 2).type.name !== 'paragraph') return null;
  const joint = start - sectionBreak.nodeSize;
  return state.tr.delete(joint, start).join(joint).scrollIntoView();
}

/** The link around the caret or the start of the selection, with the stretch of text that it covers. */
export function linkAt(state: EditorState): { from: number; to: number; href: string } | null {
  const { $from, empty } = state.selection;
  const { parent } = $from;
  const linkOf = (node: Node | null | undefined) => node?.marks.find(mark => mark.type.name === 'link');
  const mark = linkOf($from.nodeAfter) ?? (empty ? linkOf($from.nodeBefore) : undefined);
  if (!mark) return null;
  let index = $from.index();
  if (!linkOf($from.nodeAfter)) index--;
  let first = index;
  let last = index;
  while (first > 0 && mark.isInSet(parent.child(first - 1).marks)) first--;
  while (last < parent.childCount - 1 && mark.isInSet(parent.child(last + 1).marks)) last++;
  const offset = (until: number) => parent.children.slice(0, until).reduce((size, node) => size + node.nodeSize, $from.start());
  return { from: offset(first), to: offset(last + 1), href: mark.attrs.href };
}

/** The address that the author means: a bare host name gets its scheme, a bare mail address too. Null when no link may lead there. */
export function linkAddress(typed: string): string | null {
  if (/^[^\s:/@]+@[^\s:/@]+\.\p{L}{2,}$/u.test(typed)) return `mailto:${typed}`;
  if (/^[\p{L}\p{N}-]+(\.[\p{L}\p{N}-]+)*\.\p{L}{2,}(:\d+)?([/?#].*)?$/u.test(typed)) return `https://${typed}`;
  return safeHref(typed);
}

/** Links the selected text, changes the link at the caret, or writes the address as a new link. */
export function setLink(state: EditorState, href: string): Transaction {
  const { from, to, empty } = state.selection;
  const mark = state.schema.marks.link!.create({ href });
  if (!empty) return state.tr.removeMark(from, to, mark.type).addMark(from, to, mark);
  const link = linkAt(state);
  if (link) return state.tr.removeMark(link.from, link.to, mark.type).addMark(link.from, link.to, mark);
  return state.tr
    .insertText(href, from)
    .addMark(from, from + href.length, mark)
    .removeStoredMark(mark.type);
}

/** Takes the links out of the selected text, or the one around the caret; null when there is none. */
export function removeLinks(state: EditorState): Transaction | null {
  const type = state.schema.marks.link!;
  const { from, to, empty } = state.selection;
  const range = empty ? linkAt(state) : { from, to };
  if (!range) return null;
  const tr = state.tr.removeMark(range.from, range.to, type);
  return tr.docChanged ? tr : null;
}
