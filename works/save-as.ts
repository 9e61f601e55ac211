import { downloadFile } from '../lib/download';
import { activeWorkId } from '../lib/key-value';
import { findWork } from './library';
import { syncEntry } from './metadata';

interface FileHandle {
  createWritable(): Promise<{ write(text: string): Promise<void>; close(): Promise<void> }>;
}

type SavePicker = (options: {
  suggestedName: string;
  types: { description: string; accept: Record<string, string[]> }[];
}) => Promise<FileHandle>;

/** The file that the author last chose in the page's own dialog. Later saves of the same work go there too. */
let projectFile: { workId: string; handle: FileHandle } | null = null;

const fileType = 'Tintenkate Projekt (*.tintenkate)';

async function projectText(): Promise<string> {
  if (!window.buildFullBackupBundle) throw new Error('Die Projektsicherung steht noch nicht bereit.');
  return JSON.stringify(await window.buildFullBackupBundle(), null, 2);
}

async function writeTo(handle: FileHandle, text: string) {
  const file = await handle.createWritable();
  await file.write(text);
  await file.close();
}

/** Writes the open work into its project file, if it has one. A file that can't be written any more is no failed save. */
export async function refreshProjectFile() {
  if (projectFile?.workId !== activeWorkId()) return;
  try {
    await writeTo(projectFile.handle, await projectText());
  } catch (error) {
    console.error('[Tintenkate] Projektdatei nicht aktualisiert:', error);
  }
}

const wasCancelled = (error: unknown) => error instanceof DOMException && error.name === 'AbortError';

/** Writes the open work to a file of the author's choice: through the program, else through the page, else as a download. */
export async function saveWorkAsFile(id = activeWorkId()) {
  syncEntry();
  const title = findWork(id)?.title || 'Mein_Roman';
  const name = `${title.replace(/[^a-zA-Z0-9äöüÄÖÜß_ -]/g, '_').trim()}.tintenkate`;
  let text: string;
  try {
    text = await projectText();
  } catch (error) {
    console.error('[Tintenkate] Speichern unter:', error);
    const reason = error instanceof Error ? error.message : String(error);
    void window.customAlert?.('Nicht gespeichert', `Es wurde keine Datei geschrieben. ${reason}`, '⚠️', 'BIBLIOTHEK');
    return;
  }
  const done = (path = '') =>
    void window.customAlert?.('Werk gespeichert', `„${title}“ wurde erfolgreich gespeichert.${path && `\n\n${path}`}`, '✓', 'BIBLIOTHEK');

  const { desktopAPI } = window;
  if (desktopAPI?.showSaveDialog) {
    try {
      const path = await desktopAPI.showSaveDialog({
        title: 'Werk speichern unter…',
        defaultPath: name,
        filters: [
          { name: fileType, extensions: ['tintenkate'] },
          { name: 'JSON Datei (*.json)', extensions: ['json'] },
        ],
      });
      if (path) {
        await desktopAPI.writeFile(path, text);
        done(path);
      }
      return;
    } catch (error) {
      console.warn('[Tintenkate] Speichern unter über das Programm nicht möglich:', error);
    }
  }
  const { showSaveFilePicker } = window as Window & { showSaveFilePicker?: SavePicker };
  if (showSaveFilePicker) {
    try {
      const accept = { 'application/json': ['.tintenkate', '.json'] };
      const handle = await showSaveFilePicker.call(window, { suggestedName: name, types: [{ description: fileType, accept }] });
      await writeTo(handle, text);
      if (id === activeWorkId()) projectFile = { workId: id, handle };
      return done();
    } catch (error) {
      if (wasCancelled(error)) return;
      console.warn('[Tintenkate] Speichern unter über die Seite nicht möglich:', error);
    }
  }
  downloadFile(name, text, 'application/json');
}
