import type { ChapterMark } from './moved-marks';

export { savedChapters } from './chapter-engine';
export { followPlace } from './follow-place';
export { type ChapterMark, findChapter, moveMarks, storedChapters } from './moved-marks';
export { eachTextBlock, positionedText } from './search-text';
export { measureSheetPages } from './sheet-pages';
export { showPosition } from './show-position';
export { numberedChapters } from './status/chapters';
export { onTextPause } from './text-pause';

/** Chapters of the open manuscript, the search through it, and the panels at the sheet's side. */
declare global {
  interface Window {
    // Chapters, by their place in `extractChapters()`, from 0. In chapter mode nothing here moves, doubles or deletes one.

    /** The chapters in order. One starts at every heading of level 1 to 3, text before the first counts as one too, and so does an empty sheet. */
    extractChapters?: () => ChapterInfo[];
    /** Swaps a chapter with the one before it (-1) or after it (1). */
    moveChapter?: (index: number, direction: -1 | 1) => void;
    duplicateChapter?: (index: number) => void;
    /** Asks the author first; resolves when done or refused, like `addNewChapter`. */
    deleteChapter?: (index: number) => Promise<void>;
    /** Adds a chapter at the end; asks for its title when none is given. */
    addNewChapter?: (title?: string | null) => Promise<void>;
    /** Draws the list of chapters with their status and point of view, while it is on the screen. Call it after changing headings. */
    scanChapters?: () => void;
    /** Draws the list in the chapter navigator. */
    scanAllChaptersForNav?: () => void;
    openChapterDrawer?: () => void;
    closeChapterDrawer?: () => void;

    // Search and panels.

    /**
     * Selects a passage of the open book and scrolls to it, in chapter mode after opening its section. Take the passage from
     * `ManuscriptCore.syncFromEditor()`. Resolves with its positions in the sheet; null when it is gone or the sheet has no editor.
     */
    showPassage?: (passage: Passage, view?: PassageView) => Promise<{ from: number; to: number } | null>;
    /** Opens the dialog for searching and replacing, after leaving chapter mode; does nothing when the author stays there. */
    openFindReplace?: () => void;
    /** Shows one panel at the sheet's side and marks its button; a view without a panel shows the coach. */
    setRightSidebarView?: (view: SideView) => void;
    /** Selects a tab of the novel panel and remembers it. Anything but "status" means the generator. */
    setNovelTab?: (tab?: string) => void;
    /** Shows in the novel panel which model writes for it. */
    updateNovelBadge?: () => void;
  }
}

/** A stretch of one block of the manuscript, counted in its `runsText`. Without `to` it is a place, without `from` the block's start. */
export interface Passage {
  blockId: string;
  from?: number;
  to?: number;
}

export interface PassageView {
  /** Where in the window it comes to stand; the middle unless said otherwise. */
  block?: 'start' | 'center';
  /** False leaves the keyboard where it is. */
  focus?: boolean;
  /** How the window gets there; smoothly unless said otherwise. */
  behavior?: ScrollBehavior;
}

/** Lists keep what `ChapterMark` names and find the chapter again by it, never by a position. */
export interface ChapterInfo extends ChapterMark {
  headingTag: 'h1' | 'h2' | 'h3';
  /** The chapter's elements as HTML, heading first, but only on a sheet without editor. Whoever needs the text takes it from the manuscript. */
  htmlParts: string[];
  /** The editor element in which the chapter begins; 0 on the one sheet of the editor. */
  pageIndex: number;
  wordCount: number;
  /** Title pages and contents alone; see `numberedChapters`. */
  isFrontMatter?: true;
}

/** `cover` and `system` fill the main area and have no panel; `manuscript` is another name of `coach`. */
export type SideView = 'works' | 'novel' | 'coach' | 'manuscript' | 'codex' | 'drama' | 'lektor' | 'audio' | 'cover' | 'system';
