import type { dbDelete, dbGet, dbSet } from '../../lib/store/indexed-store';
import type { LongText } from '../../lib/store/long-text';
import type { ManuscriptBlock, ManuscriptModel, ManuscriptSection } from './records';

export { declarations, lineHeights, writtenValue } from './blocks/inline-css';
export { beginWithParagraph, joinLists } from './blocks/join-lists';
export { sameContent } from './blocks/keep-unchanged';
export { readLayout, writeLayout } from './blocks/layout';
export { BlockReader, readImageLayout, uniqueIds } from './blocks/read-blocks';
export {
  imageStyle,
  isLineStart,
  picturesLength,
  renderBlock,
  renderBlocks,
  renderBlocksInSlices,
  renderBook,
  toLongText,
} from './blocks/write-block';
export { countsForBlock, unicodeWordCount } from './count';
export { isEmptyBlock, isEmptyLine } from './lines/empty-lines';
export { endsSentence, joinBrokenLines, joinPrintedLines, mayEndParagraph, withoutLineEnd } from './lines/line-ends';
export { isListNumber, labelAttribute, labelledItem, signInText, writeLabels } from './lines/list-labels';
export { listsFromWord } from './lines/lists-from-word';
export { entryStyle, tabStops, tabStyle } from './lines/tab-stops';
export { beginsAtMargin, isVerses, longestVerse, textInLines } from './lines/verses';
export {
  type FrontBlock,
  type FrontPage,
  frontBlock,
  frontElement,
  frontPages,
  silentFrontBlocks,
} from './pages/front-pages';
export { splitBlockByWords } from './pages/page-chunks';
export { type FrontLine, frontLineOf, listOfPersons, longestFront, titlePages } from './pages/title-pages';
export type {
  AtomType,
  BlockLayout,
  BlockType,
  HeadingType,
  ImageLayout,
  ManuscriptBlock,
  ManuscriptModel,
  ManuscriptSection,
  Marks,
  TextRun,
} from './records';
export { commentsOn, isChapterHeading, isTextBlock, plainMarks, runsText, uid } from './records';
export { beginsWithTime, countedChapter, countedPart, secondLines } from './sections/second-lines';
export { rangeBetween } from './sections/sections';
export { dropLastChanges, hasLastChanges, withLastChanges } from './storage/last-changes';
export { isReadableManuscript, soundBlocks } from './storage/sound-blocks';

declare global {
  interface Window {
    /** The manuscript of the open work. */
    ManuscriptCore?: ManuscriptCore;
    /** One value of the indexed store, null when missing or unreadable. To change and write back, use `readStrict` of `lib/store/`. */
    dbGet?: typeof dbGet;
    /** True only after the store has confirmed the write. */
    dbSet?: typeof dbSet;
    /** True after the store has confirmed the deletion, also of a missing key. */
    dbDelete?: typeof dbDelete;
    /** Fulfilled when the start-up repair has ended. Nothing reads a stored book before; never rejects. */
    TintenkateRepairReady?: Promise<void>;
    /** While true, nobody writes a book, a checkpoint or the library. */
    TintenkateRepairBusy?: boolean;
    /** Makes the next start look for multiplied books again. */
    TintenkateRepairRescan?: () => void;
    /** How many identical copies of one book a block list holds, and how many blocks one copy has. */
    TintenkateDuplicateDetector?: (blocks: readonly ManuscriptBlock[]) => Promise<{ length: number; factor: number }>;
  }
}

/** Told after each slice how far the reading has come. */
export type NodeProgress = (done: number, all: number) => void;
export type PageProgress = (page: number, pages: number, done: number, all: number) => void;

export interface LoadResult {
  /** Whether the model was built from the fallback pages. */
  migrated: boolean;
  state: ManuscriptModel;
  /** Old blank-page labels that became blank pages; only for a stored model. */
  legacyBlankConverted?: number;
  /** Blocks of the stored model that were damaged. What they still say is in the state, and the record as it was has been put aside. */
  damagedBlocks?: number;
}

/** Joins new title pages with those of a book: `front` takes the place of its blocks before `end`. */
export type RenewFrontMatter = (
  pages: readonly ManuscriptBlock[],
  book: readonly ManuscriptBlock[],
) => { readonly front: readonly ManuscriptBlock[]; readonly end: number };

