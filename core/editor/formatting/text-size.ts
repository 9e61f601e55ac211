import type { Node } from 'prosemirror-model';
import type { EditorState } from 'prosemirror-state';
import type { EditorView } from 'prosemirror-view';
import { titlePagesEnd } from './main-text';

const fontSize = (text: Node): string | undefined => text.marks.find(({ type }) => type.name === 'fontSize')?.attrs.size;

/** Points of a size in points or pixels; NaN for one that depends on its surroundings. */
export const points = (size: string) =>
  /^[\d.]+(pt|px)$/i.test(size) ? Number.parseFloat(size) * (/px$/i.test(size) ? 0.75 : 1) : Number.NaN;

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
  return points(getComputedStyle(node instanceof Element ? node : node.parentElement!).fontSize);
}

/** The selected blocks that a size for the text leaves as they are: headings and title pages. None for a selection without running text. */
export function titlesBeside(view: EditorView): ReadonlySet<Node> {
  const { doc, selection } = view.state;
  const size = runningTextSize(view);
  if (!size) return new Set();
  const start = titlePagesEnd(doc.children);
  const isTitle = (block: Node, index: number) => {
    const { frontMatterGapMm, tocRole } = block.attrs;
    // On a title page only lines with a size of their own keep it: a motto grows with the text.
    const own = points(fontSize(block.firstChild ?? block) ?? '');
    return block.type.name === 'heading' || frontMatterGapMm != null || tocRole === 'title' || (index < start && own > 0 && own !== size);
  };
  const isSelected = (index: number) => index >= selection.$from.index(0) && index < selection.$to.indexAfter(0);
  return new Set(doc.children.filter((block, index) => isSelected(index) && isTitle(block, index)));
}
