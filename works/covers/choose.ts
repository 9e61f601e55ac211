import { dbSet } from '../../lib/store/indexed-store';
import { el } from '../../lib/ui/dom';
import { pickFile } from '../../lib/ui/download';
import { changeWork, findWork } from '../library/library';
import { dropCover, hasCover, newCoverKey } from './covers';
import { openCoverCropModal } from './crop-dialog';

const notice = (title: string, message: string, sign: string) => void window.customAlert?.(title, message, sign, 'BIBLIOTHEK');

/** The part of a picture file that the author chooses, as a JPEG data address. Rejects with an abort error when cancelled. */
async function prepareWorkCoverImage(file: File): Promise<string> {
  if (!file.type.startsWith('image/')) throw new Error('Keine Bilddatei.');
  const image = el('img', { alt: 'Das gewählte Bild' });
  const address = URL.createObjectURL(file);
  try {
    image.src = address;
    await image.decode().catch(() => {
      throw new Error('Bild konnte nicht geladen werden.');
    });
    return await new Promise<string>((resolve, reject) => openCoverCropModal(image, resolve, reject));
  } finally {
    URL.revokeObjectURL(address);
  }
}

export async function openWorkCoverPicker(workId: string) {
  const file = await pickFile('image/jpeg,image/png,image/webp');
  if (!file) return;
  let picture: string;
  try {
    picture = await prepareWorkCoverImage(file);
  } catch (error) {
    if (error instanceof DOMException && error.name === 'AbortError') return;
    console.error('Fehler beim Verarbeiten des Covers:', error);
    return notice('Cover', 'Das Bild konnte nicht als Cover verwendet werden.', '▧');
  }
  if (!(await storeCover(workId, picture))) {
    const message = 'Das Cover ist möglicherweise zu groß. Bitte verwende ein kleineres Bild oder wähle einen kleineren Ausschnitt.';
    notice('Cover konnte nicht gespeichert werden', message, '⚠️');
  }
}

/** First the picture, then the entry that names it. False when a store refused; the work then has the cover it had. */
async function storeCover(workId: string, picture: string): Promise<boolean> {
  const key = newCoverKey(workId);
  if (!(await dbSet(key, picture))) return false;
  try {
    await replaceCover(workId, key);
    return true;
  } catch (error) {
    console.error('Cover konnte nicht gespeichert werden:', error);
    await dropCover(key);
    return false;
  }
}

/** Throws when the library can't be stored. A work that was deleted meanwhile gets none. */
async function replaceCover(workId: string, key: string | undefined) {
  let earlier: string | null | undefined = key;
  changeWork(workId, work => {
    earlier = work.coverImage;
    if (key) work.coverImage = key;
    else delete work.coverImage;
    work.updatedAt = Date.now();
  });
  await dropCover(earlier);
}

export async function removeWorkCover(workId: string) {
  const work = findWork(workId);
  if (!work || !hasCover(work)) return;
  const message = `Möchtest du das individuelle Cover von „${work.title}“ entfernen? Danach wird wieder das automatische Tintenkate-Cover angezeigt.`;
  if (!(await window.customConfirm?.('Cover entfernen', message, 'Cover entfernen', 'Abbrechen', false, 'BIBLIOTHEK'))) return;
  try {
    await replaceCover(workId, undefined);
  } catch (error) {
    console.error('Cover konnte nicht entfernt werden:', error);
    notice('Cover', 'Das Cover wurde nicht entfernt, weil der Speicher die Änderung nicht angenommen hat.', '⚠️');
  }
}
