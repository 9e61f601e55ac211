import type { CopyKeeper } from '../lib/second-copy/catalogue';

/**
 * What the desktop program gives the page. In an ordinary browser none of these objects exists: ask for the object and
 * the member at the moment of the call (`window.desktopAPI?.showSaveDialog`) and take the page's own way without it.
 * Every request returns a promise that rejects with a German message which can be shown to the author as it is.
 */
export interface HostObjects {
  /** Files, native dialogs, the PDF of the book, and the window's keyboard focus. */
  desktopAPI: DesktopAPI;
  /** News of the set-up of the local language model, and printing. */
  desktopSetup: DesktopSetup;
  /** The chat proxy of development runs. */
  desktopAI: DesktopAI;
  /** Installs, starts, stops and signs in the local language-model server. */
  desktopOllama: DesktopOllama;
  /** Memory and disk figures of this machine. */
  desktopSystem: DesktopSystem;
  /** Speech synthesis on this machine. */
  desktopAudio: DesktopAudio;
  /** Dictation on this machine, without a network. */
  desktopDictation: DesktopDictation;
  /** Asks the page to save before the window closes. */
  tintenkateLifecycle: TintenkateLifecycle;
  /** Keeps the second copy of the stores in files. For the store helpers alone. */
  tintenkateCopy: CopyKeeper;
  /** The TrueType fonts of the program and of the author. */
  tintenkateFonts: TintenkateFonts;
  /** The maker's relay to online language models. */
  tintenkateGemini: TintenkateGemini;
}

declare global {
  interface Window extends Partial<HostObjects> {
    /** Starts dictating into the manuscript, or ends it. */
    toggleDictation?(): void;
    /** Resolves when the author isn't typing. The host awaits it before a box of its own; rooms import it from `lib/ui/`. */
    writingPause?(): Promise<void>;
  }
}

export interface DialogFilter {
  name: string;
  /** Without the point: `docx`, or `*` for every file. */
  extensions: string[];
}

export interface DialogOptions {
  title?: string;
  defaultPath?: string;
  filters?: DialogFilter[];
}

export interface OpenDialogResult {
  canceled: boolean;
  filePaths: string[];
}

export interface DesktopAPI {
  /** The path that the author chose, which may be written for 30 minutes from now on; null when cancelled. */
  showSaveDialog(options?: DialogOptions): Promise<string | null>;
  /** The files that the author chose; each may be read for 30 minutes from now on. */
  showOpenDialog(options?: DialogOptions): Promise<OpenDialogResult>;
  /** Replaces the file as a whole or leaves it untouched. Needs a path from `showSaveDialog`; at most 300 MiB. */
  writeFile(filePath: string, data: string | Uint8Array): Promise<true>;
  /** Begins a file of any size beside its target and gives its id. Needs a path from `showSaveDialog`. Rooms use `downloadFile`. */
  beginFile(filePath: string): Promise<number>;
  /** Adds bytes to a file that was begun. When that fails, the file is discarded. */
  appendFile(id: number, bytes: Uint8Array): Promise<true>;
  /** Puts the file in its target's place, in one step. */
  finishFile(id: number): Promise<true>;
  /** Takes away what was written so far; the target stays as it was. */
  discardFile(id: number): Promise<true>;
  /** The file as UTF-8 text. Needs a path from `showOpenDialog`; at most 100 MiB. */
  readFile(filePath: string): Promise<string>;
  /** Asks for a file name, then prints the page as it is now at the page size of its print styles. The path, or null when cancelled. */
  exportPdf(options: { defaultPath: string }): Promise<string | null>;
  /** The text of the welcome work's file, or null. */
  readStartseite(): Promise<string | null>;
  /** Gives the window and its page the keyboard focus again; false when that failed. */
  refocusWindow(): Promise<boolean>;
  /** Pastes the clipboard where the focus is, as Ctrl+V does; a page can't do that by itself. */
  pasteText(): Promise<void>;
}

export interface DesktopSetup {
  onStatus(callback: (payload: { msg: string }) => void): void;
  onProgress(callback: (payload: { pct: number; status: string }) => void): void;
  onFinished(callback: () => void): void;
  onError(callback: (payload: { error: string }) => void): void;
  /** The same as `exportPdf` of `desktopAPI`. */
  exportPdf(options: { defaultPath: string }): Promise<string | null>;
}

export interface DesktopAI {
  askChatGPT(model: string, prompt: string, systemPrompt?: string): Promise<string>;
}

