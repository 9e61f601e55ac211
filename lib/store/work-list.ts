import { KeyedQueue } from '../async/queue';
import { dbSet, readStrict } from './indexed-store';
import { activeWorkId } from './key-value';

const changes = new KeyedQueue();

/**
 * One list for each work, in the indexed store under the name and the work's id. Changes to one list wait for each other;
 * a list that can't be read is never replaced.
 */
export class WorkListStore<T> {
  constructor(
    private readonly name: string,
    private readonly isItem: (value: unknown) => value is T,
  ) {}

  key(workId = activeWorkId()): string {
    return `${this.name}.${workId}`;
  }

  /** The work's list. Rejects when the store can't be read: an empty list means that there is none. */
  async read(workId = activeWorkId()): Promise<T[]> {
    return this.#itemsOf(await readStrict(this.key(workId)));
  }

  #itemsOf(stored: unknown): T[] {
    return Array.isArray(stored) ? stored.filter(this.isItem) : [];
  }

  /**
   * Reads the list, changes it and writes it back. Resolves with the new list once the store has confirmed it; rejects when the
   * reading or the writing failed, and then the stored list is what it was. What is no item of the list is put aside first.
   */
  change(change: (list: T[]) => T[], workId = activeWorkId()): Promise<T[]> {
    const key = this.key(workId);
    return changes.add(key, async () => {
      const stored = await readStrict(key);
      const items = this.#itemsOf(stored);
      const isReadable = stored === null || (Array.isArray(stored) && items.length === stored.length);
      const list = change(items);
      if (!(isReadable || (await dbSet(`${key}.unlesbar.${Date.now()}`, stored))) || !(await dbSet(key, list)))
        throw new Error('Der Speicher hat die Änderung nicht angenommen.');
      return list;
    });
  }
}
