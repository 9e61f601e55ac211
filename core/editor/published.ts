import type { closeHistory } from 'prosemirror-history';
import type { DOMParser, DOMSerializer, Fragment, MarkType, Node, Schema, Slice } from 'prosemirror-model';
import type { AllSelection, EditorState, NodeSelection, Plugin, PluginKey, Selection, TextSelection } from 'prosemirror-state';
import type { Decoration, DecorationSet, EditorView } from 'prosemirror-view';

export type { Mark, MarkType, Node as SheetNode, NodeType, Schema } from 'prosemirror-model';
export type { EditorState, Transaction } from 'prosemirror-state';
export type { EditorView } from 'prosemirror-view';
export type { ImageLayout } from '../model/published';
export { chapterLevel } from './chapters';
export { hasPushed } from './document/block-layout';
export { drawSigns, signFont } from './formatting/lists';
export { type Look, lookAt, marksAhead, setInLook } from './formatting/look';
export { frontNode, titlePagesEnd } from './formatting/main-text';
export { runningTextSize } from './formatting/text-size';
export { drawInitials, sizeAroundInitial } from './initials/initial-size';
export { initialLetters } from './initials/initials';
export { whyNoRoom } from './input/picture-room';
export { endsChapter } from './input/placing';
export { inBookQuotes } from './input/quotes';
export { backOnLine } from './input/raised';
export { typeText } from './input/typing';
export { takeCaret } from './sheet/caret';
export { drawMarks } from './sheet/drawn-marks';
export { caretToKeep, goBelowHeading, goBelowPicture, titleReached } from './sheet/first-words';
export { installPlaceKeeping, isCaretSeen, keepingPlace, scrollWindowBy, sheetIsBack, showEndOf } from './sheet/in-view';
export { asUndoStep, holdSheet, liveEditor } from './sheet/live-tools';
export { isShownPassage, markAsShown } from './sheet/shown-passage';
export { lineWidth } from './sheet/tab-columns';
export { listenToUndo } from './sheet/undo-listener';
export { forgetUndoSteps, keepUndoSteps, resumeUndoSteps } from './sheet/undo-steps';

declare global {
  interface Window {
    /** The writing sheet. Every member answers false, null or an empty list while no sheet is live. */
    EditorBridge?: EditorBridge;
    /** The same object as `EditorBridge`. */
    tintenkatePm?: EditorBridge;
    /** What other rooms build their own transactions with. */
    EditorKit?: EditorKit;
    /** Whether new chapters of the active work get a decorative initial by themselves. */
    TintenkateKapitelinitialen?: ChapterInitialSwitch;
    /** The decorative initial as an action, for the button and for the console. */
    TintenkateSchmuckinitialeV2?: ManualInitial;
    /** Tells where the switch for automatic initials stands in the ribbon. */
    TintenkateAutoInitialenPosition?: () => { gefunden: boolean; beiDatumUndZeichen: boolean; text: string | null };
  }
}

/** A word to mark. `correct` (alternatives joined by "|") and `reason` serve spelling hints only. */
export interface DiagnosticItem {
  word: string;
  correct?: string;
  reason?: string;
}

export type DiagnosticKind = 'repetition' | 'spelling';

/** A chapter's place in the document. Ranges touch each other and cover the whole document. */
export interface ChapterRange {
  index: number;
  /** The position directly before the chapter's first top-level block. */
  from: number;
  to: number;
}

export interface ChapterEntry {
  title: string;
  headingTag: string;
  wordCount: number;
}

/**
 * The HTML of one top-level block. The object stays the same one while its block is unchanged, so whatever is worked
 * out from it can be kept in a `WeakMap` under it.
 */
export interface SheetBlock {
  readonly html: string;
}

/** Attributes of paragraphs and headings. The table-of-contents ones and `textbox` exist on paragraphs only. */
export interface BlockLayout {
  textAlign: string | null;
  lineHeight: string | null;
  keepWithNext: boolean;
  pageBreakBefore: boolean;
  firstLineIndentMm: number | null;
  widowOrphan: boolean | null;
  frontMatterGapMm: number | null;
  titleLine: boolean;
  tocRole: 'title' | 'entry' | null;
  tocId: string | null;
  tocLevel: 1 | 2 | 3 | null;
  textbox: boolean;
}

export interface InsertOptions {
  /** Insert here instead of at the selection; brought into the document when it lies outside. */
  position?: number;
  /** False leaves the focus where it is. */
  focus?: boolean;
}

/** The word finder's gap, and where the ghostwriter's proposal goes. */
export type HeldPlaceName = 'gap' | 'proposal';

export interface HeldPlace {
  from: number;
  to: number;
  /** Of the element that is drawn around the text. */
  attributes: Record<string, string>;
  /** Called when it is no longer held: released, given way to another, changed by the author, or gone with its sheet. */
  onEnd(): void;
}

