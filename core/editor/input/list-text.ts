import type { ResolvedPos, Slice } from 'prosemirror-model';
import type { EditorView } from 'prosemirror-view';
import { signInText } from '../../model/published';

function signOf($line: ResolvedPos): string {
  const { type, attrs } = $line.node(-1);
  const around = Array.from({ length: $line.depth - 1 }, (_, depth) => $line.node(depth));
  const depth = around.filter(node => node.type.name === 'list_item').length;
  return signInText(depth, type.name === 'ordered_list' ? attrs.order + $line.index(-1) : null);
}

/** The selected blocks as plain text, with the numbers and signs that their lists show; empty where there are none. */
export function textWithLists(slice: Slice, { state: { doc, selection } }: EditorView): string {
  const { from, to, $from, $to } = selection;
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
  return hasSigns ? texts.join('\n\n') : '';
}
