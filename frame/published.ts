import type { EditorFacade, ImageLayout } from '../core/editor/published';
import type { ManuscriptModel } from '../core/model/published';

export { familyKey } from './fonts/names';
export { saveChange } from './input/save-change';
export { type Orientation, type PageFormat, sizes } from './page-setup/page-formats';
export { fillPlaceholders, formatPageNumber, headerFooterDefaults } from './page-setup/running-heads-record';
export { sheetAround } from './sheet/elements';
export { endOfSheet } from './sheet/text-insertion';

/** The window around the writing sheet: questions to the author, progress, the sheet's elements, its input, its margins and heads. */
declare global {
  interface Window {
    // Questions to the author. Title, message and labels are shown as plain text, line breaks kept. None of them ever rejects.

    /** Resolves when the author has closed the notice. */
    customAlert?: (title: string, message: string, icon?: string, kicker?: string) => Promise<void>;
    /** True when confirmed, false however it was refused. `danger` paints the confirming button red; with it, and with "consent", Enter refuses at first. */
    customConfirm?: (
      title: string,
      message: string,
      confirmText?: string,
      cancelText?: string,
      danger?: boolean | 'consent',
      kicker?: string,
    ) => Promise<boolean>;
    /** The text exactly as typed, or null when cancelled. */
    customPrompt?: (title: string, message: string, defaultValue?: string, kicker?: string) => Promise<string | null>;

    /** Unfolds or folds the ribbon's tools; its tabs stay. */
    setRibbonOpen?: (open: boolean) => void;
    /** Unfolds the tools of one tab, by its `data-ribbon-tab`; nothing for a name without tools. */
    openRibbonTab?: (name: string) => void;
    /** Puts document strip and sheet below the bars. Who changes a bar's size raises a resize event of the window instead. */
    positionDocumentStrip?: () => void;
    /** Writes the bars' sizes where the styles read them. */
    measureFixedUI?: () => void;

    // Progress. Percentages are clamped to 0…100; a text that is left out stays as it is. Nothing here cancels work.

    showImportProgress?: (title?: string, detail?: string) => void;
    updateImportProgress?: (percent: number, step?: string) => void;
    hideImportProgress?: () => void;
    showPdfExportProgress?: (title?: string, detail?: string) => void;
    /** At 100 the author is offered to close the display. */
    updatePdfExportProgress?: (percent: number, step?: string, detail?: string) => void;
    hidePdfExportProgress?: () => void;
    /** Covers the whole window while a manuscript is being loaded. With `cancel` it has a button that calls it. */
    showManuscriptLoadingOverlay?: (text?: string, cancel?: () => void) => void;
    updateManuscriptLoadingOverlay?: (text?: string, percent?: number) => void;
    hideManuscriptLoadingOverlay?: () => void;

    // The manuscript's text.

    /**
     * The sheet's text as a list of exactly one HTML text, in chapter mode the whole book. Comes from the stored manuscript while
     * the sheet does not hold the open work's text. Throws when the mounted chapter can't be read.
     */
    serializePages?: () => string[];
    /** The open manuscript as blocks; null before one is open. Never change it. */
    getManuscriptModel?: () => ManuscriptModel | null;
    /**
     * Appends text at the end of the manuscript in one undo step and saves. True exactly when it was inserted; false for blank text
     * and while a work is being switched, restored or imported. Markdown becomes formatting, unless `asHtml` is set and the text
     * holds paragraphs: then the caller vouches for the markup. Text that comes late, by itself, leaves caret and view alone unless
     * the author rests at the end of the text. With `chapter`, its place in `extractChapters()` of the whole book on the sheet, the
     * text goes to the end of that one.
     */
    insertTextIntoManuscript?: (text: string, asHtml?: boolean, isLate?: boolean, chapter?: number) => boolean;
    /** Selects the whole sheet; false without one. */
    selectAllPages?: () => boolean;
    /** Whether the sheet holds 30000 characters or more. */
    isLongManuscript?: () => boolean;
    /** The same, by an earlier name. */
    refreshLongManuscriptFlag?: () => boolean;
    /** Grows by one with every input in the sheet and never falls; absent before the first input. */
    __tintenkateUiRevision?: number;

    // Saving after input. `saveLocal` of the works cancels what is pending here.

    /** Saves after the delay (2500 ms) unless a later call or a cancellation comes first. */
    scheduleSaveLocal?: (delay?: number) => void;
    cancelScheduledAutosave?: () => void;

    // The sheet's elements. With a live editor there is one editor element, the editor's own; never write into it.

    /** The elements `.page-editor` of the sheet in order, without the pages of the page view. */
    editors?: () => HTMLElement[];
    /** Their page boxes `.paper`. */
    papers?: () => HTMLElement[];
    /** The editor element that tools work on: the focused one, else the last active one, else the first. */
    currentEd?: () => HTMLElement | null;
    /** Makes an editor element the active one. */
    setActive?: (editor: HTMLElement | null | undefined) => void;
    /** Attaches the handling of input to an editor element, once per element. */
    wireEditorOnce?: (editor: HTMLElement | null | undefined) => void;
    /** Focuses an editor element without scrolling, with the caret at its end. */
    setCaretEnd?: (editor: HTMLElement | null | undefined) => void;
    /** Characters of text before the end of the selection in a plain element; 0 when the selection lies elsewhere. */
    getCaretOffset?: (element: HTMLElement) => number;
    /** Puts the caret back to such an offset. */
    restoreCaretOffset?: (element: HTMLElement, offset: number) => void;

    // Building a sheet without the editor. Afterwards tell `TintenkateSession.rebuilt()`.

    /** Adds HTML at the end of the sheet, or a page box when it has none yet. The editor element that took it, null without a sheet. */
    pageTemplate?: (html?: string) => HTMLElement | null;
    /** Fills the emptied sheet in slices and resolves with its new editor elements. For HTML above `HUGE_MANUSCRIPT_CHAR_THRESHOLD`. */
    buildContinuousEditorChunked?: (html: string) => Promise<HTMLElement[]>;
    /** 250000 characters of HTML. */
    HUGE_MANUSCRIPT_CHAR_THRESHOLD?: number;
    renumberPages?: () => void;
    /** Moves page breaks and blank pages out of the elements around them; answers how many. */
    liftManualBreaks?: (root: Element | null | undefined) => number;
    /** Resolves when the window has had a turn to draw and take input. */
    yieldToBrowser?: () => Promise<void>;

    // Page margins, the same for all works; only pages that face each other have sides of their own in each work.

    /** A copy of those in force. Left and right are the sides of a right-hand page. */
    getPageMargins?: () => PageMargins;
    /** Changes the given sides on sheet and page view and, unless `save` is false, stores them. */
    applyPageMargins?: (margins: Partial<PageMargins>, save?: boolean) => void;

    // Running heads of the active work.

    /** The stored settings over the defaults; the defaults when they can't be read. */
    loadHeaderFooterSettings?: () => HeaderFooterSettings;
    /** Replaces the stored settings as a whole. Throws when the store refuses. */
    saveHeaderFooterSettings?: (settings: HeaderFooterSettings) => void;
    /** Draws heads, feet and page numbers of the writing sheet anew. */
    applyHeaderFooterSettings?: () => void;
    /** For the placeholders; "Mein Roman" and no author when the library does not say. */
    getWorkTitleAndAuthor?: () => { title: string; author: string };

    // Display of very long books.

    /** Makes scrolling cheaper, while the author is not writing. */
    TintenkateLargeBookPilot?: LargeBookPilot;
    /** Hides blocks that are far from view. */
    TintenkateLargeBookStage2?: LargeBookWindow;

    // For the console and for tests.

    TintenkateBildBearbeiten?: ImageEditing;
    TintenkateSchriftenDiagnose?: () => Record<string, unknown>;
    TintenkateSchriftAmCursor?: () => Record<string, unknown>;

    // Names from the time of separate page editors. They do nothing and may be called at any time.

    reflowAll?: () => void;
    freezeDistantPages?: () => void;
    scheduleFreezeDistantPages?: () => void;
    ensureContinuousSegmentStyles?: () => void;
    reflowImportedDocumentInBatches?: () => Promise<void>;
  }
}

