import type { Node } from 'prosemirror-model';
import { Plugin } from 'prosemirror-state';
import type { EditorView, NodeView } from 'prosemirror-view';
import { mostCommon } from '../../../lib/most-common';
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

/** Null is the font or size of the book. */
interface Letters {
  font: string | null;
  size: string | null;
  count: number;
}

/** What most letters have: a raised sign or one large word says nothing of an item. */
const mostOf = (letters: readonly Letters[], name: 'font' | 'size') =>
  mostCommon(letters.map(({ [name]: value, count }) => [value, count] as const)) ?? null;

/** For the styles: a browser draws the sign of an item in the font of the list, not in that of the words beside it. */
function setSign(item: HTMLElement, letters: readonly Letters[]) {
  for (const name of ['font', 'size'] as const) {
    const value = mostOf(letters, name);
    if (value) item.style.setProperty(`--sign-${name}`, value);
    else item.style.removeProperty(`--sign-${name}`);
  }
}

function lettersOf({ firstChild, type }: Node): Letters[] {
  const { fontFamily, fontSize } = type.schema.marks;
  return firstChild!.children.map(({ marks, nodeSize }) => ({
    font: fontFamily!.isInSet(marks)?.attrs.family ?? null,
    size: fontSize!.isInSet(marks)?.attrs.size ?? null,
    count: nodeSize,
  }));
}

/** An item on a live sheet. One that waits for its words has a sign like the one above. */
export function listItemView(item: Node, { state }: EditorView, getPos: () => number | undefined): NodeView {
  const dom = document.createElement('li');
  const above = state.doc.resolve(getPos()!).nodeBefore;
  setSign(dom, lettersOf(above && !item.firstChild!.childCount ? above : item));
  const update = (next: Node) => {
    if (next.type !== item.type) return false;
    if (next.firstChild!.childCount) setSign(dom, lettersOf(next));
    return true;
  };
  return { dom, contentDOM: dom, update };
}

/** The same for an item in markup. */
function lettersIn(item: Element): Letters[] {
  const texts = item.ownerDocument.createTreeWalker(item.querySelector(':scope > p') ?? item, NodeFilter.SHOW_TEXT);
  const letters: Letters[] = [];
  while (texts.nextNode()) {
    const around = texts.currentNode.parentElement!;
    if (around.closest('li') !== item) continue;
    const own = (name: string) => around.closest<HTMLElement>(`[style*="${name}"], p, li`)?.style.getPropertyValue(name) || null;
    letters.push({ font: own('font-family'), size: own('font-size'), count: texts.currentNode.nodeValue!.length });
  }
  const above = item.previousElementSibling;
  return letters.length || !above ? letters : lettersIn(above);
}

/** The font and size of the sign before this text of an item. */
export function signFont(text: Element) {
  const letters = lettersIn(text.closest('li') ?? text);
  return { font: mostOf(letters, 'font'), size: mostOf(letters, 'size') };
}

/** Sets the signs in a block that is only looked at. */
export function drawSigns(block: HTMLElement) {
  for (const item of block.getElementsByTagName('li')) setSign(item, lettersIn(item));
}
