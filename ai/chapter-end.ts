/** Where text goes that a model has written for the author: to the end of the chapter that she asked for, whatever is open by then. */
import { activeWorkId } from '../lib/store/key-value';
import { plainTitle } from '../lib/text';
import { notInserted, sayInserted } from './answers';
import { blocksEnd, bookBlocks, isProse, manuscriptEnd } from './manuscript-text';

export interface ChapterEnd {
  workId: string;
  /** The id of the chapter's first block; null while the sheet holds the whole book, whose end it is then. */
  key: string | null;
  title: string;
}

const isByChapters = () => !!window.TintenkateChapterMode?.isActive();
const chapters = () => window.ManuscriptCore?.listChapters() ?? [];
const endOf = (chapter?: { key: string; title: string }): ChapterEnd => ({
  workId: activeWorkId(),
  key: chapter?.key ?? null,
  title: plainTitle(chapter?.title ?? ''),
});

/** An edit can give the heading a new id; then its words find the chapter. */
const chapterOf = ({ key, title }: ChapterEnd) =>
  chapters().find(chapter => chapter.key === key) ?? chapters().find(chapter => plainTitle(chapter.title) === title);

/** The end of the open chapter; before the first text of a book, as on its title page, that of the first chapter with text. */
export function openChapterEnd(): ChapterEnd {
  if (!isByChapters()) return endOf();
  const blocks = bookBlocks();
  const openKey = window.TintenkateChapterMode!.activeKey();
  const at = blocks.findIndex(({ id }) => id === openKey);
  const open = Math.max(
    0,
    chapters().findLastIndex(({ start }) => start <= at),
  );
  const firstWithText = chapters().findIndex(({ start, end, isFrontMatter }) => !isFrontMatter && blocks.slice(start, end).some(isProse));
  return endOf(chapters()[Math.max(open, firstWithText)]);
}

/** The end of the book. */
export function bookEnd(): ChapterEnd {
  bookBlocks();
  return endOf(isByChapters() ? chapters().at(-1) : undefined);
}

/** The last sentences before it, up to this length. */
export function textBefore(place: ChapterEnd, length: number): string {
  if (place.key === null) return manuscriptEnd(length);
  const blocks = bookBlocks();
  return blocksEnd(blocks.slice(0, chapterOf(place)?.end), length);
}

/** Has the sheet end there, in chapter mode by opening the chapter's last section. "open" when it did already. */
async function open(place: ChapterEnd): Promise<'open' | 'opened' | null> {
  const mode = window.TintenkateChapterMode;
  if (!mode?.isActive()) return 'open';
  bookBlocks();
  const chapter = place.key === null ? chapters().at(-1) : chapterOf(place);
  const section = chapter && mode.chapters().findLast(({ end }) => end === chapter.end);
  if (!section) return null;
  if (section.key === mode.activeKey()) return 'open';
  return (await mode.enter(section.key)) ? 'opened' : null;
}

/**
 * Appends text there, as one undo step. True when it has happened; the author is told when not, and where, if that wasn't in sight, unless
 * the caller tells her anyway.
 */
export async function appendAnswer(place: ChapterEnd, text: string, isToldAnyway = false): Promise<boolean> {
  if (place.workId !== activeWorkId()) return notInserted('other work');
  const opened = await open(place);
  if (place.workId !== activeWorkId() || !opened || !window.insertTextIntoManuscript?.(text)) return notInserted('refused');
  if (opened === 'opened' && !isToldAnyway) sayInserted(place.title);
  return true;
}