/** Millimetres. */
export interface PageMargins {
  top: number;
  right: number;
  bottom: number;
  left: number;
}

/** `outside` and `inside` change sides between odd and even pages. */
export type PageNumberPosition =
  'bottom-center' | 'bottom-outside' | 'bottom-inside' | 'bottom-left' | 'bottom-right' | 'top-center' | 'top-outside';

/** "3", "Seite 3" or "3 von 12". */
export type PageNumberFormat = 'num' | 'seite' | 'von';

/** Texts may hold {titel}, {autor}, {seite}, {gesamt} and, in the page view only, {kapitel}, in any letter case. */
export interface HeaderFooterSettings {
  headerEnabled: boolean;
  headerText: string;
  footerEnabled: boolean;
  footerText: string;
  pageNumEnabled: boolean;
  pageNumPosition: PageNumberPosition;
  pageNumFormat: PageNumberFormat;
}

/** Where a top-level block lies, in pixels of the screen below the top of the editor element. */
export interface BlockRow {
  top: number;
  bottom: number;
}

export interface SheetGeometry {
  root: HTMLElement;
  doc: EditorFacade['state']['doc'];
  width: number;
  height: number;
  /** One for every child of `root`. */
  positions: BlockRow[];
}

/** `setEnabled`, `refresh` and `remeasure` answer like `active`. */
export interface LargeBookPilot {
  /** The switch alone. */
  enabled(): boolean;
  /** Whether it is in effect now. */
  active(): boolean;
  setEnabled(on: unknown): boolean;
  refresh(): boolean;
  remeasure(): boolean;
  /** What was measured, if that was this very document in this editor. */
  geometry(editor: EditorFacade): SheetGeometry | null;
}

export type LargeBookMode = 'pilot' | 'dynamic';

export interface LargeBookWindow {
  getState(): {
    mode: LargeBookMode;
    active: boolean;
    renderedBlocks: number | null;
    hiddenBlocks: number | null;
    allBlocks: number;
    waitingForScroll: boolean;
    geometrySource: 'none' | 'stufe1-cache' | 'dom-messung';
    lastGeometryMs: number;
  };
  setMode(mode: LargeBookMode): void;
  refresh(): void;
  /** Shows every block until the next scroll. Call it before you place the caret far from view. */
  suspend(): void;
}

export interface ImageEditing {
  /** Selects an image of the sheet; anything else is ignored. */
  select(element: Element | null): void;
  close(): void;
  status(): { pos: number; src: string; alt: string; title: string | null; widthPercent: number | null; imageLayout: ImageLayout } | null;
}
