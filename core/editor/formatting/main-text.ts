import type { Node } from 'prosemirror-model';
import { endsSentence, type FrontBlock, type FrontLine, isSetApart, longestFront, titlePages } from '../../model/published';

/** What a top-level node of the writing sheet says about the book's first pages. */
export function frontNode({ type, attrs, textContent }: Node): FrontBlock {
  if (attrs.tocRole) return 'contents';
  if (attrs.frontMatterGapMm != null) return 'title';
  if (type.name === 'pageBreak' || type.name === 'blankPage') return 'break';
  if (type.name === 'heading' && attrs.level <= 3) return 'heading';
  if (type.name === 'image') return 'picture';
  return type.name === 'paragraph' && !textContent.trim() ? 'blank' : 'text';
}

function frontLine(block: Node): FrontLine {
  const { textAlign, level, titleLine: isTitle, pageBreakBefore: beginsPage } = block.attrs;
  const isItalic = ({ marks }: Node) => marks.some(({ type }) => type.name === 'em');
  const isApart = isSetApart(textAlign) || block.children.every(isItalic);
  return { kind: frontNode(block), text: block.textContent, isApart, level, isTitle, beginsPage };
}

/** The index of the block with which the main text begins: behind the title pages, the inserted ones and those set by hand. */
export const mainTextStart = (book: readonly Node[]) => endOfFront(book.slice(0, longestFront).map(frontLine));

/** The same for a book that is selected as a whole: title pages stand before a text, and where none comes, a few of them are poems already. */
export const wholeTextStart = (book: readonly Node[]) => titlePages(book.slice(0, longestFront).map(frontLine)).pages.at(-1)?.to ?? 0;

/** As if a chapter followed: the text may have yet to be written. */
export function endOfFront(book: readonly FrontLine[]): number {
  const { pages } = titlePages([...book, { kind: 'heading', text: '', isApart: false, level: 2, beginsPage: true }]);
  return pages.find(({ kind }) => /^(lines|prologue)$/.test(kind))?.from ?? pages.at(-1)?.to ?? 0;
}

/** Whether all words of a line are bold, as those of a title without a heading's style. */
export function isAllBold(line: Element): boolean {
  const text = line.textContent!.trim();
  const bold = Array.from(line.querySelectorAll('b,strong'), ({ textContent }) => textContent).join('');
  return !!text && bold.trim() === text;
}

const isBoldParagraph = (block: Element | null) => block?.tagName === 'P' && isAllBold(block);
const longestSubheading = 250;
/** A date ends with a full stop, too. */
const statement = /\D[.!]$/;

/** Whether the text ends or begins here: at an empty line, a divider, a picture or a heading. */
const partsText = (block: Element | null) => !block || !block.textContent!.trim() || /^(H[1-6]|DIV)$/.test(block.tagName);

/** "GROßMUTTER (leise)": in a play the name above a speech, or the place of a scene. */
const capitals = /^(?=.*\p{Lu}{2})[\p{Lu}\d][\P{Ll}ß]*[\p{Lu}\d]( ?\(.*\))?$/u;
const isInCapitals = (block: Element | null) => block?.tagName === 'P' && capitals.test(block.textContent!.trim());
const isTitle = (block: Element | null) => isInCapitals(block) || isBoldParagraph(block);
/** What parts two texts, and stays with the second. */
const isDivider = (block: Element | null) => !!block?.matches('hr, h4, h5, h6, .scene-divider, [data-tk-keep-next="1"]');
const isBlankLine = (block: Element | null) => block?.tagName === 'P' && partsText(block);
const inBrackets = /^\(.*\)$/;

/** The block above or below, where an empty line may lie between. */
function beyond(block: Element, side: 'previousElementSibling' | 'nextElementSibling'): Element | null {
  const next = block[side];
  return next && isBlankLine(next) ? next[side] : next;
}

/**
 * Whether a paragraph in bold or capitals belongs to the text below it and not to that above: a question of an interview, a date in a diary, a
 * speaker's name, also with "(leise)" in between. A signature or a refrain ends the text above, and a sentence that asks nothing may be an answer
 * to it. What is below a picture is its caption.
 */
export function isSubheading(block: Element): boolean {
  const text = block.textContent!.trim();
  const { previousElementSibling: above, nextElementSibling: next } = block;
  if (block.tagName !== 'P' || text.length > longestSubheading || statement.test(text)) return false;
  if (!isTitle(block) && !inBrackets.test(text)) return false;
  if (above?.tagName === 'IMG' || (partsText(next) && !partsText(above))) return false;
  const below = beyond(block, 'nextElementSibling');
  if (!below) return false;
  // Persons with their age or voice, solutions, the verses of an early reader: kept together, they would all leave a page that has room.
  const before = beyond(block, 'previousElementSibling');
  if (isDivider(below) ? isTitle(before) || isDivider(before) : isTitle(below) && isTitle(before)) return false;
  if (isInCapitals(block)) return true;
  if (inBrackets.test(text) && !isTitle(below) && above && isSubheading(above)) return true;
  return isAllBold(block) && !isBoldParagraph(below) && !isBoldParagraph(above);
}

const asksNothing = ({ textContent }: Element) => endsSentence(textContent!) && !/\?\s*$/.test(textContent!);

/** Whether a drawn line stays on the page of the notes or the scene below it. Below a question or another line it is there to be written on. */
export function isLineAboveText(line: Element): boolean {
  if (line.tagName !== 'HR') return false;
  const above = beyond(line, 'previousElementSibling');
  const below = beyond(line, 'nextElementSibling');
  if (!below) return false;
  return /^[OU]L$/.test(below.tagName) || (!!above && asksNothing(above) && asksNothing(below));
}
