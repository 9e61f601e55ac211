import type { DialogOptions, OpenDialogResult } from '../published';
import type { PageChannel } from './page-channel';

/** The one window of the studio, whatever kind of window it is. */
export interface StudioWindow {
  /** Stands for the window's page in path grants and save requests. */
  readonly id: number;
  readonly exists: boolean;
  /** Whether the page has not yet come to answer the author's last wish to close. */
  readonly hangs: boolean;
  /** Settles when the window has closed, in whatever way. */
  readonly gone: Promise<void>;
  /** Restores the window when it is minimised and gives it and its page the keyboard. */
  focus(): Promise<void>;
  /** Does what Ctrl+V does. */
  paste(): Promise<void>;
  /** Sends an event into the page; rejects when there is no page to hear it. */
  push(event: string, payload?: unknown): Promise<void>;
  /** The page as it is now, as a PDF at the page size of its print styles. */
  printPdf(): AsyncIterable<Uint8Array>;
  /** Closes the window without asking anybody. */
  close(): void;
  /** The chosen path, or null when cancelled. */
  saveDialog(options: DialogOptions): Promise<string | null>;
  openDialog(options: DialogOptions): Promise<OpenDialogResult>;
  /** A warning with two buttons; true only when `risky` was pressed. `safe` is the default and the answer of a dismissed box. */
  warn(box: Warning): Promise<boolean>;
  /** A warning with its one button. */
  tell(box: Notice): Promise<void>;
  /** Shows in the taskbar how far a download is, from 0 to 1; null takes that away. */
  showProgress(fraction: number | null): void;
}

export interface Notice {
  title: string;
  message: string;
  detail: string;
  /** The button that changes nothing. */
  safe: string;
}

export interface Warning extends Notice {
  risky: string;
  /** A question that comes later than the click that caused it. It waits for a pause in the author's typing. */
  isOffer?: true;
}

export interface PageRequest {
  name: string;
  args: unknown[];
  /** Whether it comes from the main frame of the program's own page. */
  trusted: boolean;
}

export interface WindowOptions<Data> {
  title: string;
  /** Holds the page, `index.html`. */
  programFolder: string;
  /** Where the window keeps what the page stores. */
  profileFolder: string;
  size: { width: number; height: number };
  /**
   * Runs in the page before its own scripts and gives it what the host offers. It travels there as text, so it uses
   * nothing but its arguments.
   */
  bridge: (channel: PageChannel, data: Data) => void;
  bridgeData: Data;
  /** Answers a request of the page; the message of a failure reaches the page. */
  answer(request: PageRequest): Promise<unknown>;
  /** The author wants to close the window. It stays open until `close` is called. */
  closeRequested(): void;
  /** The program's page has been loaded, for the first time or again. */
  loaded(): void;
}
