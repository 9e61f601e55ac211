import type { Node } from 'prosemirror-model';
import type { Transaction } from 'prosemirror-state';
import { StepMap } from 'prosemirror-transform';

/** A stretch of a document, in its positions. */
export interface Range {
  from: number;
  to: number;
}

interface ChangedRange extends Range {
  /** False where only formatting has changed. */
  hasNewText: boolean;
}

/** The stretches of the final document that these transactions have written, empty ones where something was deleted. */
export function changedRanges(transactions: readonly Transaction[]): ChangedRange[] {
  const ranges: ChangedRange[] = [];
  for (const tr of transactions) {
    tr.mapping.maps.forEach((map, step) => {
      if (map === StepMap.empty) return;
      for (const range of ranges) {
        range.from = map.map(range.from, -1);
        range.to = map.map(range.to, 1);
      }
      const before = tr.docs[step]!;
      const after = tr.docs[step + 1] ?? tr.doc;
      map.forEach((oldFrom, oldTo, from, to) => {
        ranges.push({ from, to, hasNewText: !sameText(before, oldFrom, oldTo, after, from, to) });
      });
    });
  }
  return ranges;
}

function sameText(before: Node, oldFrom: number, oldTo: number, after: Node, from: number, to: number): boolean {
  return oldTo - oldFrom === to - from && before.textBetween(oldFrom, oldTo) === after.textBetween(from, to);
}
