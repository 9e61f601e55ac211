/** Documents in, books out: import, exports and print. */
declare global {
  interface Window {
    // Import.

    /** Opens a file of any kind that the program reads as a new work. Tells the author how it went; resolves then and never rejects. */
    handleUniversalImport?: (file: File | null | undefined) => Promise<void>;
    /** Cuts HTML along its blocks into pages of about 300 words. Never empty. */
    splitHtmlIntoPageChunks?: (html: string) => StartPages;
    /** Makes paragraphs of plain text, in pages of about `targetWords` (280). Never empty. */
    splitPlainTextIntoPageChunks?: (text: string, targetWords?: number) => StartPages;
    /** True while an import stores and loads its work. Whatever would check or lay out the text on its own waits. */
    __tintenkateBulkImportReflow?: boolean;
    /** A notice, or with `cancelText` a question, that leaves the keyboard with the window. True when confirmed. */
    tintenkateLargeManuscriptDialog?: (options: {
      title: string;
      message: string;
      okText?: string;
      cancelText?: string;
    }) => Promise<boolean>;
    /** Gives the keyboard back to the window and the writing sheet after a long load. */
    tintenkateRefocusEditorAfterLoad?: () => void;
    /** What the author can do with the writing sheet right now; for the console and for tests. */
    TintenkateImportEditorStatus?: () => ImportEditorStatus;

    // Exports and print, each the whole saved book. They show at their menu entry that they run, tell the author how it went, resolve
    // then and never reject. A second call meanwhile does nothing.

    exportDocx?: () => Promise<void>;
    exportEpub?: () => Promise<void>;
    /** Asks for format, font and margins first. */
    exportPdf?: (options?: PdfExportOptions) => Promise<void>;
    /** Standard manuscript pages of 30 lines with 60 characters. */
    exportNormseiten?: () => Promise<void>;
    /** The manuscript and everything that was planned and noted for it as one archive. */
    exportProjectZip?: () => Promise<void>;
    printBook?: () => Promise<void>;
    /** Copies the laid-out pages into `#tintenkatePrintRoot`, the only thing that is printed while it exists; null without pages to copy. */
    prepareTintenkatePrintRoot?: () => HTMLElement | null;
    /** Removes it again. */
    cleanupTintenkatePrintRoot?: () => void;
  }
}

/** The plain text of a file of any kind that the program reads. Changes nothing; rejects with a sentence for the author. */
export const readPlainText = async (file: File): Promise<string> => (await import('./import/plain-text')).plainTextOf(file);

/** The HTML of an imported text, page by page; never empty. */
export type StartPages = string[];

export interface ImportEditorStatus {
  werkId: string;
  editorVorhanden: boolean;
  editorMitSchreibblattVerbunden: boolean;
  editorEditierbar: boolean;
  schreibmodusAktiv: boolean;
  fortschrittsdialogSichtbar: boolean;
}

export interface PdfExportOptions {
  /** The inner margin becomes the one that the number of pages asks for, unless the author types another. */
  gutterFollowsPages?: boolean;
}