/** What a request answers that reports its failure instead of rejecting. */
export type Failed = { ok: false; error: string };

export interface DesktopOllama {
  status(): Promise<{ installed: boolean; running: boolean }>;
  /** Reports its steps through the events of `desktopSetup`. `notice` is what the author must know although the run ended normally. */
  install(options?: {
    /** Also over one that works but is too old for a model. */ newest?: boolean;
  }): Promise<{ ok: true; notice?: string } | Failed>;
  start(): Promise<{ ok: true; alreadyRunning?: true } | Failed>;
  /** `ok` only when no server answers any more. */
  stop(): Promise<{ ok: true } | Failed>;
  /** Removes the unfinished file of a model's layer, which its failed download has left on a full disk. */
  forget(digest: string): Promise<{ ok: true } | Failed>;
  signin(): Promise<{ ok: true; alreadySignedIn?: true; user?: string } | Failed>;
}

/** Bytes. `disk` is the volume of the author's home folder, zero when no figure was found. */
export interface HardwareInfo {
  ram: { total: number; free: number };
  disk: { total: number; free: number };
}

export interface DesktopSystem {
  /** Never rejects for want of a figure. */
  getHardwareInfo(): Promise<HardwareInfo>;
}

export interface SpeechModelProgress {
  status: string;
  /** Absent while the engine itself is being installed or loaded. */
  pct?: number;
  message: string;
}

export type SpeechSynthesisResult = { ok: true; samplingRate: number; audio: Float32Array } | Failed;

export interface DesktopAudio {
  /** At most 2500 characters. The voice passes over everything but German letters. The first call may take minutes of download. */
  synthesizeText(text: string): Promise<SpeechSynthesisResult>;
  onProgress(callback: (payload: SpeechModelProgress) => void): void;
}

export interface DictationStatus {
  ok: true;
  model: string;
  label: string;
  cached: boolean;
  models: { key: string; label: string; cached: boolean }[];
}

export interface DictationProgress {
  message: string;
  pct?: number;
}

export interface DesktopDictation {
  status(model: string): Promise<DictationStatus>;
  prepare(model: string): Promise<{ ok: true } | Failed>;
  /** Mono, 16000 samples a second, a minute at most. Answers come in the order of the requests. */
  transcribe(audio: Float32Array, model: string): Promise<{ ok: true; text: string } | Failed>;
  onProgress(callback: (payload: DictationProgress) => void): void;
}

/** With `ends` everything is saved, and the author is asked about what would end. With "later" she writes on, and is asked nothing. */
export type CloseAnswer = boolean | { ends: string } | 'later';

export interface TintenkateLifecycle {
  /** Called whenever the window wants to close. Only a callback that resolves exactly true lets it close without asking the author. */
  onPrepareClose(callback: () => Promise<CloseAnswer> | CloseAnswer): void;
}

/** `projekt`: a font that ships with the program; `eigene`: one from the author's own font folder. */
export type FontSource = 'projekt' | 'eigene';

export interface FontFileEntry {
  source: FontSource;
  filename: string;
}

export interface TintenkateFonts {
  list(): Promise<FontFileEntry[]>;
  /** The font file as Base64 text. */
  read(source: FontSource, filename: string): Promise<string>;
  /** Opens the author's font folder in the file manager and creates it when it is missing. */
  openFolder(): Promise<true>;
}

/** The relay's figures for one month. Amounts are whole millionths of a euro. */
export interface RelayBudget {
  currency: 'EUR';
  estimate: true;
  month: string;
  /** When the budget is renewed, as a date that parses. */
  resetAt: string;
  /** The operator's limit for all authors together is reached. */
  globalBlocked: boolean;
  paused: boolean;
  limitMicros: number;
  spentMicros: number;
  /** Held by requests that are running or not yet settled. */
  reservedMicros: number;
  remainingMicros: number;
  requests: number;
  inputTokens: number;
  outputTokens: number;
  thinkingTokens: number;
  /** The estimated part of `spentMicros` from before requests were counted. */
  legacyMicros: number;
}

export interface TintenkateGemini {
  /** The host name that texts would go to; null in a build without a relay, where the other members reject. Sends nothing. */
  domain(): Promise<string | null>;
  /** The relay's catalogue as it came, unchecked. */
  models(): Promise<unknown>;
  budget(): Promise<RelayBudget>;
  /** Sends the texts without asking the author; at most 120,000 bytes. */
  generate(model: string, prompt: string, systemPrompt?: string): Promise<string>;
}
