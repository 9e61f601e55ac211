import { activeWorkId } from '../../lib/store/key-value';
import { reasonOf } from '../../lib/text';
import { downloadFile } from '../../lib/ui/download';
import { nativeAlert } from '../../lib/ui/native-box';
import { findWork } from '../library/library';
import { syncEntry } from '../library/open-entry';
import { buildFullBackupBundle } from './bundle';
import { missingText, projectFile, projectName } from './bundle-file';

interface FileHandle {
  createWritable(): Promise<{ write(file: Blob): Promise<void>; close(): Promise<void> }>;
}

type SavePicker = (options: {
  suggestedName: string;
  types: { description: string; accept: Record<string, string[]> }[];
}) => Promise<FileHandle>;

/** The file that the author last chose in the page's own dialog. Later saves of the same work go there too. */
let chosenFile: { workId: string; handle: FileHandle; missing: string } | null = null;

const fileType = 'Tintenkate Projekt (*.tintenkate)';

async function writeTo(handle: FileHandle, project: Blob) {
  const file = await handle.createWritable();
  await file.write(project);
  await file.close();
}

/** Writes the open work into its project file, if it has one. A file that can't be written any more is no failed save. */
export async function refreshProjectFile() {
  const file = chosenFile;
  if (file?.workId !== activeWorkId()) return;
  try {
    const bundle = await buildFullBackupBundle();
    await writeTo(file.handle, await projectFile(bundle));
    const missing = missingText(bundle);
    if (missing && missing !== file.missing) void nativeAlert(missing);
    file.missing = missing;
  } catch (error) {
    console.error('[Tintenkate] Projektdatei nicht aktualisiert:', error);
  }
}

const wasCancelled = (error: unknown) => error instanceof DOMException && error.name === 'AbortError';

function tellNotSaved(error: unknown) {
  console.error('[Tintenkate] Speichern unter:', error);
  void window.customAlert?.('Nicht gespeichert', `Es wurde keine Datei geschrieben. ${reasonOf(error)}`, '⚠️', 'BIBLIOTHEK');
}

/**
 * Writes the open work to a file of the author's choice: through the program, else through the page, else as a download. Does nothing
 * for another work: its text is not here.
 */
export async function saveWorkAsFile(id = activeWorkId()) {
  if (String(id) !== activeWorkId()) return;
  syncEntry();
  const title = findWork(id)?.title || 'Mein_Roman';
  const name = `${projectName(title)}.tintenkate`;
  let project: Blob;
  let missing: string;
  try {
    const bundle = await buildFullBackupBundle();
    missing = missingText(bundle);
    project = await projectFile(bundle);
  } catch (error) {
    return tellNotSaved(error);
  }
  const done = (path = '') => {
    const text = missing || `„${title}“ wurde erfolgreich gespeichert.`;
    void window.customAlert?.('Werk gespeichert', text + (path && `\n\n${path}`), missing ? '⚠️' : '✓', 'BIBLIOTHEK');
  };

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
        await desktopAPI.writeFile(path, new Uint8Array(await project.arrayBuffer()));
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
      await writeTo(handle, project);
      if (id === activeWorkId()) chosenFile = { workId: id, handle, missing };
      return done();
    } catch (error) {
      if (wasCancelled(error)) return;
      console.warn('[Tintenkate] Speichern unter über die Seite nicht möglich:', error);
    }
  }
  const isWritten = await downloadFile(name, project).catch(tellNotSaved);
  if (isWritten && missing) done();
}
