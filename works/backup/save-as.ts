import { activeWorkId } from '../../lib/store/key-value';
import { reasonOf } from '../../lib/text';
import { nativeAlert } from '../../lib/ui/native-box';
import { findWork } from '../library/library';
import { syncEntry } from '../library/open-entry';
import { buildFullBackupBundle } from './bundle';
import { missingText, projectFile, projectName } from './bundle-file';
import { choosePath, type FileHandle, saveThroughPage, writeTo, writeToPath } from './save-file';

/** The file that the author last chose in the page's own dialog. Later saves of the same work go there too. */
let chosenFile: { workId: string; handle: FileHandle; missing: string } | null = null;

const saveDialog = { title: 'Werk speichern unter…', fileType: 'Tintenkate Projekt (*.tintenkate)' };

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

const notFollowed = 'Strg+S speichert in der Tintenkate, nicht in dieser Datei. Für einen neuen Stand wähle wieder „Speichern unter…“.';

function tellNotSaved(error: unknown) {
  console.error('[Tintenkate] Speichern unter:', error);
  void window.customAlert?.('Nicht gespeichert', `Es wurde keine Datei geschrieben. ${reasonOf(error)}`, '⚠️', 'BIBLIOTHEK');
}

/**
 * Writes the open work to a file of the author's choice: through the program, where that can't ask through the page, else as a download.
 * Does nothing for another work: its text is not here.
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
    // Only a file from the page's own dialog follows later saves.
    const place = path && `\n\n${path}\n\n${notFollowed}`;
    void window.customAlert?.('Werk gespeichert', text + place, missing ? '⚠️' : '✓', 'BIBLIOTHEK');
  };

  if (window.desktopAPI) {
    const path = await choosePath(name, saveDialog).catch(error => {
      console.warn('[Tintenkate] Speichern unter über das Programm nicht möglich:', error);
      return undefined;
    });
    if (path === null) return;
    // The page's own dialog empties the file that it is given: none may follow a write that failed.
    if (path) return writeToPath(path, project).then(() => done(path), tellNotSaved);
  }
  const saved = await saveThroughPage(name, project, saveDialog).catch(tellNotSaved);
  if (!saved) return;
  const { handle } = saved;
  if (handle && id === activeWorkId()) chosenFile = { workId: id, handle, missing };
  if (handle || missing) done();
}
