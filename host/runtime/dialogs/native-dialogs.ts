import type { DialogOptions } from '../../published';
import type { Notice, Warning } from '../window';
import { kdialog, zenity } from './linux';
import { macos } from './macos';
import { windows } from './windows';

/** The system's own dialogs. `parent` is the system's id of the window that they belong to, where one is known. */
export interface NativeDialogs {
  /** The chosen path as it was typed, or null when cancelled. An existing file is chosen only after a question. */
  save(options: DialogOptions, parent: string | null): Promise<string | null>;
  open(options: DialogOptions, parent: string | null): Promise<string | null>;
  warn(box: Warning, parent: string | null): Promise<boolean>;
  tell(box: Notice, parent: string | null): Promise<unknown>;
}

/** Finds the dialogs of this system; rejects with one German sentence where there are none. */
export async function nativeDialogs(): Promise<NativeDialogs> {
  if (process.platform === 'darwin') return macos;
  if (process.platform === 'win32') return windows;
  const tools = [zenity, kdialog];
  if (/kde/i.test(process.env.XDG_CURRENT_DESKTOP ?? '')) tools.reverse();
  for (const tool of tools) if (await tool.exists()) return tool;
  throw new Error('Für Dateidialoge und Rückfragen bitte „zenity“ oder „kdialog“ installieren.');
}