/** A passage of a paragraph, in positions from its start on, and the attributes of the element that is drawn around it. */
export interface TextMark {
  from: number;
  to: number;
  attributes: Record<string, string>;
}

export type MarksIn = (paragraph: Node) => readonly TextMark[];

/** The live sheet. It lasts until the next mount; ask `EditorBridge.getEditor()` at every use. */
export interface EditorFacade {
  /** Its `dom` is the element `.page-editor`, whose children are the top-level blocks. */
  readonly view: EditorView;
  /** Always the current state. `state.doc` and every unchanged top-level node in it keep their identity. */
  readonly state: EditorState;
  readonly commands: EditorCommands;
  readonly isEmpty: boolean;
  readonly _schema: Schema;
  /** Queues commands, `run` performs them in order. */
  chain(): EditorChain;
  /** The whole text as HTML, one top-level element per block. Only blocks changed since the last call are written anew. */
  getHTML(): string;
  /** The same text block by block, for readers that keep what they worked out from unchanged blocks. */
  getBlocks(): readonly SheetBlock[];
  /** The plain text, blocks separated by two line feeds, a line break being one. */
  getText(): string;
  setEditable(editable: boolean): void;
  destroy(): void;
  /** Reads HTML into a document of the sheet's schema; insert its `content` by a transaction of your own. */
  _parseHtml(html: string): Node;
  _docToHtml(doc: Node): string;
  /** Gives all paragraphs and headings these attributes in one undo step. False unless everything is selected or `force` is set. */
  _formatAllBlocks(attributes: Partial<BlockLayout>, force?: boolean): boolean;
  /** Marks a stretch of text, or none, while a tool waits for something. Document, undo history and saves know nothing of it. */
  holdPlace(place: HeldPlace | null, name?: HeldPlaceName): void;
  /** Where that stretch is now. */
  heldPlace(name?: HeldPlaceName): HeldPlace | null;
  setDiagnosticHighlights(kind: DiagnosticKind, items: readonly DiagnosticItem[], roots?: readonly Element[] | null): boolean;
  removeDiagnosticWord(kind: DiagnosticKind, word: string): boolean;
  replaceDiagnosticWord(word: string, text: string): boolean;
  replaceDiagnosticMark(mark: Element, text: string): boolean;
}

/** Unless said otherwise a command answers whether it applied. */
export interface EditorCommands {
  /** Focuses the sheet; "start" and "end" put the caret there. */
  focus(position?: 'start' | 'end' | null): true;
  /** Replaces the whole text and forgets the undo history. `emit` false sends no change notice. */
  setContent(html: string, emit?: boolean): true;
  clearContent(emit?: boolean): true;
  /** Adds blocks at the end in one undoable step. */
  appendHtml(html: string): true;
  toggleBold(): boolean;
  toggleItalic(): boolean;
  toggleUnderline(): boolean;
  toggleStrike(): boolean;
  setParagraph(): boolean;
  setHeading(options?: { level?: number }): boolean;
  toggleHeading(options?: { level?: number }): boolean;
  toggleBlockquote(): boolean;
  toggleBulletList(): boolean;
  toggleOrderedList(): boolean;
  setTextAlign(align?: string | null): boolean;
  setTextColor(color?: string | null): boolean;
  setHighlight(color?: string | null): boolean;
  setFontFamily(family?: string | null): boolean;
  setFontSize(size?: string | number | null): boolean;
  _applyAttrMark(type: MarkType | undefined, attributes: Record<string, unknown>, clear?: boolean): boolean;
  _activeRange(): { from: number; to: number; empty: boolean };
  undo(): boolean;
  redo(): boolean;
  canUndo(): boolean;
  canRedo(): boolean;
}

export interface EditorChain {
  focus(position?: 'start' | 'end' | null): EditorChain;
  toggleBold(): EditorChain;
  toggleItalic(): EditorChain;
  toggleUnderline(): EditorChain;
  setParagraph(): EditorChain;
  setHeading(options?: { level?: number }): EditorChain;
  setTextAlign(align?: string | null): EditorChain;
  run(): true;
}

/** An editor to read from or to act on; without one the live sheet is meant. */
export type EditorLike = Pick<EditorFacade, 'state'> & Partial<Pick<EditorFacade, 'view' | 'commands'>>;

