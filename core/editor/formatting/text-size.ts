import type { Node } from 'prosemirror-model';
import type { EditorState } from 'prosemirror-state';
import type { EditorView } from 'prosemirror-view';
import { titlePagesEnd } from './main-text';

const fontSize = (text: Node): string | undefined => text.marks.find(({ type }) => type.name === 'fontSize')?.attrs.size;

/** Points of a size in points or pixels; NaN for one that depends on its surroundings. */
export const points = (size: string) =>
  /^[\d.]+(pt|px)$/i.test(size) ? Number.parseFloat(size) * (/px$/i.test(size) ? 0.75 : 1) : Number.NaN;

const drawnPoints = (element: Element) => points(getComputedStyle(element).fontSize);

/** The first selected text that is neither a heading nor a line of the title pages. */
function firstRunningText({ doc, selection }: EditorState): { text: Node; position: number } | null {
  const { $from, $to, from, to, empty } = selection;
  let found: { text: Node; position: number } | null = null;
  if (empty) return found;
  for (let index = Math.max($from.index(0), titlePagesEnd(doc.children)); !found && index < $to.indexAfter(0); index++) {
    const block = doc.child(index);
    if (block.type.name === 'heading' || block.attrs.tocRole === 'title') continue;
    const start = $from.posAtIndex(index, 0);
    doc.nodesBetween(Math.max(from, start), Math.min(to, start + block.nodeSize), (text, position) => {
      // An initial is larger than its text.
      if (text.isText && !text.marks.some(({ type }) => type.name === 'dropCap')) found ??= { text, position };
    });
  }
  return found;
}

/** How large the selected running text is, in points, judged by its beginning. Null for a caret, and for headings or title pages alone. */
export function runningTextSize(view: EditorView): number | null {
  const first = firstRunningText(view.state);
  if (!first) return null;
  const own = points(fontSize(first.text) ?? '');
  if (own) return own;
  const { node } = view.domAtPos(first.position + 1);
  return drawnPoints(node instanceof Element ? node : node.parentElement!);
}

/**
 * The selected blocks that a size for the text leaves as they are: headings, unless they would be smaller than the text, and title pages.
 * `lose` are headings that had only grown with a larger text. None for a selection without running text.
 */
export function titlesBeside(view: EditorView, size: string): { keep: ReadonlySet<Node>; lose: ReadonlySet<Node> } {
  const keep = new Set<Node>();
  const lose = new Set<Node>();
  const before = runningTextSize(view);
  const after = points(size);
  if (!before || !after) return { keep, lose };
  const { doc, selection } = view.state;
  const { $from, $to } = selection;
  const start = titlePagesEnd(doc.children);
  for (let index = $from.index(0); index < $to.indexAfter(0); index++) {
    const block = doc.child(index);
    const own = points(fontSize(block.firstChild ?? block) ?? '');
    if (block.type.name === 'heading') {
      const usual = drawnPoints(view.nodeDOM($from.posAtIndex(index, 0)) as Element);
      const hasGrown = own === before && own > usual;
      if ((hasGrown ? usual : own || usual) >= after) (hasGrown ? lose : keep).add(block);
    } else if (block.attrs.frontMatterGapMm != null || block.attrs.tocRole === 'title') keep.add(block);
    else if (index < start && own && own !== before) keep.add(block);
  }
  return { keep, lose };
}
