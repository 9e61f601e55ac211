import type { Node } from 'prosemirror-model';
import { Plugin } from 'prosemirror-state';
import type { EditorView, NodeView } from 'prosemirror-view';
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

/** What the first words of an item have; null is the font or size of the book. */
interface SignFont {
  font: string | null;
  size: string | null;
}

/** For the styles: a browser draws the sign of an item in the font of the list, not in that of the words beside it. */
function setSign(item: HTMLElement, sign: SignFont) {
  for (const name of ['font', 'size'] as const) {
    if (sign[name]) item.style.setProperty(`--sign-${name}`, sign[name]);
    else item.style.removeProperty(`--sign-${name}`);
  }
}

function signOf({ firstChild, type }: Node): SignFont {
  const { fontFamily, fontSize } = type.schema.marks;
  const marks = firstChild!.firstChild?.marks ?? [];
  return { font: fontFamily!.isInSet(marks)?.attrs.family ?? null, size: fontSize!.isInSet(marks)?.attrs.size ?? null };
}

/** An item on a live sheet. One that waits for its words has a sign like the one above. */
export function listItemView(item: Node, { state }: EditorView, getPos: () => number | undefined): NodeView {
  const dom = document.createElement('li');
  const above = state.doc.resolve(getPos()!).nodeBefore;
  setSign(dom, signOf(above && !item.firstChild!.childCount ? above : item));
  const update = (next: Node) => {
    if (next.type !== item.type) return false;
    if (next.firstChild!.childCount) setSign(dom, signOf(next));
    return true;
  };
  return { dom, contentDOM: dom, update };
}

/** The font and size of the sign before this text of an item in markup. */
export function signFont(text: Element): SignFont {
  const item = text.closest('li') ?? text;
  const line = item.querySelector(':scope > p') ?? item;
  const words = item.ownerDocument.createTreeWalker(line, NodeFilter.SHOW_TEXT).nextNode()?.parentElement;
  if (!words && item.previousElementSibling) return signFont(item.previousElementSibling);
  const own = (name: string) => words?.closest<HTMLElement>(`[style*="${name}"], p, li`)?.style.getPropertyValue(name) || null;
  return { font: own('font-family'), size: own('font-size') };
}

/** Sets the signs in a block that is only looked at. */
export function drawSigns(block: HTMLElement) {
  for (const item of block.getElementsByTagName('li')) setSign(item, signFont(item));
}
