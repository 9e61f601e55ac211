import type { Node as SheetNode } from 'prosemirror-model';
import { Plugin, PluginKey, type Transaction } from 'prosemirror-state';
import { Decoration, DecorationSet } from 'prosemirror-view';

// A size that is chosen for the text lies on its initial, too. So that the initial stays a multiple of it, paragraphs with one name
// that size to the styles.

const property = '--text-size';

interface Letters {
  isInitial: boolean;
  /** Empty where it is that of the book. */
  size: string;
}

/** The size that was chosen for the text around an initial. Null for that of the book, and when the initial has one of its own. */
function sizeAround(texts: readonly Letters[]): string | null {
  const initial = texts.findLast(({ isInitial }) => isInitial);
  if (!initial) return null;
  // Where the first letter was just typed, nothing stands beside it.
  const { size } = texts.find(({ isInitial }) => !isInitial) ?? initial;
  return /^[\d.]/.test(size) && (!initial.size || initial.size === size) ? size : null;
}

function textsOf(paragraph: SheetNode): Letters[] {
  const { dropCap, fontSize } = paragraph.type.schema.marks;
  if (!paragraph.children.some(({ marks }) => dropCap!.isInSet(marks))) return [];
  return paragraph.children
    .filter(({ text }) => text?.trim())
    .map(({ marks }) => ({ isInitial: !!dropCap!.isInSet(marks), size: fontSize!.isInSet(marks)?.attrs.size ?? '' }));
}

const key = new PluginKey<DecorationSet>('initialsInTextSize');

/** Names the size on a live sheet. */
export function initialsInTextSizePlugin() {
  return new Plugin<DecorationSet>({
    key,
    state: {
      init: (_, { doc }) => nameSizes(DecorationSet.empty, doc, 0, doc.content.size),
      apply: (tr, named) => (tr.docChanged ? nameSizes(named.map(tr.mapping, tr.doc), tr.doc, ...changedStretch(tr)) : named),
    },
    props: { decorations: state => key.getState(state) },
  });
}

/** With what was only formatted, which moves nothing and stands in no map. */
function changedStretch({ steps, mapping }: Transaction): [from: number, to: number] {
  let from = Number.POSITIVE_INFINITY;
  let to = 0;
  steps.forEach((step, index) => {
    const map = mapping.maps[index]!;
    const changed = step as { from?: number; to?: number };
    from = map.map(Math.min(from, changed.from ?? from), -1);
    to = map.map(Math.max(to, changed.to ?? to));
  });
  return [from, to];
}

function nameSizes(named: DecorationSet, doc: SheetNode, from: number, to: number): DecorationSet {
  let now = named;
  doc.nodesBetween(from, to, (node, position) => {
    if (!node.isTextblock) return true;
    const end = position + node.nodeSize;
    const before = now.find(position, end).filter(each => each.from === position);
    const size = sizeAround(textsOf(node));
    if ((before[0]?.spec.size ?? null) === size) return false;
    now = now.remove(before);
    if (size) now = now.add(doc, [Decoration.node(position, end, { style: `${property}: ${size}` }, { size })]);
    return false;
  });
  return now;
}

/** The size that was chosen for the text around an initial in markup. Null for that of the book, and when the initial has one of its own. */
export function sizeAroundInitial(initial: Element): string | null {
  const blocks = 'p, li, blockquote';
  const texts = initial.ownerDocument.createTreeWalker(initial.closest(blocks) ?? initial, NodeFilter.SHOW_TEXT);
  const found: Letters[] = [];
  while (texts.nextNode()) {
    const around = texts.currentNode.parentElement!;
    if (!texts.currentNode.nodeValue!.trim()) continue;
    const size = around.closest<HTMLElement>(`[style*="font-size"], ${blocks}`)?.style.fontSize ?? '';
    found.push({ isInitial: !!around.closest('.drop-cap'), size });
  }
  return sizeAround(found);
}

/** Names the size in a block that is only looked at. */
export function nameInitialSize(block: HTMLElement) {
  for (const initial of block.getElementsByClassName('drop-cap')) {
    const size = sizeAroundInitial(initial);
    if (size) initial.closest<HTMLElement>('p, li, blockquote')!.style.setProperty(property, size);
  }
}
