/*
 * Saves the cover of the active work as a JSON file with its picture inside, and loads such a file
 * back in place of the current design. Saving embeds the picture before anything is written.
 * Loading validates the file first, then asks, and replaces the live cover last, so a refused file
 * or a cancelled question leaves the design as it was.
 */
import { parseFile } from '../../lib/json-file';
import { activeWorkId } from '../../lib/store/key-value';
import { downloadFile } from '../../lib/ui/download';
import { live, requireCover } from '../active-cover';
import { isEmbedded } from '../design/defaults';
import { completeCover, leaveStandardCover } from '../design/record';
import { studyPicture } from '../drawing/light';
import { dataUrlOf } from '../drawing/pictures';
import { ask, showStatus } from '../notices';
import { fileNamesOf } from './file-names';
import { type CoverProjectFile, fileHead, validateCoverProject } from './project-format';

async function embedded(image: string): Promise<string> {
  if (!image || isEmbedded(image)) return image;
  const response = await fetch(image);
  // `fetch` also resolves for a 404, and without this check the error page would be embedded as
  // the picture.
  if (!response.ok) throw new Error('Coverbild konnte nicht eingebettet werden.');
  return dataUrlOf(await response.blob());
}

/** False when the author cancelled. */
async function writeOut(name: string, text: string): Promise<boolean> {
  const host = window.desktopAPI;
  if (!host?.showSaveDialog) return downloadFile(name, text, 'application/json');
  const filters = [{ name: 'Tintenkate Coverprojekt', extensions: ['json'] }];
  const path = await host.showSaveDialog({ title: 'Bearbeitbares Coverprojekt speichern', defaultPath: name, filters });
  // Without a chosen path nothing is written and the answer is false, so the caller shows no
  // success.
  return !!path && host.writeFile(path, text);
}

/** Writes the cover with its picture into a file that stands by itself. Rejects with a message to show. */
export async function saveCoverProject() {
  const workId = activeWorkId();
  const state = await requireCover();
  state.image = await embedded(state.image);
  // Loading compares the fields of `fileHead` strictly; the date and the work's id are not checked
  // there.
  const file: CoverProjectFile = { ...fileHead, exportedAt: new Date().toISOString(), workId, state };
  if (await writeOut(fileNamesOf(state).project, JSON.stringify(file, null, 2))) showStatus('✓ Coverprojekt exportiert');
}

/** Replaces the cover by the file's, after a question. Rejects with a message to show. */
export async function loadCoverProject(file: File | undefined) {
  if (!file) return;
  // Checked before the text is read into memory.
  if (file.size > 30 * 1024 * 1024) throw new Error('Coverprojekt ist größer als 30 MB.');
  const workId = activeWorkId();
  const insistOnWork = () => {
    if (!live.belongsTo(workId)) throw new Error('Das aktive Werk hat sich geändert. Bitte erneut laden.');
  };
  const state = validateCoverProject(parseFile(await file.text()));
  await studyPicture(state.image);
  const cover = completeCover(state);
  await live.load();
  insistOnWork();
  if (!(await ask('Coverprojekt laden', 'Die aktuelle Covergestaltung dieses Werks wird durch die Datei ersetzt. Fortfahren?', 'Laden')))
    return;
  // Asked again because the author may have switched works while the dialog was open, and the file
  // would then replace another work's cover.
  insistOnWork();
  leaveStandardCover(cover);
  // A false answer means that the design could not be stored, which is reported below.
  if (await live.replace(cover, { isFinal: true })) return;
  throw new Error('Cover geladen, aber lokale Speicherung fehlgeschlagen. Bitte das Coverprojekt als Sicherung behalten.');
}
