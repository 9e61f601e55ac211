import type { HeaderFooterSettings, Orientation, PageFormat, PageMargins } from '../frame/published';

export { printBlack, publisherOfBook, titleAndAuthor } from './book-matter';
export { markCaptions } from './captions';
export { layOutWithGutter } from './gutter';
export { keepLinesAboveText } from './lines-above-text';
export { type DivideWords, hasLongWord, loadDivision } from './long-words';
export { pageSize } from './page-geometry';
export { type PageFacts, pageHeads } from './page-heads';
export { booksetDefaults } from './record-defaults';
export { alignTabs } from './tabs';
export { areWordsDivided } from './text-display';

/** How the text becomes a book: the sheet's width and page lines, the typesetting rules, the book's layout and its other parts. */
declare global {
  interface Window {
    // The writing sheet in the width of the book.

    /** Applies page format and orientation to sheet, page view and print, then draws the sheet anew. */
    applySize?: (reflow?: boolean) => void;
    /** Makes this the book's format. Resolves when it has been stored and open pages have been laid out in it. */
    changePageFormat?: (format: PageFormat, orientation?: Orientation) => Promise<void>;
    /** Draws the sheet anew from page format, orientation and margins. */
    updateContinuousWritingSheetLayout?: () => void;
    /** Draws the lines at which pages will end, where they have moved. Measures: not for every keystroke. */
    updateContinuousPageGuides?: () => void;
    /** Gives a sheet that was rebuilt without the editor its classes, width and lines. */
    reattachContinuousPageChrome?: () => void;
    /** Makes the next drawing of the lines a full one; called before a sheet is mounted. */
    resetContinuousPageGuideCache?: () => void;

    // The records. `load` reads the store at each call and never throws; a work switch holds from the next call on.

    /** The typesetting rules, the same for all works. */
    TintenkateBookset?: Bookset;
    /** Margins of facing pages, special first pages and numbering of the active work. */
    TintenkateBookLayout?: BookLayout;
    /** What stands before and after the text of the active work. */
    TintenkateBookMatter?: BookMatter;
    /** Running heads of the active work; `save` replaces them as a whole, throws when the store refuses, and draws the sheet's heads anew. */
    TintenkateHeaderFooterLayout?: { load(): HeaderFooterSettings; save(settings: HeaderFooterSettings): void };

    // For the page preview.

    /** Gives a preview page its side and its left and right margin. Physical pages count from 1, odd ones lie on the right. */
    applyBookLayoutPageMarginsV2?: (page: HTMLElement | null, physicalPage: number) => void;
    /** Adds the book's other parts to the preview's own copy of the text and marks its headings for the contents page. */
    applyBookMatterToSourceBoxV48?: (source: HTMLElement | null) => void;

    // Dialogs and tools.

    /** Opens the profiles for print-on-demand services. */
    openPrintProfiles?: () => Promise<void>;
    /** The form for mirrored margins, heads, feet and page numbers of the active work. */
    TintenkateBookLayoutDialog?: { open(): Promise<void> };
    /** The popover for page breaks, indent and lone lines of the selected paragraphs. `apply` writes what it shows, as one undo step. */
    TintenkateParagraphControl?: { install(): void; open(): void; apply(): void; getState(): { ready: boolean; open: boolean } };
    /** A table of contents as paragraphs of the manuscript. `insert` and `update` refuse in chapter mode, with a notice. */
    TintenkateTOC?: { open(): void; headings(): { title: string; level: number }[]; insert(): void; update(): void };
  }
}

/** Lengths are millimetres. What a paragraph says about itself wins over every rule. */
export interface BooksetSettings {
  /** Every heading of level 1 to 3 starts a new page, */
  chapterNewPage: boolean;
  /** and that page is a right-hand one. */
  chapterRightPage: boolean;
  chapterTopSpaceMm: number;
  firstLineIndent: boolean;
  firstLineIndentMm: number;
  noIndentAfterHeading: boolean;
  noIndentAfterSceneDivider: boolean;
  collapseMultipleBlankLines: boolean;
  /** At least two lines of a paragraph stand on either side of a page break. */
  avoidWidowsOrphans: boolean;
  /** At least one line follows a heading on its page, */
  keepHeadingWithNext: boolean;
  /** or at least two. */
  keepHeadingMinLines: boolean;
  keepChapterHeadingOffBottom: boolean;
  keepSceneDividerWithNext: boolean;
  sceneDividerSpacing: boolean;
  runningHeaders: boolean;
  hideHeaderOnChapterStart: boolean;
  pageNumbers: boolean;
  auditEnabled: boolean;
}