export interface EditorBridge {
  /** Empties `stack`, builds the one sheet in it and answers its editor element, or null when it could not start. */
  mountContinuousEditor(stack: Element | null | undefined, html: string, options?: Pick<SheetOptions, 'onChange'>): HTMLElement | null;
  /** The live sheet, or null when none is mounted or its element has left the page. */
  getEditor(): EditorFacade | null;
  /** Inserts HTML in one step, in the look of its place; its first and last paragraph join the text there. Refuses markup with initials. */
  insertHtmlAtSelection(html: string, options?: InsertOptions): boolean;
  /** Gives the paragraph at the caret, or the first one below the heading at the caret, its decorative initial. */
  applyDropCapAtCursor(): boolean;
  insertTextAtSelection(text: string, options?: InsertOptions): boolean;
  deleteSelectedText(): boolean;
  /** Marks words for the live analysis, within `roots` or in the whole text. Replaces the earlier marks of that kind. */
  setDiagnosticHighlights(kind: DiagnosticKind, items: readonly DiagnosticItem[], roots?: readonly Element[] | null): boolean;
  removeDiagnosticWord(kind: DiagnosticKind, word: string): boolean;
  /** Replaces the first occurrence in the text. */
  replaceDiagnosticWord(word: string, text: string): boolean;
  /** Replaces the word under a drawn mark, unless it has changed since. */
  replaceDiagnosticMark(mark: Element, text: string): boolean;
  /** The sheet's editable element, also of a plain sheet. */
  getElement(): HTMLElement | null;
  getHTML(): string;
  setContent(html: string): boolean;
  /** Focuses the sheet with the caret at its end, unless "start" or null says otherwise. */
  focus(position?: 'start' | 'end' | null): boolean;
  destroy(): void;
  /** Titles and word counts; the same list object while the text is unchanged. */
  getChaptersCompat(editor?: EditorLike | null): readonly ChapterEntry[];
  /** "1", "1.15", "1.25", "1.5", "1.75" or "2" for the selected paragraphs, or for all of them. */
  setLineHeight(value: string | number, wholeDocument?: boolean): boolean;
  appendChapter(ignored?: unknown, title?: string): boolean;
  duplicateChapterByIndex(editor: EditorLike | null | undefined, index: number): boolean;
  /** Range i is the chapter i of the manuscript model. */
  findChapterRanges(editor?: EditorLike | null): ChapterRange[];
  /** Swaps a chapter with the one before it (negative direction) or after it. */
  moveChapterByIndex(editor: EditorLike | null | undefined, index: number, direction?: number): boolean;
  deleteChapterByIndex(editor: EditorLike | null | undefined, index: number): boolean;
  /** Runs a ribbon command by its name, for example "justifyCenter"; false for a name that the sheet does not know. */
  ribbonCommand(command: string, value?: unknown): boolean;
  /** "p", "blockquote" or "h1" to "h6". */
  applyBlockFormatPm(tag?: string): boolean;
  setTextAlignPm(align?: string | null): boolean;
  setTextColor(color?: string | null): boolean;
  setHighlight(color?: string | null): boolean;
  setFontFamily(family?: string | null): boolean;
  setFontSize(size?: string | number | null): boolean;
  /** Console aid: applies the given styles and reports what happened. */
  debugStyle(options?: { color?: string; highlight?: string; family?: string; size?: string | number }): Record<string, unknown>;
  /** Does nothing: the editor state keeps the selection. */
  saveSelection(): false;
  restoreSelection(): false;
  /** Takes over a selection that the author has just made, before a ribbon control acts on it. */
  syncSelectionFromDOM(): boolean;
  applyMark(name: string): boolean;
  setBlock(type: string, level?: number): boolean;
  exec(command: string, value?: unknown): boolean;
  isFallbackBridge(): boolean;
  version: string;
  /** The schema of the latest sheet, also after it has gone. */
  getSchema(): Schema | null;
  isPmActive(): boolean;
}

export interface EditorKit {
  EditorState: typeof EditorState;
  EditorView: typeof EditorView;
  Selection: typeof Selection;
  TextSelection: typeof TextSelection;
  AllSelection: typeof AllSelection;
  NodeSelection: typeof NodeSelection;
  Fragment: typeof Fragment;
  Slice: typeof Slice;
  DOMParser: typeof DOMParser;
  DOMSerializer: typeof DOMSerializer;
  Plugin: typeof Plugin;
  PluginKey: typeof PluginKey;
  Decoration: typeof Decoration;
  DecorationSet: typeof DecorationSet;
  /** Makes a transaction begin an undo step of its own: `dispatch(closeHistory(tr))`. */
  closeHistory: typeof closeHistory;
  buildSchema(): Schema;
  /** Builds a sheet on an element. Only `mountContinuousEditor` does this for the page's own sheet. */
  createPmEditor(options: SheetOptions): EditorFacade;
}

export interface SheetOptions {
  /** Becomes the editing surface itself. */
  element: HTMLElement;
  content: string;
  editable?: boolean;
  /** Called once per pause after changes, and at once after a replacement of the whole text. */
  onChange?: (change: { editor: EditorFacade }) => void;
}

export interface ChapterInitialSwitch {
  version: 1;
  automaticEnabled(): boolean;
  setAutomaticEnabled(on: boolean): boolean;
  refresh(): void;
  status(): { workId: string; automaticEnabled: boolean; buttonPresent: boolean };
}

export interface ManualInitial {
  apply(): boolean;
  status(): Record<string, unknown>;
}
