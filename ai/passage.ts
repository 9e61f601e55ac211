/** What a tool reads when the author asks it about "the text", and the line that tells her how much of it the model has seen. */
import { liveEditor } from '../core/editor/published';
import { type ManuscriptBlock, runsText } from '../core/model/published';
import { germanNumber } from '../lib/text';
import { type PromptExcerpt, truncateTextForPrompt } from './excerpt';
import { bookBlocks, isProse, textOf } from './manuscript-text';
import { getSelectedText } from './selection';

export interface Passage {
  text: string;
  /** As much of its beginning as a prompt may carry. */
  excerpt(limit: number): PromptExcerpt;
  /** "Gelesen: 8.000 von 790.000 Zeichen, ab „Drittes Kapitel“." */
  readNote(excerpt: PromptExcerpt): string;
  /** Whether that is the whole book, so that a verdict may speak of it. */
  isBook(excerpt: PromptExcerpt): boolean;
}

const inCharacters = (length: number) => `${germanNumber(length)} Zeichen`;

/** What was read of so many characters. */
export function readNote(read: number, total: number, where: string): string {
  return `Gelesen: ${read < total ? `${germanNumber(read)} von ${inCharacters(total)}` : inCharacters(total)}${where}.`;
}

/** A text that is itself the beginning of `total` characters; `where` ends the line about what was read. */
export const passageOf = (text: string, total: number, where: string): Passage => ({
  text,
  excerpt: limit => truncateTextForPrompt(text, limit),
  readNote: ({ text: read }) => readNote(read.length, total, where),
  isBook: ({ text: read }) => !where && read.length === total,
});

/** What the author has selected in the manuscript; null when that is nothing. */
export function selectedPassage(): Passage | null {
  const text = getSelectedText();
  return text ? passageOf(text, text.length, ' deiner Auswahl') : null;
}

const inBook = (blocks: readonly ManuscriptBlock[]) =>
  blocks
    .map(({ runs }) => runsText(runs))
    .join('\n\n')
    .trim();

/**
 * The text on the sheet. In chapter mode that is the open section; one that has nothing but headings is read on from there into the next,
 * and when nothing follows, the whole book is read.
 */
export function openPassage(): Passage {
  const doc = liveEditor()?.state.doc;
  const onSheet = doc ? textOf(doc).trim() : (window.fullText?.().trim() ?? '');
  const mode = window.TintenkateChapterMode;
  if (!doc || !mode?.isActive()) return passageOf(onSheet, onSheet.length, '');
  const blocks = bookBlocks();
  const total = inBook(blocks).length;
  const key = mode.activeKey();
  const from = blocks.findIndex(({ id }) => id === key);
  const title = mode.chapters().find(section => section.key === key)?.title;
  const where = title ? `, ab „${title}“` : '';
  if (mode.mountedBlocks()?.some(isProse)) return passageOf(onSheet, total, where);
  const after = blocks.slice(Math.max(0, from));
  return after.some(isProse) ? passageOf(inBook(after), total, where) : passageOf(inBook(blocks), total, '');
}

/**
 * The chapter on the sheet. Where chapter mode shows it in parts, a prompt begins with the open one, or so far before it that what follows
 * fills the prompt. In the whole view it is the book.
 */
export function chapterPassage(): Passage {
  const sheet = openPassage();
  const mode = window.TintenkateChapterMode;
  const mounted = mode?.isActive() ? mode.mountedBlocks() : null;
  if (!mounted?.some(isProse)) return sheet;
  const blocks = bookBlocks();
  const from = blocks.findIndex(({ id }) => id === mode!.activeKey());
  const chapters = window.ManuscriptCore!.listChapters();
  const chapter = chapters.find(({ end }) => end > from);
  const end = chapters.find(({ end }) => end >= from + mounted.length)?.end;
  if (from < 0 || !chapter || !end || (chapter.start === from && end <= from + mounted.length)) return sheet;
  const total = inBook(blocks).length;
  const starts = new WeakMap<PromptExcerpt, number>();
  return {
    text: inBook(blocks.slice(chapter.start, end)),
    excerpt(limit) {
      const start = startFor(limit, blocks, chapter.start, from, end);
      const excerpt = truncateTextForPrompt(inBook(blocks.slice(start, end)), limit);
      starts.set(excerpt, start);
      return excerpt;
    },
    readNote(excerpt) {
      const start = starts.get(excerpt) ?? chapter.start;
      const section = mode!.chapters().findLast(each => each.start <= start);
      return readNote(excerpt.text.length, total, section ? `, ab „${section.title}“` : '');
    },
    isBook: ({ text }) => text.length === total,
  };
}

/** The earliest block, from `first` on, from which the text up to `end` fits into a prompt; `from` when even that is too long. */
function startFor(limit: number, blocks: readonly ManuscriptBlock[], first: number, from: number, end: number): number {
  let start = from;
  let length = inBook(blocks.slice(from, end)).length;
  while (start > first && length < limit) length += runsText(blocks[--start]!.runs).length + 2;
  return length > limit && start < from ? start + 1 : start;
}

/** The whole book from its beginning. */
export function bookPassage(): Passage {
  const text = inBook(bookBlocks());
  return text ? passageOf(text, text.length, '') : openPassage();
}

/** The author's selection, or else the chapter on the sheet. */
export const askedPassage = () => selectedPassage() ?? chapterPassage();
