import type { Mark } from 'prosemirror-model';
import type { Transaction } from 'prosemirror-state';

// Marks of notes, m² and H₂O. They come with text from elsewhere, and no button begins or ends them.

export const isRaised = ({ type }: Mark) => /^(super|sub)script$/.test(type.name);

/** Sets what was written from `start` up to the caret on the line again, unless it stands within raised or lowered signs. */
export function backOnLine(tr: Transaction, start: number): Transaction {
  const { $from } = tr.selection;
  if ($from.nodeAfter?.marks.some(isRaised)) return tr;
  const { superscript, subscript } = tr.doc.type.schema.marks;
  return tr.removeMark(start, $from.pos, superscript).removeMark(start, $from.pos, subscript);
}
