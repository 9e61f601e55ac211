import { downloadFile } from '../../lib/ui/download';
import { largestProject } from './bundle-file';

export interface FileHandle {
  name?: string;
  createWritable(): Promise<{ write(file: Blob): Promise<void>; close(): Promise<void> }>;
}

type SavePicker = (options: {
  suggestedName: string;
  types: { description: string; accept: Record<string, string[]> }[];
}) => Promise<FileHandle>;

/** The texts of the dialogs in which the author chooses the place. */
export interface SaveDialog {
  /** Of the program's own one. */
  title: string;
  /** How the page's own one calls the kind of file. */
  fileType: string;
}

const filters = [
  { name: 'Tintenkate Projekt (*.tintenkate)', extensions: ['tintenkate'] },
  { name: 'JSON Datei (*.json)', extensions: ['json'] },
];

/** Lets the program ask for a path and write the file there. Resolves with it, or with null when the author cancelled. */
export async function saveThroughProgram(name: string, file: Blob, { title }: SaveDialog): Promise<string | null> {
  const host = window.desktopAPI!;
  // The host takes a larger one only in pieces.
  if (file.size > largestProject) return (await downloadFile(name, file)) ? name : null;
  const path = await host.showSaveDialog({ title, defaultPath: name, filters: name.endsWith('.json') ? filters.slice(1) : filters });
  if (path) await host.writeFile(path, new Uint8Array(await file.arrayBuffer()));
  return path;
}

/**
 * Saves a file through the page's own dialog, else as a download; that has no handle, and nobody sees whether it arrives. Null when the
 * author cancelled.
 */
export async function saveThroughPage(name: string, file: Blob, { fileType }: SaveDialog): Promise<{ handle?: FileHandle } | null> {
  const { showSaveFilePicker } = window as Window & { showSaveFilePicker?: SavePicker };
  if (showSaveFilePicker) {
    try {
      const types = [{ description: fileType, accept: { 'application/json': ['.tintenkate', '.json'] } }];
      const handle = await showSaveFilePicker.call(window, { suggestedName: name, types });
      await writeTo(handle, file);
      return { handle };
    } catch (error) {
      if (error instanceof DOMException && error.name === 'AbortError') return null;
      console.warn('[Tintenkate] Speichern unter über die Seite nicht möglich:', error);
    }
  }
  return (await downloadFile(name, file)) ? {} : null;
}

export async function writeTo(handle: FileHandle, file: Blob) {
  const stream = await handle.createWritable();
  await stream.write(file);
  await stream.close();
}
