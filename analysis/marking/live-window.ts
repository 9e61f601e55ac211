import { liveEditor } from '../../core/editor/published';
import { sheetAround } from '../../frame/published';

/** The part of the text that the live checks look at. */
interface LiveAnalysisContext {
  /** Whole top-level blocks around the caret, in order. Marks are confined to them. */
  roots: Element[];
  /** Their text, cut to the wanted length. */
  text: string;
}

let lastAnalysisAnchor: Element | null = null;

const elementOf = (node: Node | null | undefined) => (node instanceof Element ? node : (node?.parentElement ?? null));

/** Call on every `selectionchange`: keeps the caret's place for the time when the focus is in a panel. */
export function rememberAnchor() {
  const anchor = elementOf(getSelection()?.anchorNode);
  if (sheetAround(anchor)) lastAnalysisAnchor = anchor;
}

/** A block's text. Unlike `textContent` it keeps the words on either side of a line break, list item or inner paragraph apart. */
export function textOfBlock(block: Element): string {
  const nodes = document.createTreeWalker(block, NodeFilter.SHOW_TEXT | NodeFilter.SHOW_ELEMENT);
  let text = '';
  let gap = '';
  for (let node = nodes.nextNode(); node; node = nodes.nextNode()) {
    if (node instanceof Text) {
      text += gap + node.data;
      gap = '';
    } else if (text && /^(BR|P|LI|DIV|H\d|TD|TH)$/.test(node.nodeName)) gap = '\n';
  }
  return text;
}

function chooseSheet(): HTMLElement | null {
  const live = liveEditor()?.view.dom;
  if (live) return live;
  const plain = sheetAround(document.activeElement) ?? sheetAround(lastAnalysisAnchor) ?? window.currentEd?.() ?? null;
  return plain?.querySelector<HTMLElement>('.page-editor') ?? plain;
}

/** The editor still knows where its caret is when the element that held it has been drawn anew. */
function editorAnchor(): Element | null {
  const view = liveEditor()?.view;
  return view ? elementOf(view.domAtPos(view.state.selection.anchor).node) : null;
}

function anchorBlock(ed: HTMLElement): Element | null {
  let block = [elementOf(getSelection()?.anchorNode), lastAnalysisAnchor].find(anchor => ed.contains(anchor)) ?? editorAnchor();
  while (block && block.parentElement !== ed) block = block.parentElement;
  return block ?? ed.firstElementChild;
}

/** The blocks around the caret, grown one up and one down until either limit is reached. Costs the same in a book of any length. */
export function getLiveAnalysisContext(maxBlocks = 18, maxChars = 7000): LiveAnalysisContext {
  const ed = chooseSheet();
  if (!ed) return { roots: [], text: '' };
  const anchor = anchorBlock(ed);
  if (!anchor) return { roots: [ed], text: textOfBlock(ed).slice(0, maxChars) };

  const roots = [anchor];
  const texts = [textOfBlock(anchor)];
  let length = texts[0]!.length;
  const hasRoom = () => roots.length < maxBlocks && length < maxChars;
  const grow = (block: Element | null, end: 'unshift' | 'push') => {
    if (!block || !hasRoom()) return false;
    const text = textOfBlock(block);
    roots[end](block);
    texts[end](text);
    length += text.length;
    return true;
  };
  for (let hasGrown = true; hasGrown; ) {
    hasGrown = grow(roots[0]!.previousElementSibling, 'unshift');
    hasGrown = grow(roots.at(-1)!.nextElementSibling, 'push') || hasGrown;
  }
  const anchorOffset = texts.slice(0, roots.indexOf(anchor)).reduce((sum, text) => sum + text.length + 1, 0);
  const start = Math.max(0, anchorOffset - Math.floor(maxChars / 3));
  return { roots, text: texts.join('\n').slice(start, start + maxChars) };
}
