import type { Attrs, Mark, NodeType } from 'prosemirror-model';
import type { EditorState } from 'prosemirror-state';
import type { Transform } from 'prosemirror-transform';
import { largestText } from './lines-near';
import { addMissing, bookSize, lookAt } from './look';
import { points } from './text-size';

/**
 * Turns text blocks at the selection into paragraphs or headings. What was text loses the look of text and gets that of the headings, and the
 * other way round. What it has of its own stays.
 */
export function typeChange(state: EditorState, type: NodeType, attributes: Attrs | null = null) {
  const { from: place } = state.selection;
  const text = lookAt(state, place);
  const isHeading = type.name === 'heading';
  const look = isHeading ? lookAt(state, place, `h${attributes!.level}`) : text;
  const sizeOf = (marks: readonly Mark[]) => points(marks.find(({ type }) => type.name === 'fontSize')?.attrs.size ?? '');
  const textSize = Math.min(sizeOf(text.marks) || bookSize, largestText);
  const isOfText = (mark: Mark) => (mark.type.name === 'fontSize' ? sizeOf([mark]) <= textSize : mark.isInSet(text.marks));
  const { textAlign, lineHeight } = look;

  return (tr: Transform, from: number, to: number) => {
    const others: number[] = [];
    tr.doc.nodesBetween(from, to, (block, position) => {
      if (block.isTextblock && (block.type.name === 'heading') !== isHeading) others.push(position);
    });
    tr.setBlockType(from, to, type, block => ({
      ...attributes,
      ...(isHeading || block.type.name === 'heading' ? { textAlign, lineHeight } : {}),
    }));
    for (const position of others) {
      const block = tr.doc.nodeAt(position)!;
      // An item of a list stays one.
      if (block.type !== type) continue;
      if (isHeading) {
        block.forEach(({ marks, nodeSize }, offset) => {
          const start = position + 1 + offset;
          for (const mark of marks.filter(isOfText)) tr.removeMark(start, start + nodeSize, mark);
        });
      }
      addMissing(tr, position, look.marks);
    }
  };
}
