import type { Node as SheetNode } from 'prosemirror-model';
import { Plugin, PluginKey, type Transaction } from 'prosemirror-state';
import { Decoration, DecorationSet } from 'prosemirror-view';
import { el } from '../../../lib/ui/dom';

// A size that is chosen for the text lies on its initial, too. So that the initial stays a multiple of it, its letters are drawn with the
// name of that size for the styles.

const lettersIn = (size: string) => ({ class: 'in-text-size', style: `--text-size: ${size}` });

interface Letters {
  isInitial: boolean;
  /** Empty where it is that of the book. */
  size: string;
  /** Whether it goes on beyond its first word. */
  isLong: boolean;
}

/**
 * The size that was chosen for the text around an initial. Null for that of the book, for one that depends on it, and when the initial has
 * one of its own.
 */
function sizeAround(texts: readonly Letters[]): string | null {
  const initial = texts.findLast(({ isInitial }) => isInitial);
  if (!initial) return null;
  const beside = texts.filter(({ isInitial }) => !isInitial);
  // A first word may have been enlarged together with its letter. Where that was just typed, nothing stands beside it.
  const { size } = beside.find(({ isLong }) => isLong) ?? beside[0] ?? initial;
  return /^[\d.]+p[tx]$/.test(size) && (!initial.size || initial.size === size) ? size : null;
}

const isLong = (text: string) => /\S\s+\S/.test(text);

function textsOf(paragraph: SheetNode): Letters[] {
  const { dropCap, fontSize } = paragraph.type.schema.marks;
  if (!paragraph.children.some(({ marks }) => dropCap!.isInSet(marks))) return [];
  return paragraph.children
    .filter(({ text }) => text?.trim())
    .map(({ marks, text }) => {
      const size = fontSize!.isInSet(marks)?.attrs.size ?? '';
      return { isInitial: !!dropCap!.isInSet(marks), size, isLong: isLong(text!) };
    });
}

const key = new PluginKey<DecorationSet>('initialsInTextSize');

/** Draws these letters on a live sheet. */
export function initialsInTextSizePlugin() {
  return new Plugin<DecorationSet>({
    key,
    state: {
      init: (_, { doc }) => drawLetters(DecorationSet.empty, doc, 0, doc.content.size),
      apply: (tr, drawn) => (tr.docChanged ? drawLetters(drawn.map(tr.mapping, tr.doc), tr.doc, ...changedStretch(tr)) : drawn),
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

function drawLetters(drawn: DecorationSet, doc: SheetNode, from: number, to: number): DecorationSet {
  let now = drawn;
  doc.nodesBetween(from, to, (node, position) => {
    if (!node.isTextblock) return true;
    const before = now.find(position, position + node.nodeSize);
    const letters = lettersOf(node, position + 1);
    const isDrawn = letters.every(({ from, to, spec }, turn) => {
      const old = before[turn];
      return old?.from === from && old.to === to && old.spec.size === spec.size;
    });
    if (!isDrawn || before.length > letters.length) now = now.remove(before).add(doc, letters);
    return false;
  });
  return now;
}

/** In the text itself: a decoration of the whole paragraph would be compared with every block of the book at each keystroke. */
function lettersOf(paragraph: SheetNode, start: number): Decoration[] {
  const size = sizeAround(textsOf(paragraph));
  const letters: Decoration[] = [];
  if (!size) return letters;
  const { dropCap, fontSize } = paragraph.type.schema.marks;
  paragraph.forEach(({ marks, nodeSize }, offset) => {
    const from = start + offset;
    // The quotation mark before the letter may have a size of its own.
    const own = fontSize!.isInSet(marks)?.attrs.size ?? size;
    if (dropCap!.isInSet(marks) && own === size) letters.push(Decoration.inline(from, from + nodeSize, lettersIn(size), { size }));
  });
  return letters;
}

/** The same for an initial in markup. */
export function sizeAroundInitial(initial: Element): string | null {
  const blocks = 'p, li, blockquote';
  const texts = initial.ownerDocument.createTreeWalker(initial.closest(blocks) ?? initial, NodeFilter.SHOW_TEXT);
  const found: Letters[] = [];
  while (texts.nextNode()) {
    const around = texts.currentNode.parentElement!;
    if (!texts.currentNode.nodeValue!.trim()) continue;
    const size = around.closest<HTMLElement>(`[style*="font-size"], ${blocks}`)?.style.fontSize ?? '';
    found.push({ isInitial: !!around.closest('.drop-cap'), size, isLong: isLong(texts.currentNode.nodeValue!) });
  }
  return sizeAround(found);
}

/** Draws these letters in a block that is only looked at. */
export function drawInitials(block: HTMLElement) {
  for (const initial of block.getElementsByClassName('drop-cap')) {
    const size = sizeAroundInitial(initial);
    const texts = document.createTreeWalker(initial, NodeFilter.SHOW_TEXT);
    for (let text = size && texts.nextNode(); text; text = texts.nextNode()) {
      const own = text.parentElement!.closest<HTMLElement>('[style*="font-size"], .drop-cap')!.style.fontSize;
      if (own && own !== size) continue;
      const letters = el('span', lettersIn(size!));
      text.parentNode!.replaceChild(letters, text);
      letters.append(text);
    }
  }
}
