import { Fragment, type Mark, type Node, type ResolvedPos, Slice } from 'prosemirror-model';
import type { EditorView } from 'prosemirror-view';
import { signInText } from '../../model/published';

/** The last plain text that got signs of lists, and what it was made of: typed signs look the same. */
let copied: { text: string; slice: Slice } | null = null;

function signOf($line: ResolvedPos): string {
  const { type, attrs } = $line.node(-1);
  const around = Array.from({ length: $line.depth - 1 }, (_, depth) => $line.node(depth));
  const depth = around.filter(node => node.type.name === 'list_item').length;
  return signInText(depth, type.name === 'ordered_list' ? attrs.order + $line.index(-1) : null);
}

/** The selected blocks as plain text, with the numbers and signs that their lists show; empty where there are none. */
export function textWithLists(slice: Slice, { state: { doc, selection } }: EditorView): string {
  const { from, to, $from, $to } = selection;
  copied = null;
  // A picture is dragged without being selected.
  if (($from.parent.isTextblock && $from.sameParent($to)) || slice.size !== to - from) return '';
  let hasSigns = false;
  const texts: string[] = [];
  doc.nodesBetween(from, to, (node, pos, parent, index) => {
    if (!node.isTextblock) return;
    const start = from - pos - 1;
    const text = node.textBetween(Math.max(0, start), Math.min(node.content.size, to - pos - 1));
    const hasSign = parent?.type.name === 'list_item' && !index && start <= 0 && !!text;
    hasSigns ||= hasSign;
    texts.push(hasSign ? signOf(doc.resolve(pos)) + text : text);
  });
  if (!hasSigns) return '';
  const text = texts.join('\n\n');
  copied = { text, slice };
  return text;
}

/** The lists in plain text that was copied here, without their formatting; null for any other text. */
export function listsIn(text: string, marks: readonly Mark[]): Slice | null {
  if (copied?.text !== text.replace(/\r\n/g, '\n')) return null;
  const plain = (node: Node): Node[] => {
    if (!node.isTextblock) return node.isLeaf ? [] : [node.copy(Fragment.from(node.children.flatMap(plain)))];
    const line = node.children.filter(({ isText, type }) => isText || type.name === 'hard_break');
    return [
      node.type.schema.nodes.paragraph!.create(
        null,
        line.map(child => child.mark(marks)),
      ),
    ];
  };
  const { content, openStart, openEnd } = copied.slice;
  return new Slice(Fragment.from(content.content.flatMap(plain)), openStart, openEnd);
}
