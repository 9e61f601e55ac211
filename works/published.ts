import type { ManuscriptBlock, ManuscriptModel, ManuscriptSection } from '../core/model/published';
import type { Orientation, PageFormat } from '../frame/published';
import type { ChapterSubplotMap, CodexData, ResearchFile, ResearchItem, Storycard, Subplot, TimelineEvent } from '../planning/published';
import type { CommentRecord, FeedbackRecord, SnapshotRecord } from '../review/published';
import type { DoctorCore } from './doctor/install';
import type { Pages } from './page-copies';

export { projectFile, readProjectFile } from './backup/bundle-file';
export { nameOfKey } from './doctor/keys';
export {
  findWork,
  getWorkTitleAndAuthor,
  nameBesideOthers,
  openTitle,
  openWork,
  requireOpenWork,
  titleInBook,
  untitled,
} from './library/library';

/** The author's works: which one is open, what the sheet holds of it, saving, loading, recovery, chapter mode and backups. */
declare global {
  interface Window {
    /** What the sheet holds, and who may change works right now. Everything that reads, saves or replaces the sheet asks it. */
    TintenkateSession?: TintenkateSession;

    // Saving and loading.

    /**
     * Saves the open manuscript. Takes the text at once; true only when the store has confirmed it, false when anything was refused
     * or failed, and then the text stays in the sheet. Never rejects. What could lose text waits for true.
     */
    saveLocal?: (options?: SaveOptions) => Promise<boolean>;
    /** The same for the author's own command: updates the library entry too and, unless told otherwise, shows the outcome. */
    smartSave?: (showFeedback?: boolean) => Promise<boolean>;
    /** How many saves have not settled yet. */
    saveJobsOutstanding?: () => number;
    /** Shows the banner that saving has failed; the next successful save takes it away. */
    saveErrorNotice?: (message: string) => void;
    clearSaveErrorNotice?: () => void;
    /**
     * Loads the active work into the sheet; a second load waits for the first. Rejects when that is not safely possible, and then the
     * sheet and the manuscript model are what they were.
     */
    loadLocal?: (options?: LoadOptions) => Promise<void>;
    /**
     * Puts the caret of the open work back to where the author last was, for a sheet that was built anew. False without such a place; the
     * caret then stands below the title.
     */
    returnToPosition?: (workId: string) => boolean;
    /** Asks for a recovery copy soon after input. `long` for manuscripts where taking it costs time. */
    scheduleRecoveryCheckpoint?: (long?: boolean) => void;

    // The library. It is read anew at every call.

    /** "default" when no work is stored as the active one. */
    getActiveWorkId?: () => string;
    /** Makes a work the active one, without loading it. Needs the session's lock. */
    setActiveWorkId?: (id: string) => void;
    /** All works, the last changed first; an empty list when the library can't be read. */
    loadAllWorks?: () => WorkRecord[];
    /** Stores the library, after putting an unreadable one aside, and draws its panel. Throws when the store refuses. */
    saveAllWorks?: (works: WorkRecord[]) => void;
    /**
     * Saves the open work and opens another one; calls wait for each other. True when the work is open, false when the present one
     * stayed. `skipSave` is for a sheet whose text is no longer wanted. `onOpened` runs instead of the return to the last position.
     * Takes the session's lock itself, like `applyRestoreDirect`: never call either while you hold it.
     */
    openWorkById?: (id: string, skipSave?: boolean, onOpened?: (() => void) | null) => Promise<boolean>;
    /** Opens the dialog for a new work. */
    createNewWork?: () => void;
    /** Draws the library panel. */
    renderWorksList?: () => void;
    /** Brings the open work's library entry up to date. Does nothing while the sheet does not hold that work. */
    syncCurrentEditorToActiveWork?: () => void;

    // Chapter mode and undo.

    /** While it is active the sheet holds one section, and only the manuscript model holds the whole book. */
    TintenkateChapterMode?: ChapterMode;
    /** One step back in the sheet. With a live editor the answer is whether there was one. */
    undo?: () => boolean | undefined;
    redo?: () => boolean | undefined;
    /** Keeps a step of a sheet without editor; does nothing with one, which keeps its own history. */
    captureHistorySnapshot?: () => void;
    scheduleHistorySnapshot?: (delay?: number) => void;
    /** Shows whether there is something to undo or redo. */
    updateUndoRedoButtons?: () => void;

    // Backups.

    /** Saves, then resolves with everything that belongs to the active work. Rejects when anything of it can't be saved or read. */
    buildFullBackupBundle?: () => Promise<ProjectBundle>;
    /** What a project file lacks because it would have been too large, as a sentence for the author; empty when it is complete. */
    missingInProject?: (project: { data: { missing?: unknown } }) => string;
    /** Writes a project back, as a new work or over the active one, and reloads the window. False when it was refused; then nothing has changed. */
    applyRestoreDirect?: (bundle: ProjectBundle, asNewWork?: boolean) => Promise<boolean>;
    /** Writes a work (the active one) to a project file of the author's choice. */
    saveWorkAsFile?: (id?: string) => Promise<void>;
    openBackupSyncDirect?: (tab?: BackupTab) => void;
    /** Shows what the stores hold, finds repeated passages, and makes room after saving to a file. */
    openStorageDoctor?: () => Promise<void>;

    // For the console and for tests.

    /** The storage doctor's operations. They ask nothing and save no file first. */
    SpeicherDoktor?: DoctorCore;
    TintenkateStabilitaet?: { status(): SaveStatus; lastStall(): StallRecord | null; save(): Promise<boolean> };
    TintenkateRecovery?: {
      status(): { lastCheckpointAt: number; lastError: string | null; waitingForCheckpoint: boolean };
      /** The copy of a work (the open one) that is newer than its manuscript and says something else; its next opening asks about it. */
      check(workId?: string, model?: ManuscriptModel | null): Promise<RecoveryCheckpoint | null>;
      snapshot(): Promise<boolean>;
    };
    TintenkateWerkwechselDiagnose?: () => SwitchStatus;
  }

  interface WindowEventMap {
    /** Another work is active and loaded. Whoever keeps something about a work in memory reads it anew. */
    'tintenkate:work-changed': CustomEvent<{ workId: string }>;
    /** The store has confirmed the open work's text. */
    'tintenkate:saved': Event;
  }
}

