import { softHyphen, textOf } from './hyphens';
import { measuringRange } from './lines';

// A block that runs over several pages stands on each of them as a piece of its own.

/**
 * The size of a block in units: one for each UTF-16 character, line break, picture and rule. The attribute `data-tk2-unit-start`
 * of a piece says in units where in the manuscript's block it begins.
 */
export function countUnits(block: HTMLElement): number {
  return Math.max(1, textOf(block).length + block.querySelectorAll('br, img, hr').length);
}

const blocks = /^(P|LI|OL|UL|DIV|SECTION|BLOCKQUOTE|PRE|H[1-6])$/;

/** Cuts a block before a place in its text. Answers the first piece; the rest stays in the block, where that is. */
export function cutBlock(block: HTMLElement, text: Text, offset: number, isJustified = false): HTMLElement {
  const range = measuringRange();
  range.setStart(block, 0);
  if (offset) range.setEnd(text, offset);
  else range.setEndBefore(outermostStart(text, block));

  // Elements that the cut goes through, from the outside in. Each has a half in either piece.
  const through: HTMLElement[] = [];
  for (let node: Node | null = range.endContainer; node && node !== block; node = node.parentNode) {
    if (node instanceof HTMLElement) through.unshift(node);
  }

  const first = block.cloneNode(false) as HTMLElement;
  first.append(range.extractContents());
  let ended = first;
  let halves = { ended, rest: block };
  for (const rest of [block, ...through]) {
    if (rest !== block) ended = ended.lastElementChild as HTMLElement;
    if (!blocks.test(rest.tagName)) continue;
    markHalves(ended, rest, through);
    halves = { ended, rest };
  }
  const endsLine = hideLastBlankLines(ended) || halves.rest !== paragraphOf(text);
  if (isJustified && !endsLine) {
    letLastSpaceHang(halves.ended);
    if (first.textContent?.endsWith(softHyphen)) showHyphen(ended);
    behindLastBreak(halves.ended).style.textAlignLast = 'justify';
  }
  if (block.dataset.tk2UnitStart) {
    block.dataset.tk2UnitStart = String(Number(block.dataset.tk2UnitStart) + countUnits(first));
  }
  return first;
}

function paragraphOf(text: Text): Element | null {
  let block = text.parentElement;
  while (block && !blocks.test(block.tagName)) block = block.parentElement;
  return block;
}

/** The outermost element that begins with this text, so that no empty shell of it stays behind. */
function outermostStart(text: Node, block: Element): Node {
  let start = text;
  while (!start.previousSibling && start.parentNode !== block) start = start.parentNode!;
  return start;
}

/** The rest is no new paragraph, list or item: it has no space above, no indent and no marker, and numbers run on. */
function markHalves(ended: HTMLElement, rest: HTMLElement, through: readonly Element[]) {
  ended.style.marginBottom = '0';
  rest.style.marginTop = '0';
  rest.style.paddingTop = '0';
  // A text box has one, and its last line alone would push the text below it off the page.
  rest.style.minHeight = '0';
  rest.style.textIndent = '0';
  rest.style.removeProperty('--tk-first-line-mm');
  for (const name of ['data-tk-page-break-before', 'data-tk-keep-next', 'data-tk-first-line-mm']) rest.removeAttribute(name);
  if (rest.tagName === 'LI') rest.style.listStyleType = 'none';
  if (rest instanceof HTMLOListElement) {
    const isInsideItem = through.some(element => element.parentElement === rest);
    rest.start += ended.children.length - (isInsideItem ? 1 : 0);
  }
}

/** What follows the last line break of a piece, in a box of its own: the lines that the author has ended are not to be stretched. */
function behindLastBreak(piece: HTMLElement): HTMLElement {
  const lineBreak = [...piece.querySelectorAll('br')].at(-1);
  if (!lineBreak) return piece;
  const box = document.createElement('span');
  box.style.display = 'block';
  box.style.textIndent = '0';
  const range = measuringRange();
  range.setStartAfter(lineBreak);
  range.setEndAfter(piece.lastChild!);
  box.append(range.extractContents());
  piece.append(box);
  return box;
}

/** At the end of a paragraph a space would take room, and its justified last line would stop short of the margin. */
function letLastSpaceHang(piece: HTMLElement) {
  let last: Node | null = piece;
  while (last?.lastChild) last = last.lastChild;
  if (!(last instanceof Text) || !/\s$/.test(last.data)) return;
  const space = last.splitText(last.data.trimEnd().length);
  const hanging = document.createElement('span');
  hanging.style.whiteSpace = 'normal';
  space.replaceWith(hanging);
  hanging.append(space);
}

/** A soft hyphen shows only where a line follows in the same element. */
function showHyphen(ended: Element) {
  const hyphen = document.createElement('span');
  hyphen.className = 'page-hyphen';
  ended.append(hyphen);
}

/** A blank line at the end of a page needs no room there. True when the piece ends with a line break of the text. */
function hideLastBlankLines(piece: Element): boolean {
  let last = piece.lastChild;
  if (!(last instanceof HTMLBRElement)) return false;
  for (; last instanceof HTMLBRElement && last.previousSibling instanceof HTMLBRElement; last = last.previousSibling) last.hidden = true;
  return true;
}
