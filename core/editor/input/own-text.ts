import { Fragment, type Mark, type Node, Slice } from 'prosemirror-model';
import type { EditorView } from 'prosemirror-view';
import { activeWorkId } from '../../../lib/store/key-value';
import { isFont } from '../formatting/chosen-look';
import { bookAround } from '../formatting/lines-near';
import { type Look, lookAt } from '../formatting/look';
import { titlePagesEnd } from '../formatting/main-text';

// What was copied from a writing sheet, of this book or another one.

/** A comment belongs to the passage for which it was written, and not to its copy, as long as that passage is there. */
export function leaveComments(slice: Slice, { dragging, state: { doc, selection, schema } }: EditorView): Slice {
  // What is dragged within the sheet is no copy.
  if (dragging) return slice;
  const present = new Set<string>();
  const isComment = ({ type }: Mark) => type === schema.marks.commentLink;
  const note = ({ marks }: Node) => {
    for (const mark of marks) if (isComment(mark)) present.add(mark.attrs.id);
  };
  doc.nodesBetween(0, selection.from, note);
  doc.nodesBetween(selection.to, doc.content.size, note);
  const withoutCopies = (node: Node) => node.mark(node.marks.filter(mark => !isComment(mark) || !present.has(mark.attrs.id)));
  const copied = ({ content }: Fragment): Fragment =>
    Fragment.from(content.map(node => (node.isInline ? withoutCopies(node) : node.copy(copied(node.content)))));
  return new Slice(copied(slice.content), slice.openStart, slice.openEnd);
}

/** Which book text was copied from last, and how its running text looks. */
let source: { workId: string; look: Look } | null = null;

export function noteCopy({ state }: EditorView): false {
  source = { workId: activeWorkId(), look: lookAt(state, state.selection.from) };
  return false;
}

/** Whether copied text would bring the look of another book along. A book that has no text yet but title pages takes it over. */
export function isFromOtherBook({ children }: Node): boolean {
  if (!source || source.workId === activeWorkId()) return false;
  const text = children.slice(titlePagesEnd(children));
  return bookAround().blocks.length > 0 || text.some(({ type, content }) => type.name === 'paragraph' && content.size);
}

/** Text from that book without its look. What differs from it, as a letter in another font, stays as it is, but titles look like those here. */
export function withoutLook({ content, openStart, openEnd }: Slice): Slice {
  const { marks, ...layout } = source!.look;
  const plain = (node: Node, parent: Node | null): Node => {
    const isTitle = (node.isInline ? parent : node)?.type.name === 'heading';
    const own = node.marks.filter(mark => !(isTitle ? isFont(mark) : mark.isInSet(marks)));
    if (node.isText) return node.mark(own);
    const attrs = { ...node.attrs };
    for (const [name, value] of Object.entries(layout)) if (isTitle || attrs[name] === value) attrs[name] = null;
    return node.type.create(
      attrs,
      node.children.map(child => plain(child, node)),
      own,
    );
  };
  return new Slice(Fragment.from(content.content.map(node => plain(node, null))), openStart, openEnd);
}
