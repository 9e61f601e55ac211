export { setStatusPill } from './comforts/status-pill';
export { type Counts, countDocument, countWords } from './statistics/count-document';

declare global {
  interface Window {
    /** Closes every menu of the menu bar. */
    closeAllMenus?(): void;
    /** The title of the active work, "Mein Roman" while it has none. */
    getProjectTitle?(): string;

    // Text and figures. None of these fails while no sheet is live.
    /** The plain text of the whole work, in chapter mode too. */
    fullText?(): string;
    /** The number of words; anything but a text has none. */
    countWords?(text: unknown): number;
    /**
     * Brings words, characters and today's figures up to date. Call it after every change of the text: it counts only what
     * changed, and while the author types it waits for a pause.
     */
    stats?(): void;
    /** Calls `stats` after a delay (800 ms unless given); of several calls in a row only the last counts. */
    scheduleStats?(delay?: number): void;
    /** When the author last typed, in milliseconds. The input pipeline sets it, everything else only reads it. */
    lastKeystrokeTime?: number;
    /** Shows words, reading time, writing time and the daily goal. */
    openStatsDashboard?(): void;

    // The frame of the window
    /** Zoom of the interface and the sidebar. The zoom itself is the property `--kt-zoom` of the root element. */
    TintenkateLayout?: LayoutControls;
    /** Brings a lost ribbon back: leaves every view that hides it and unfolds its tools. */
    tintenkateRestoreRibbon?(): Promise<void>;
    /** True once the ribbon is being watched. */
    __tintenkateRibbonGuardInstalled?: boolean;

    // Test modes of the writing sheet, both off unless the author switched them on
    /** While enabled, insertions go through one editor transaction each. Ask `isEnabled` at every insertion. */
    TintenkateEditor2?: TestMode;
    /** While enabled, the sheet is one paper without page lines. Switching it on switches the test mode on, too. */
    TintenkatePaper2?: CleanPaper;

    /** The recommended order of the tools, for a new book or for a revision. */
    TintenkateRoadmap?: Roadmap;
  }
}

export interface LayoutControls {
  /** 0.9 to 1.8, in tenths. */
  setZoom(zoom: number): void;
  toggleSidebar(): void;
}

export interface TestMode {
  /** Whether it is on and the sheet is live. */
  isEnabled(): boolean;
  getState(): TestModeState;
  /** The new state, or false when it can't be switched now; the author has been told why. */
  setEnabled(on: boolean): TestModeState | false;
}

export interface TestModeState {
  /** The switch alone. */
  enabled: boolean;
  editorReady: boolean;
  engine: string;
  mode: 'test' | 'standard';
}

export interface CleanPaper {
  /** The switch alone. */
  isEnabled(): boolean;
  getState(): CleanPaperState;
  /** The new state, or false when it can't be switched now; the author has been told why. */
  setEnabled(on: boolean): CleanPaperState | false;
  /** Opens the page view. */
  openPreview(): Promise<void> | undefined;
}

export interface CleanPaperState {
  enabled: boolean;
  mode: 'druckseiten' | 'fortlaufend';
  editorReady: boolean;
  /** The pages that the page view has built. */
  pageCount: number;
}

export type WorkflowPath = 'new' | 'revision';

export interface Roadmap {
  /** Asks for the path. The keyboard goes to `focus`, else into the dialog. */
  openChooser(focus?: HTMLElement): void;
  openRoadmap(): void;
  /** Stores the path and brings every closed banner back. */
  setPath(path: WorkflowPath): void;
  /** Null until the author has chosen one. */
  getPath(): WorkflowPath | null;
}

/**
 * `tintenkate.dailyStats`: by UTC day (2025-02-01), the words at its first count and the seconds of writing. `carriedWords` stands there
 * only during a reload into another book: what was written today before it.
 */
export type DailyStats = Record<string, { startWords: number | null; activeSeconds: number; carriedWords?: number }>;

/** `tintenkate.kofferraum.` and the work's id, as JSON: text that was put aside, newest first. */
export interface ParkedText {
  id: string;
  text: string;
  wordCount: number;
  timestamp: number;
  dateStr: string;
  /** The lines, counted from 0, that go on in the paragraph of the one above, as verses do. Otherwise each is a paragraph. */
  verses?: number[];
}
