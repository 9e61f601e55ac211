import type { Node as SheetNode } from 'prosemirror-model';
import { Plugin, PluginKey, type Transaction } from 'prosemirror-state';
import { StepMap } from 'prosemirror-transform';
import { Decoration, DecorationSet } from 'prosemirror-view';
import { el } from '../../../lib/ui/dom';

// A size that is chosen for the text lies on its initial, too. So that the initial stays a multiple of it, its letters are drawn with the
// name of that size for the styles.

const lettersIn = (size: string) => ({ class: 'in-text-size', style: `--text-size: ${size}` });

interface Letters {
  text: string;
  isInitial: boolean;
  /** Empty where it is that of the book. */
  size: string;
}

/** The size that was chosen for a paragraph: that of its first words, since the first one may have been enlarged together with its initial. */
function textSize(texts: readonly Letters[]): string | null {
  const words = texts.find(({ text, isInitial }) => !isInitial && /\S\s+\S/.test(text)) ?? texts.findLast(({ text }) => text.trim());
  return words && /^[\d.]+p[tx]$/.test(words.size) ? words.size : null;
}

/** The author may have given a letter of the initial a size of its own, which it keeps. */
const isDrawn = ({ isInitial, size }: Letters, around: string) => isInitial && (!size || size === around);

/** In the text itself: a decoration of the whole paragraph would be compared with every block of the book at each keystroke. */
function drawnLetters(paragraph: SheetNode, start: number): Decoration[] {
  const { dropCap, fontSize } = paragraph.type.schema.marks;
  if (!paragraph.children.some(({ marks }) => dropCap!.isInSet(marks))) return [];
  let end = start;
  const texts = paragraph.children.map(({ text = '', marks, nodeSize }) => {
    const from = end;
    end += nodeSize;
    return { text, isInitial: !!dropCap!.isInSet(marks), size: fontSize!.isInSet(marks)?.attrs.size ?? '', from, to: end };
  });
  const size = textSize(texts);
  if (!size) return [];
  return texts.filter(letters => isDrawn(letters, size)).map(({ from, to }) => Decoration.inline(from, to, lettersIn(size)));
}

function draw(before: DecorationSet, doc: SheetNode, from: number, to: number): DecorationSet {
  let drawn = before;
  const letters: Decoration[] = [];
  doc.nodesBetween(from, to, (node, position) => {
    if (!node.isTextblock) return true;
    drawn = drawn.remove(drawn.find(position, position + node.nodeSize));
    letters.push(...drawnLetters(node, position + 1));
    return false;
  });
  return drawn.add(doc, letters);
}

/** Formatting moves nothing and stands in no map: where there is some, the text before and behind it is compared. */
function changedRange(tr: Transaction): { from: number; to: number } | null {
  if (!tr.mapping.maps.includes(StepMap.empty)) return tr.changedRange();
  const from = tr.before.content.findDiffStart(tr.doc.content);
  return from === null ? null : { from, to: Math.max(from, tr.before.content.findDiffEnd(tr.doc.content)!.b) };
}

/** Draws initials on a live sheet as a multiple of their text. */
export const initialsInTextSizePlugin = () =>
  new Plugin<DecorationSet>({
    key: new PluginKey('initialsInTextSize'),
    state: {
      init: (_, { doc }) => draw(DecorationSet.empty, doc!, 0, doc!.content.size),
      apply(tr, drawn) {
        const changed = tr.docChanged && changedRange(tr);
        return changed ? draw(drawn.map(tr.mapping, tr.doc), tr.doc, changed.from, changed.to) : drawn;
      },
    },
    props: {
      decorations(state) {
        return this.getState(state);
      },
    },
  });

function textsAround(initial: Element) {
  const blocks = 'p, li, blockquote';
  const walker = initial.ownerDocument.createTreeWalker(initial.closest(blocks) ?? initial, NodeFilter.SHOW_TEXT);
  const texts: (Letters & { node: Node })[] = [];
  for (let node = walker.nextNode(); node; node = walker.nextNode()) {
    const around = node.parentElement!;
    const size = around.closest<HTMLElement>(`[style*="font-size"], ${blocks}`)?.style.fontSize ?? '';
    texts.push({ text: node.nodeValue!, isInitial: !!around.closest('.drop-cap'), size, node });
  }
  return texts;
}

/** That of the text beside an initial in markup, null for the size of the book. */
export const sizeAroundInitial = (initial: Element) => textSize(textsAround(initial));

/** Draws initials in a block that is only looked at as a multiple of their text, and tells the styles which paragraphs have one. */
export function drawInitials(block: HTMLElement) {
  for (const initial of block.getElementsByClassName('drop-cap')) {
    initial.closest('p')?.classList.add('with-initial');
    const texts = textsAround(initial);
    const size = textSize(texts);
    for (const { node } of size ? texts.filter(letters => isDrawn(letters, size)) : []) {
      const letters = el('span', lettersIn(size!));
      node.parentNode!.replaceChild(letters, node);
      letters.append(node);
    }
  }
}
