import { dbDelete, dbSet } from '../../lib/store/indexed-store';
import { readJson } from '../../lib/store/key-value';
import { studioKeys, workKeys } from '../../lib/store/stored-keys';
import type { WorkDataRecord, WorkRecord } from '../../works/published';

/**
 * Puts a work with its text into the library and opens it. Until it is open, everything can be had back: when any step fails, this
 * rejects, and the library, the open book and the stores are what they were.
 */
export async function addAndOpenWork(work: WorkDataRecord): Promise<void> {
  const { id, pages, ...entry } = work;
  const lock = await window.TintenkateSession?.acquire('import');
  try {
    // A list that can't be read must not be replaced by one with a single work.
    if (readJson(studioKeys.works.name, Array.isArray).state === 'failed') {
      throw new Error('Die Liste deiner Werke ist gerade nicht lesbar. Es wurde nichts verändert; starte die Tintenkate bitte neu.');
    }
    if (!(await dbSet(workKeys.firstText.key(id), work))) {
      throw new Error('Das neue Werk konnte nicht in der Datenbank gesichert werden (Speicherplatz prüfen).');
    }
    changeLibrary(works => [{ id, ...entry }, ...works]);
  } catch (error) {
    await dbDelete(workKeys.firstText.key(id));
    throw error;
  } finally {
    lock?.release();
  }
  if (await window.openWorkById?.(id).catch(() => false)) return;
  changeLibrary(works => works.filter(work => work.id !== id));
  await dbDelete(workKeys.firstText.key(id));
  await dbDelete(workKeys.manuscript.key(id));
  throw new Error('Das neue Werk konnte nicht geöffnet werden. Dein bisheriges Buch ist unverändert.');
}

function changeLibrary(change: (works: WorkRecord[]) => WorkRecord[]) {
  window.saveAllWorks?.(change(window.loadAllWorks?.() ?? []));
}