/**
 * - `none`: nothing was loaded yet; the sheet shows a placeholder.
 * - `loading`: the sheet still shows what was there before.
 * - `live`: the editor holds the text of `workId`.
 * - `plain`: editable elements without an editor hold it.
 * - `failed`: the sheet shows a notice instead of text.
 */
export type SheetPhase = 'none' | 'loading' | 'live' | 'plain' | 'failed';

export type LockHolder = 'switch' | 'restore' | 'import' | 'welcome' | 'first-work' | 'delete';

/** Only its holder has it. Pass it on to what must still work meanwhile: `saveLocal({ lock })`. */
export interface SessionLock {
  readonly holder: LockHolder;
  /** Belongs in a `finally`. Calling it again does nothing. */
  release(): void;
}

/**
 * The one owner of what the sheet holds and of the lock under which works are switched, restored, imported and deleted. While the
 * lock is held the sheet is read-only, saves without it answer false in silence and timers let their turn pass.
 */
export interface TintenkateSession {
  readonly phase: SheetPhase;
  /** The work whose text the sheet holds; null unless the phase is `live` or `plain`. */
  readonly workId: string | null;
  readonly lockedBy: LockHolder | null;
  /**
   * Whether the sheet's text may be taken for the active work: the sheet holds it, and nobody holds the lock but the caller.
   * Ask right before reading the sheet, in the same turn. False: take nothing.
   */
  mayCapture(lock?: SessionLock): boolean;
  /** Resolves with the lock once every earlier holder has released it. Take it before the first write, and never twice. */
  acquire(holder: LockHolder): Promise<SessionLock>;
  /** Resolves when nobody holds the lock or waits for it. */
  whenFree(): Promise<void>;
  /** To be told by whoever has rebuilt the sheet from editable elements: the phase becomes `plain`. */
  rebuilt(): void;
  /** Calls back after every change of phase, work or lock holder. The result ends that. */
  onChange(listener: (session: TintenkateSession) => void): () => void;
}

export interface SaveOptions {
  /** Writes again although nothing has changed, in chapter mode also the copy of the whole book. */
  fullMirror?: boolean;
  /** The lock, when the caller holds it. */
  lock?: SessionLock;
}

export interface LoadOptions {
  /** The HTML from which a work without a stored manuscript is built, ahead of every stored copy. */
  pages?: readonly string[];
}

export interface ChapterMode {
  /** Whether it is on for the work that is active now. */
  isActive(): boolean;
  /** The id of the mounted section's first block. */
  activeKey(): string | null;
  /** The stored blocks that the sheet stands for. After a new heading or much writing these are more than one section. */
  mountedBlocks(): readonly ManuscriptBlock[] | null;
  /** The book's sections, also while chapter mode is off. */
  chapters(): readonly ManuscriptSection[];
  /** Decides at a load what to mount: the HTML of one section, or null for the whole book. The mode itself stays as it was. */
  prepareStartup(workId: string): string | null;
  /** Takes over what `prepareStartup` chose last. The load calls it in the same turn as the mount, never after a failed one. */
  commitStartup(workId: string): void;
  /** Writes exactly the sheet's present HTML into the manuscript. Throws, and changes nothing, when it can't be placed safely. */
  syncHtml(html: string): ManuscriptModel;
  /** Writes the mounted section into the manuscript. Throws when it can't be reached. */
  flush(): true;
  /**
   * Saves, then mounts one section by its key, its position or its entry in a list that may be older than the latest edits, with the
   * caret at its first line; without one the section with the caret, which stays where it is. The mounted one keeps its undo history.
   * False when it could not be shown.
   */
  enter(which?: string | number | ManuscriptSection, options?: { skipSave?: boolean; lock?: SessionLock }): Promise<boolean>;
  /** Saves, then mounts the whole book. True when chapter mode is off afterwards; false when the author or a failure kept it on. */
  leave(options?: { skipSave?: boolean; lock?: SessionLock }): Promise<boolean>;
  /** Brings menu, banner and the body's class up to date. */
  refresh(): void;
}

