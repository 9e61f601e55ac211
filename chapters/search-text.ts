import type { SheetNode } from '../core/editor/published';
import { inAnyCase, inAnyTyping } from '../lib/text';

export interface SearchOptions {
  caseSensitive: boolean;
  wholeWord: boolean;
}

export interface Snippet {
  before: string;
  match: string;
  after: string;
}

/** A place in a document of the sheet, or in one piece of text of a sheet without editor. */
export interface Hit {
  from: number;
  to: number;
  text?: Text;
}

const CONTEXT_BEFORE = 58;
const CONTEXT_AFTER = 72;

/** Finds the term literally, blanks at its ends included; null for an empty one. */
export function searchPattern(term: string, { caseSensitive, wholeWord }: SearchOptions): RegExp | null {
  if (!term) return null;
  const literal = caseSensitive ? inAnyTyping(term) : inAnyCase(term);
  // `\b` would take "ü" for the end of a word. Blanks stand between words and are none.
  const pattern = wholeWord && term.trim() ? `(?<![\\p{L}\\p{N}_])${literal}(?![\\p{L}\\p{N}_])` : literal;
  return new RegExp(pattern, caseSensitive ? 'gu' : 'giu');
}

/** Calls back for every paragraph, heading and the like inside a top-level block, with the position where its text begins. */
export function eachTextBlock(block: SheetNode, offset: number, visit: (block: SheetNode, start: number) => void) {
  if (block.isTextblock) return visit(block, offset + 1);
  block.forEach((child, inner) => {
    eachTextBlock(child, offset + 1 + inner, visit);
  });
}

/**
 * The text of a paragraph in which character i stands at position i of the document: formatting takes no place, and a line break,
 * like everything else that is not text, exactly one.
 */
export function positionedText(block: SheetNode): string {
  return block.textBetween(0, block.content.size, '', '\n');
}

/** The text around a hit, with "…" where it was cut. */
export function snippet(text: string, start: number, length: number): Snippet {
  const end = start + length;
  const flat = (part: string) => part.replace(/\s+/g, ' ');
  return {
    before: (start > CONTEXT_BEFORE ? '…' : '') + flat(text.slice(Math.max(0, start - CONTEXT_BEFORE), start)),
    match: text.slice(start, end),
    after: flat(text.slice(end, end + CONTEXT_AFTER)) + (end + CONTEXT_AFTER < text.length ? '…' : ''),
  };
}

/** The title of the chapter that a top-level block opens, or null. */
export function openedChapter(block: SheetNode): string | null {
  if (block.type.name !== 'heading' || (block.attrs.level ?? 1) > 3) return null;
  return block.textContent.replace(/^[-#§\s]+|[-#§\s]+$/g, '') || 'Kapitel';
}
