import { KeyedQueue } from '../async/queue';
import { dbSet, readStrict, writeTogether } from './indexed-store';
import { activeWorkId } from './key-value';
import { RefusalNotice } from './refusals';

interface ListKind<T> {
  /** The key for a work's id; take it from `workKeys`. */
  key: (workId: string) => string;
  /** What is no item gets put aside before the list is written without it. */
  isItem: (value: unknown) => value is T;
  /** Names it in the notice about refused writes; see `RefusalNotice`. */
  what?: string;
}

/** Makes the new list. What it puts into `beside` (null removes an entry) is stored with the list, all or nothing. */
type Change<T> = (list: T[], beside: Map<string, unknown>) => T[];

/** The list of one work. It stays that work's, whichever is opened later. */
export interface WorkListHandle<T> {
  readonly workId: string;
  /** Whether its work is still the open one. Ask after every wait, before showing anything. */
  isActive(): boolean;
  /** The list after all changes asked for so far. Rejects when the store can't be read: an empty list means that there is none. */
  read(): Promise<T[]>;
  /**
   * Reads the list, changes it and writes it back. Resolves with the new list once the store has confirmed it; rejects when the
   * reading or the writing failed, and then the stored list is what it was.
   */
  change(change: Change<T>): Promise<T[]>;
}

async function storeAll(values: ReadonlyMap<string, unknown>): Promise<boolean> {
  try {
    await writeTogether(values);
    return true;
  } catch (error) {
    console.error('[Tintenkate] IndexedDB-Schreiben fehlgeschlagen; Speicherauftrag NICHT bestaetigt:', ...values.keys(), error);
    return false;
  }
}

/** Shared by all stores, so that two rooms may write the same list. */
const turns = new KeyedQueue();

/** One list for each work, in IndexedDB. Changes to one list wait for each other; a list that can't be read is never replaced. */
export class WorkListStore<T> {
  readonly #notice: RefusalNotice;

  constructor(private readonly kind: ListKind<T>) {
    this.#notice = new RefusalNotice(kind.what);
  }

  /** The list of this work, by default of the one that is open now. Take it when the work begins, not when it is written. */
  of(workId = activeWorkId()): WorkListHandle<T> {
    const key = this.kind.key(workId);
    return {
      workId,
      isActive: () => activeWorkId() === workId,
      read: () => turns.add(key, async () => this.#itemsOf(await readStrict(key))),
      change: change => turns.add(key, () => this.#change(key, change)),
    };
  }

  #itemsOf(stored: unknown): T[] {
    return Array.isArray(stored) ? stored.filter(this.kind.isItem) : [];
  }

  async #change(key: string, change: Change<T>): Promise<T[]> {
    const stored = await readStrict(key).catch(error => {
      this.#notice.after(false);
      throw error;
    });
    const items = this.#itemsOf(stored);
    const isReadable = stored === null || (Array.isArray(stored) && items.length === stored.length);
    const beside = new Map<string, unknown>();
    const list = change(items, beside);
    const isStored = (isReadable || (await dbSet(`${key}.unlesbar.${Date.now()}`, stored))) && (await storeAll(beside.set(key, list)));
    if (!this.#notice.after(isStored)) throw new Error('Der Speicher hat die Änderung nicht angenommen.');
    return list;
  }
}
