/** Where text goes that a model has written for the author: to the end of the chapter that she asked for, whatever is open by then. */
import { type ChapterMark, findChapter } from '../chapters/published';
import { liveEditor } from '../core/editor/published';
import { endsSentence, isChapterHeading, type ManuscriptBlock, type ManuscriptSection, runsText } from '../core/model/published';
import { activeWorkId } from '../lib/store/key-value';
import { plainTitle } from '../lib/text';
import { openTitle } from '../works/published';
import { notInserted, sayInserted } from './answers';
import { blocksEnd, bookBlocks, isProse, manuscriptEnd } from './manuscript-text';

export interface ChapterEnd {
  workId: string;
  /** Null for the end of the book. */
  chapter: ChapterMark | null;
  /** The id of the chapter's last block: when the chapter is cut in two, its end is that of the second. */
  lastId?: string;
}

const isByChapters = () => !!window.TintenkateChapterMode?.isActive();
const chapters = () => window.ManuscriptCore?.listChapters() ?? [];
/** The same ones, as they are found again. */
const marks = (): readonly ChapterMark[] => window.extractChapters?.() ?? [];

/** Where the chapter stands now, -1 when it is gone. */
function indexOf(chapter: ChapterMark, lastId?: string): number {
  const last = bookBlocks().findIndex(({ id }) => id === lastId);
  if (last >= 0) return chapters().findIndex(({ end }) => last < end);
  const found = findChapter(chapter, marks());
  // One that was cut and pasted has new ids.
  return found < 0 ? marks().findIndex(({ title }) => plainTitle(title) === plainTitle(chapter.title)) : found;
}

/** The chapter that is open, or that has the caret while the sheet holds the whole book. */
function currentChapter(): number {
  const blocks = bookBlocks();
  const caret = liveEditor()?.state.selection.head ?? 0;
  if (!isByChapters()) return window.EditorBridge?.findChapterRanges().findLastIndex(({ from }) => from <= caret) ?? -1;
  const openKey = window.TintenkateChapterMode!.activeKey();
  const open = blocks.findIndex(({ id }) => id === openKey);
  return chapters().findLastIndex(({ start }) => start <= open);
}

/** The end of the book. */
export const bookEnd = (): ChapterEnd => ({ workId: activeWorkId(), chapter: null });

/** Whether there is a text to go on from. Without a sentence, what stands below the book's title or before any is a title page. */
function hasStory({ start, end, title, isFrontMatter }: ManuscriptSection): boolean {
  const blocks = bookBlocks().slice(start, end);
  // While a work is being switched there are none.
  const mayBeTitlePage = !blocks[0] || !isChapterHeading(blocks[0]) || plainTitle(title) === plainTitle(openTitle());
  const isStory = (block: ManuscriptBlock) => isProse(block) && (!mayBeTitlePage || endsSentence(runsText(block.runs)));
  return !isFrontMatter && blocks.some(isStory);
}

/** The end of the author's chapter; before the first text of a book, as on its title page, that of the first chapter with text. */
export function currentChapterEnd(): ChapterEnd {
  const blocks = bookBlocks();
  const index = Math.max(0, currentChapter(), chapters().findIndex(hasStory));
  const chapter = marks()[index];
  // A sheet without editor has no caret.
  if (!chapter || !liveEditor()) return bookEnd();
  return { ...bookEnd(), chapter, lastId: blocks[chapters()[index]!.end - 1]?.id };
}

/** The end of what is on the sheet: of the open chapter, or of the whole book. */
export const sheetEnd = () => (isByChapters() ? currentChapterEnd() : bookEnd());

/** The last sentences before it, up to this length. */
export function textBefore({ chapter, lastId }: ChapterEnd, length: number): string {
  if (!chapter && !isByChapters()) return manuscriptEnd(length);
  const blocks = bookBlocks();
  return blocksEnd(chapter ? blocks.slice(0, chapters()[indexOf(chapter, lastId)]?.end) : blocks, length);
}

/** Has the sheet hold that chapter, in chapter mode by opening its last section. "open" when it did already. */
async function open(index: number): Promise<'open' | 'opened' | null> {
  const mode = window.TintenkateChapterMode;
  if (!mode?.isActive()) return 'open';
  const chapter = chapters().at(index);
  const section = chapter && mode.chapters().findLast(({ end }) => end === chapter.end);
  if (!section) return null;
  if (section.key === mode.activeKey()) return 'open';
  return (await mode.enter(section.key)) ? 'opened' : null;
}

/**
 * Appends text there, as one undo step. True when it has happened; the author is told when not, and where, if that wasn't in sight. `notice`
 * says instead that it has become part of the open chapter or the book.
 */
export async function appendAnswer({ workId, chapter, lastId }: ChapterEnd, text: string, notice?: () => void): Promise<boolean> {
  if (workId !== activeWorkId()) return notInserted('other work');
  const index = chapter ? indexOf(chapter, lastId) : -1;
  if (chapter && index < 0) return notInserted('no chapter');
  const opened = await open(index);
  if (workId !== activeWorkId() || !opened) return notInserted('refused');
  const isAmidBook = !!chapter && !isByChapters();
  // Who writes in another chapter by now stays there.
  const isElsewhere = isAmidBook && currentChapter() !== index;
  if (!window.insertTextIntoManuscript?.(text, false, isElsewhere, isAmidBook ? index : undefined)) return notInserted('refused');
  const wasOutOfSight = isElsewhere || opened === 'opened';
  if (notice && !(chapter && wasOutOfSight)) notice();
  else if (wasOutOfSight) sayInserted(plainTitle(chapter?.title ?? ''));
  return true;
}
