import { downloadFile, writeInPieces } from '../../lib/ui/download';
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

/** Lets the program ask for a path, null when the author cancelled. Rejects on a system without dialogs. */
export const choosePath = async (name: string, { title }: SaveDialog): Promise<string | null> =>
  window.desktopAPI!.showSaveDialog({ title, defaultPath: name, filters: name.endsWith('.json') ? filters.slice(1) : filters });

/** Writes a file to a path from `choosePath`. Rejects when there is no room for it; an earlier file is then untouched. */
export async function writeToPath(path: string, file: Blob) {
  const host = window.desktopAPI!;
  if (file.size > largestProject) await writeInPieces(host, path, file);
  else await host.writeFile(path, new Uint8Array(await file.arrayBuffer()));
}

/** Lets the program ask for a path and write the file there. Resolves with it, or with null when the author cancelled. */
export async function saveThroughProgram(name: string, file: Blob, dialog: SaveDialog): Promise<string | null> {
  const path = await choosePath(name, dialog);
  if (path) await writeToPath(path, file);
  return path;
}

/** The browser empties a file as soon as it is chosen. */
const emptied = 'An dem gewählten Ort ist kein Platz, oder er ist schreibgeschützt. Lag dort schon eine Datei, ist sie jetzt leer.';

/**
 * Saves a file through the page's own dialog, or where there is none as a download; that has no handle, and nobody sees whether it
 * arrives. Null when the author cancelled; rejects when the chosen place takes no file.
 */
export async function saveThroughPage(name: string, file: Blob, { fileType }: SaveDialog): Promise<{ handle?: FileHandle } | null> {
  const { showSaveFilePicker } = window as Window & { showSaveFilePicker?: SavePicker };
  let handle: FileHandle | undefined;
  try {
    const types = [{ description: fileType, accept: { 'application/json': ['.tintenkate', '.json'] } }];
    handle = await showSaveFilePicker?.call(window, { suggestedName: name, types });
  } catch (error) {
    if (error instanceof DOMException && error.name === 'AbortError') return null;
    console.warn('[Tintenkate] Speichern unter über die Seite nicht möglich:', error);
  }
  if (!handle) return (await downloadFile(name, file)) ? {} : null;
  await writeTo(handle, file).catch(cause => {
    throw new Error(emptied, { cause });
  });
  return { handle };
}

export async function writeTo(handle: FileHandle, file: Blob) {
  const stream = await handle.createWritable();
  await stream.write(file);
  await stream.close();
}