export interface Bookset {
  /** Opens the layout dialog at the typesetting rules. */
  open(): Promise<void>;
  /** Applies the rules to the sheet and joins runs of blank lines; answers how many were removed. */
  apply(): number;
  /** What a printed book would show of empty parts, lone headings and blank lines; the whole book, also in chapter mode. */
  audit(): BooksetFinding[];
  /** Changes some rules, stores and applies them. Answers all of them. */
  update(values?: Partial<BooksetSettings>): BooksetSettings;
  /** A copy. */
  readonly settings: BooksetSettings;
}

export interface BooksetFinding {
  /** A short German category. */
  type: string;
  text: string;
  /** An element of the sheet; in chapter mode one of a copy of the manuscript, with its `data-block-id`. */
  el: Element;
}

/** `inherit` takes the format of the running heads. */
export type PageNumberStyle = 'inherit' | 'num' | 'seite' | 'von' | 'roman-lower' | 'roman-upper';

export interface BookLayoutSettings {
  /** Left and right margin follow the page's side; otherwise the page margins of the frame hold. */
  mirrored: boolean;
  /** Millimetres, 0 to 50, like the next two. */
  insideMm: number;
  outsideMm: number;
  /** Added to the inside margin for the binding. */
  gutterMm: number;
  /** The book's first page has its own head and foot; a blank text means none. The same for chapters below. */
  firstBookDifferent: boolean;
  firstBookHeader: string;
  firstBookFooter: string;
  numberOnFirstBook: boolean;
  chapterFirstDifferent: boolean;
  chapterFirstHeader: string;
  chapterFirstFooter: string;
  numberOnChapterStart: boolean;
  /** The number of the first counted page, 1 to 99999. */
  numberStart: number;
  /** Counting starts at the main text; pages before it carry no number. */
  numberRestartAtMain: boolean;
  numberStyle: PageNumberStyle;
}

export interface BookLayout {
  /** Every value is within its limits; the defaults when the record can't be read. */
  load(): BookLayoutSettings;
  /** Changes some values and answers the record as it reads now. Throws when the store refuses. */
  save(values: Partial<BookLayoutSettings>): BookLayoutSettings;
  /** Lays the pages out anew while the page view is open and resolves with their number; otherwise 0. */
  refresh(): Promise<number>;
  /** Left and right margin of the right-hand pages; null while they don't face the left ones. */
  facingSides(): Pick<PageMargins, 'left' | 'right'> | null;
  /** Changes them while they do. Throws when the store refuses. */
  saveFacingSides(sides: Partial<Pick<PageMargins, 'left' | 'right'>>): void;
}

/** A part with a text of its own appears only when that text is not blank; a blank imprint gets a standard text. */
export interface BookMatterSettings {
  halfTitleEnabled: boolean;
  titlePageEnabled: boolean;
  subtitle: string;
  author: string;
  publisher: string;
  imprintEnabled: boolean;
  imprintText: string;
  dedicationEnabled: boolean;
  dedicationText: string;
  tocEnabled: boolean;
  acknowledgementsEnabled: boolean;
  acknowledgementsText: string;
  aboutAuthorEnabled: boolean;
  aboutAuthorText: string;
  otherBooksEnabled: boolean;
  otherBooksText: string;
  hideFrontMatterPageNumbers: boolean;
  mainTextStartsRight: boolean;
  mainTextStartsAtOne: boolean;
}

export interface BookMatter {
  load(): BookMatterSettings;
  /** Changes some values of the active work's record and answers the whole. A refused write is told to the author. */
  save(values?: Partial<BookMatterSettings>): BookMatterSettings;
  /** A copy of the record as last loaded or saved. */
  readonly data: BookMatterSettings;
  /** Who wrote the active work, as the book matter, the library, the cover or the title page in the text say; else empty. */
  author(): string;
}
