import type { Node } from 'prosemirror-model';
import { Plugin } from 'prosemirror-state';
import { changedRanges } from '../sheet/changed-ranges';

/**
 * Joins lists of one kind that an edit has brought together, so that the numbers run on. The manuscript would do the same at
 * the next opening.
 */
export function joinListsPlugin() {
  return new Plugin({
    appendTransaction(transactions, _before, { doc, tr }) {
      const joints = new Set<number>();
      for (const { from, to } of changedRanges(transactions)) {
        doc.nodesBetween(Math.max(0, from - 1), Math.min(doc.content.size, to + 1), (node, position, parent, index) => {
          if (index > 0 && runsOn(parent!.child(index - 1), node)) joints.add(position);
          return !node.isTextblock;
        });
      }
      for (const position of [...joints].sort((a, b) => b - a)) tr.join(position);
      return joints.size ? tr : null;
    },
  });
}

function runsOn(list: Node, next: Node): boolean {
  return /_list$/.test(next.type.name) && list.type === next.type && (next.attrs.order ?? 1) === 1;
}
