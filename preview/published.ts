import type { PageFormat, PageMargins } from '../frame/published';

/** A page in portrait that the book doesn't have yet. Words may be divided on it. */
export interface PlannedPage {
  format: PageFormat;
  margins: PageMargins;
}

/** The book as it will be printed: its pages, the view of them, and the way back from a page into the text. */
declare global {
  interface Window {
    /** How many pages the whole book has: those of the page view while they are current, else an estimate. At least 1. Or how many planned ones it would have. */
    bookPageCount?: (planned?: PlannedPage) => number;
    // The page view. The body carries `page-preview-mode` exactly while it is open.

    /**
     * Saves, opens the page view and lays the book out; resolves when that has ended. Rejects, and stays closed, when saving failed.
     * Stays closed too when the signal was aborted during the save.
     */
    showTintenkatePagePreview?: (options?: { signal?: AbortSignal }) => Promise<void>;
    /** Lays the book out again while the page view is open. Call it when page format or typesetting have changed. */
    refreshPagePreviewAfterLayoutChange?: () => Promise<void>;
    /** Draws heads, feet and page numbers of the present pages anew. */
    applyPreviewHeaderFooterSettings?: (totalPages: number) => void;
    /** The bar of the page view. */
    TintenkatePageNavigation?: PageNavigation;
    /** Opens six pages at a time, laid out as far as they are needed. */
    openTintenkateBirdEye?: () => Promise<void>;
    /** The same view under its older name, and the way out of it. */
    openBirdEyeV3?: () => Promise<void>;
    closeBirdEyeV3?: () => void;
    /** The way from a page to its place in the writing sheet. */
    TintenkatePageEditJump?: PageEditJump;

    // Laying out pages. They are the children `.preview-paper` of `#pagePreviewStack` and stay there for whoever copies them.

    /** Lays the saved book out, or keeps pages that still hold, and resolves with their number. A later build ends this one. */
    buildTintenkatePagePreview?: () => Promise<number>;
    /** The same for print and export, out of sight; true when all pages stand. Rejects when they could not be laid out. */
    prepareTintenkatePagesForExport?: () => Promise<true>;
    /** Emptying it makes the next build lay out every page anew. */
    lastPreviewCacheKey?: string;
    /** Adding one ends a running build at its next pause. */
    __tkPreviewBuildTokenV1?: number;
    /** True while an export lays out pages: the same pages, with fewer pauses for the window. */
    __tkPreviewFastExport?: boolean;
    /** Called at every pause of a build. Whoever sets it puts the earlier one back. */
    __tkOnPreviewBuildProgress?: ((progress: PreviewBuildProgress) => void) | null;
    /** Called whenever pages have joined the stack during a build, with the number of the page that is being begun. */
    __tkBirdEyeOnPage?: ((page: number) => void) | null;

    // For the console and for tests.

    Tintenkate6SeitenLeistung?: () => BirdEyeCounters;
    TintenkateVorschauLeistung?: () => {
      fullBuilds: number;
      cacheHits: number;
      lastMs: number | null;
      lastPages: number;
      lastMode: string;
    };
  }
}

/**
 * One physical page in `#pagePreviewStack`: an `article.preview-paper` that holds one `.preview-page-editor` with copies of the
 * manuscript's blocks, with soft hyphens in those that have `data-hyphenated`. The facts about a page stand in its data attributes.
 */
export interface PreviewPage extends HTMLElement {
  readonly dataset: PreviewPageData;
}

export interface PreviewPageData extends DOMStringMap {
  /** The physical number, from 1. */
  previewPage?: string;
  /** The chapter that the page belongs to; absent before the first one. */
  chapterTitle?: string;
  /** The whole title of the chapter that starts here, when it stands in several headings. */
  chapterLines?: string;
  /** A chapter starts here. */
  chapterStart?: '1';
  bookMatter?: 'front' | 'main' | 'back';
  /** Which part of front or back matter stands here. */
  bookPart?: string;
  /** The first page of the main text. */
  mainTextStart?: '1';
  titlePage?: '1';
  intentionalBlank?: '1';
  tkBookSide?: 'left' | 'right';
}

export interface PreviewBuildProgress {
  /** Pages begun so far. */
  pages: number;
  blocks: number;
  totalBlocks: number;
  /** 8 to 88. */
  percent: number;
  phase: 'layout' | 'cache';
}

export interface PageNavigation {
  /** The build reports here: its start, new pages and its end. */
  beforeBuild(): void;
  onPageAdded(): void;
  duringBuild(): void;
  afterBuild(): void;
  /** Shows a page, during a build as soon as it exists. False when there is no such page. */
  goToPage(page: number): boolean;
  /** 50, 67, 75, 90, 100, 110, 125 or 150 percent; false for anything else. */
  setZoom(percent: number): boolean;
  getState(): { activePage: number; totalPages: number; zoom: number; building: boolean; pendingPage: number; chapterCount: number };
}

/** Each jump resolves true when the caret stands at the place; otherwise the author has been told why not. */
export interface PageEditJump {
  /** To a block of a page, so many characters, line breaks and pictures after its start. */
  jump(block: HTMLElement, offset?: number): Promise<boolean>;
  /** To the first paragraph of the page that is being read, or of the nearest page that has one. */
  jumpOnPage(): Promise<boolean>;
  getState(): { busy: boolean; lastPage: number; returnAvailable: boolean };
}

/** Times are milliseconds. */
export interface BirdEyeCounters {
  cacheHits: number;
  cacheMisses: number;
  invalidations: number;
  cachedPages: number;
  lastRenderMs: number | null;
  lastOpenMs: number | null;
  lastCloneMs: number | null;
  lastSources: number;
}
