import type { SheetNode } from '../core/editor/published';

/** Where a position of an earlier document is now; null when the passage around it has been rewritten. */
export function followPlace(position: number, before: SheetNode, now: SheetNode): number | null {
  const start = before.content.findDiffStart(now.content);
  if (start === null || position < start) return position;
  const end = before.content.findDiffEnd(now.content)!;
  if (position >= end.a) return position + end.b - end.a;
  // Between two changes, an untouched paragraph is still the same object. A copied chapter shares its objects with the first.
  const { node, offset } = before.childAfter(position);
  const index = node ? now.children.indexOf(node) : -1;
  if (index < 0 || now.children.lastIndexOf(node!) !== index) return null;
  return now.children.slice(0, index).reduce((sum, block) => sum + block.nodeSize, position - offset);
}