/** `draft` also when a work has none. */
export type WorkStatus = 'draft' | 'revision' | 'review' | 'done' | 'idea';

/** An entry of the library, `tintenkate.works`. Compare ids as text. */
export interface WorkRecord {
  id: string;
  /** The name in the library. The book's title is `titleInBook`. */
  title: string;
  /** The title of the book that was restored, or came back as a file, as this work. */
  copyOf?: string;
  author?: string;
  genre: string;
  /** Words. */
  goal: number;
  /** The key of a picture in the indexed store, a picture as data URL, or the path of one that ships with the program. */
  coverImage?: string | null;
  /** Milliseconds since 1970, as all times here. */
  createdAt: number;
  updatedAt: number;
  wordCount?: number;
  pageSize: PageFormat;
  orientation: Orientation;
  status?: WorkStatus;
  /** The first text of a work that has no stored manuscript yet, as HTML. */
  pages?: string[];
}

/** A work as it came from outside, under `work_data_` and its id. Its text never changes; a stored manuscript wins over it. */
export interface WorkDataRecord extends WorkRecord {
  pages: string[];
  /** Its text came from the author's own project file. */
  isRestored?: true;
}

/** The contents of a `.tintenkate` file. From outside it is foreign input: check every member before you use it. */
export interface ProjectBundle {
  app: 'Die Tintenkate';
  version: '2.0';
  /** ISO 8601. */
  exportedAt: string;
  note?: string;
  work: Pick<WorkRecord, 'id' | 'title' | 'genre' | 'goal' | 'pageSize' | 'orientation' | 'author' | 'coverImage'>;
  data: ProjectData;
  libraryEntry?: WorkRecord;
}

export interface ProjectData {
  /** HTML; written as one text, whatever it is here. */
  pages: Pages;
  /** Empty when the work has none. */
  codex: Partial<CodexData>;
  subplots: Subplot[];
  chapSubplots: ChapterSubplotMap;
  storycards: Storycard[];
  timeline: TimelineEvent[];
  testleser: FeedbackRecord[];
  research: PackedItem[];
  comments: CommentRecord[];
  snapshots: SnapshotRecord[];
  /** Names what was left out because the file would have been too large to be read again. */
  missing?: string[];
  /** One for every further line of `workKeys` that names a member; older files lack them. */
  [further: string]: unknown;
}

/** All of it but the text. */
export type ProjectRecords = { [Member in keyof ProjectData as Member extends 'pages' ? never : Member]: ProjectData[Member] };

/** A research item as it stands in a project file: `content` is the whole file as a data address. Older files have none. */
export type PackedItem = Exclude<ResearchItem, ResearchFile> | PackedFile;
export type PackedFile = Omit<ResearchFile, 'blob'> & { content?: string };

/** A copy of the sheet between two saves, offered at the next start when it is newer than the stored manuscript. */
export interface RecoveryCheckpoint {
  version: 2;
  workId: string;
  capturedAt: number;
  /** The manuscript's, when the copy was taken. Copies of earlier versions have none. */
  revision?: number;
  pages: string[];
}

/** A small copy that is written in one go with the save, for books of at most 180000 characters. */
export interface RecoveryMirror {
  version: 1;
  savedAt: number;
  pages: string[];
}

export type BackupTab = 'export' | 'restore' | 'vault' | 'sync';

export interface SaveStatus {
  attempts: number;
  completed: number;
  failures: number;
  pending: number;
  lastSaveMs: number;
  lastSaveAt: number;
  lastError: string | null;
  slowOperations: { name: string; ms: number; at: number }[];
}

/** The last time the window stood still for seconds. */
export interface StallRecord {
  at: string;
  durationMs: number;
  savePending: number;
  jsHeapMB: number | null;
}

export interface SwitchStatus {
  busy: boolean;
  attempts: number;
  successful: number;
  unsuccessful: number;
  lastDurationMs: number;
  longestDurationMs: number;
  lastTarget: string | null;
  lastError: string | null;
}
