import type { Attrs, Mark, NodeType } from 'prosemirror-model';
import type { EditorState } from 'prosemirror-state';
import type { Transform } from 'prosemirror-transform';
import { addMissing, largestText, lookAround } from './running-text';
import { points } from './text-size';

/** In points, where the text has none of its own. */
const bookSize = 12;

/**
 * Turns text blocks at the selection into paragraphs or headings. A heading takes no size from the text around it, and its font only where
 * the heading above has one; what was a heading looks like that text.
 */
export function typeChange(state: EditorState, type: NodeType, attributes: Attrs | null = null) {
  const index = state.selection.$from.index(0);
  const { marks = [], textAlign = null, lineHeight = null } = lookAround(state, index) ?? {};
  const { fontSize, fontFamily } = state.schema.marks;
  const textSize = Math.min(points(fontSize!.isInSet(marks)?.attrs.size ?? '') || bookSize, largestText);
  const above = state.doc.children.slice(0, index).findLast(block => block.type.name === 'heading' && block.content.size);
  const isOfText = (mark: Mark) =>
    mark.type === fontSize
      ? points(mark.attrs.size) <= textSize
      : above && !fontFamily!.isInSet(above.firstChild!.marks) && mark.isInSet(marks);
  const isHeading = type.name === 'heading';

  return (tr: Transform, from: number, to: number) => {
    const others: number[] = [];
    tr.doc.nodesBetween(from, to, (block, position) => {
      if (block.isTextblock && (block.type.name === 'heading') !== isHeading) others.push(position);
    });
    tr.setBlockType(from, to, type, block => (block.type.name === 'heading' && !isHeading ? { textAlign, lineHeight } : attributes!));
    for (const position of others) {
      const block = tr.doc.nodeAt(position)!;
      // An item of a list stays one.
      if (block.type !== type) continue;
      if (!isHeading) addMissing(tr, position, marks);
      else
        block.forEach(({ marks, nodeSize }, offset) => {
          const start = position + 1 + offset;
          for (const mark of marks.filter(isOfText)) tr.removeMark(start, start + nodeSize, mark);
        });
    }
  };
}