/**
 * What is refused throws a German message before anything has changed. Every change makes a new revision and is written
 * to the store shortly after; only `persistNow` tells whether it arrived.
 */
export interface ManuscriptCore {
  readonly version: 1;
  /** Makes a work's stored manuscript the open one, or builds it from page HTML when none is stored. On failure the earlier one stays. */
  loadForWork(workId?: string | null, fallbackPages?: readonly string[] | null): Promise<LoadResult>;
  updateFromPages(pages: readonly string[], reason?: string): ManuscriptModel;
  /** Takes the whole book as HTML. In chapter mode it goes to the mounted section instead. */
  updateFromHtml(html: string, reason?: string): ManuscriptModel;
  /**
   * Takes the whole book from the sheet's `getBlocks()`: only blocks that were never seen before are read, all others keep
   * their object and id. The way for every ordinary save; `updateFromHtml` reads everything anew. Throws in chapter mode.
   */
  updateFromBlocks(blocks: readonly { readonly html: string }[], reason?: string): ManuscriptModel;
  /**
   * To be called once after the whole book was mounted, with the way to its `getBlocks()`: reads them in idle moments, so that
   * the first save finds them read.
   */
  readAhead(blocks: () => readonly { readonly html: string }[]): Promise<void>;
  /** Puts title pages before the book, or joins them with earlier ones. `originalBlocks` are those that stand behind them now. */
  prependFrontMatterHtml(
    html: string,
    expectedWorkId?: string | null,
    renew?: RenewFrontMatter,
  ): { firstKey: string; insertedBlocks: number; originalBlocks: number };
  /**
   * Stores these blocks as the open work's next revision, also in chapter mode. The manuscript in memory stays as it is, so the caller
   * holds the session's lock and loads the work afterwards. True once the store has confirmed them. Never rejects.
   */
  storeInstead(blocks: readonly ManuscriptBlock[], reason: string): Promise<boolean>;
  /** Writes the revision of this moment; true only after the store has confirmed it or a newer one. Never rejects. */
  persistNow(): Promise<boolean>;
  /**
   * For the moment in which the window closes: notes in this very turn what the store has not confirmed yet, and the next opening of
   * the work has it. False when that is too much.
   */
  keepLastChanges(): boolean;
  schedulePersist(delay?: number): void;
  /** One element per block, each list item in a list of its own; `joinLists` makes running lists of them. Throws where the pictures are too much for one text. */
  toContinuousHtml(): string;
  /** The same in parts, for any book: for the store, for `parseInert` and for files. */
  toLongText(): LongText;
  toPageHtmlChunks(targetWords?: number): string[];
  getState(): ManuscriptModel | null;
  /** The blocks' texts, separated by two line feeds. */
  getPlainText(): string;
  getMetrics(): { readonly words: number; readonly chars: number; readonly revision: number };
  modelFromPages(pages: readonly string[]): ManuscriptBlock[];
  modelFromHtml(html: string): ManuscriptBlock[];
  /** Takes unchanged blocks over from the previous ones, which it finds by `data-block-id`. */
  modelFromHtmlSmart(
    html: string,
    previous?: readonly ManuscriptBlock[] | null,
  ): { blocks: ManuscriptBlock[]; reused: number; parsed: number };
  modelFromPagesAsync(pages: readonly string[], progress?: PageProgress): Promise<ManuscriptBlock[]>;
  modelFromHtmlAsync(html: string, progress?: NodeProgress): Promise<ManuscriptBlock[]>;
  /** Takes the text of the sheet as it stands; null when the page has none. */
  syncFromEditor(): ManuscriptModel | null;
  listChapters(): readonly ManuscriptSection[];
  getChapterHtml(keyOrIndex: string | number): string | null;
  replaceChapterHtml(key: string, html: string, expectedWorkId?: string | null): ManuscriptModel;
  /** Chapters cut into parts of at most 24000 characters. */
  listEditingSections(): readonly ManuscriptSection[];
  getEditingSectionHtml(keyOrIndex: string | number): string | null;
  /** `endKey` is the id of the first block after the section when it was mounted, null for the end of the book. */
  replaceEditingSectionHtml(key: string, html: string | LongText, expectedWorkId?: string | null, endKey?: string | null): ManuscriptModel;
  removeCommentAnchorId(commentId: string): boolean;
  setGlobalLineHeight(value: string | number): boolean;
}
