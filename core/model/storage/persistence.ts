import { Queue } from '../../../lib/async/queue';
import { keysStrict, readStrict, writeStrict } from '../../../lib/store/indexed-store';
import { writeJson } from '../../../lib/store/key-value';
import { studioKeys, workKeys } from '../../../lib/store/stored-keys';
import type { ManuscriptModel } from '../records';
import { dropLastChanges, keepLastChanges } from './last-changes';

export const damagedManuscript = 'Das gespeicherte Manuskript ist beschädigt.';
export const modelKey = workKeys.manuscript.key;

/**
 * Reads and writes manuscripts, strictly one after the other. An older revision never takes the place of a newer one, and
 * a revision number is never used twice.
 */
export class ModelStore {
  #queue = new Queue();
  /** The highest revision of each work that the store has confirmed, and the highest that was ever given out. */
  #confirmed = new Map<string, number>();
  #highest = new Map<string, number>();
  /** The manuscript that was read or confirmed last, and those that are being written. */
  #stored: ManuscriptModel | null = null;
  #writing = new Set<ManuscriptModel>();

  /** `isCurrent` says whether a work is still the open one. */
  constructor(private readonly isCurrent: (workId: string) => boolean) {}

  /** The next free revision number of a work, above the given one. */
  nextRevision(workId: string, above: number): number {
    const next = Math.max(above, this.#highest.get(workId) ?? 0) + 1;
    this.#highest.set(workId, next);
    return next;
  }

  /** The stored value after all writes before it; rejects when it can't be read. */
  read(workId: string): Promise<unknown> {
    return this.#queue.add(async () => {
      try {
        const key = modelKey(workId);
        const stored = await readStrict(key);
        // A value that the browser can't decode reads as none. A new manuscript must not take its place unnoticed.
        if (stored !== null || !(await keysStrict(key)).includes(key)) return stored;
        // It may also have been written between the two looks.
        const again = await readStrict(key);
        if (again === null) throw new Error(damagedManuscript);
        return again;
      } catch (error) {
        console.error('[Tintenkate] Manuskriptmodell nicht lesbar:', modelKey(workId), error);
        throw error ?? new Error('Manuskript konnte nicht gelesen werden');
      }
    });
  }

  /** Tells that the store holds this manuscript. */
  holds(model: ManuscriptModel) {
    this.#stored = model;
  }

  /** Notes in this very turn what the store does not hold yet of a manuscript; false when that is too much. */
  keepLastChanges(model: ManuscriptModel): boolean {
    const stored = [this.#stored, ...this.#writing].filter(each => each?.workId === model.workId);
    return stored.length > 0 && keepLastChanges(model, stored as ManuscriptModel[]);
  }

  /** Writes this very model; true once the store has confirmed it or a newer one. Never rejects. */
  write(model: ManuscriptModel): Promise<boolean> {
    const { workId, revision } = model;
    const snapshot = { ...model, updatedAt: Date.now() };
    this.#writing.add(snapshot);
    return this.#queue.add(async () => {
      if ((this.#confirmed.get(workId) ?? -1) >= revision) {
        this.#writing.delete(snapshot);
        return true;
      }
      try {
        await writeStrict(modelKey(workId), snapshot);
      } catch (error) {
        console.error('[Tintenkate] IndexedDB-Manuskriptspeicherung fehlgeschlagen:', error);
        console.error('[Tintenkate] Manuskriptmodell konnte nicht gespeichert werden:', modelKey(workId));
        return false;
      } finally {
        this.#writing.delete(snapshot);
      }
      this.#confirmed.set(workId, revision);
      this.#stored = snapshot;
      dropLastChanges(workId);
      const { version, updatedAt } = snapshot;
      if (this.isCurrent(workId)) writeJson(studioKeys.activeManuscript.name, { workId, version, revision, updatedAt });
      return true;
    });
  }
}
