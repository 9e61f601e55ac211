import { studioKeys } from '../store/stored-keys';

// What the copy keeps in the stores themselves.

const own = studioKeys.secondCopy.name;

/** In both stores. A store without it is new or was wiped. */
export const stampKey = `${own}.stamp`;

/**
 * In the key-value store, once its stamp is known to have reached the disk. Until then a store without stamp has only been closed
 * early, and the journal makes up for that.
 */
export const settledKey = `${own}.settled`;

/**
 * In the key-value store. A copy that has it was written when every later change had a note in the key journal, for as long as the copy
 * lacks it.
 */
export const notedKey = `${own}.noted`;

/** In an indexed store that was begun while the copy could not be read: most of what lies beside it is what every new store has. */
export const begunKey = `${own}.begun`;

/** In the key-value store while the indexed one beside it is of an earlier day than the copy, and has not been brought up to it yet. */
export const outdatedKey = `${own}.outdated`;

/** The stamp of the indexed store; that of the key-value store is the id alone. */
export interface Stamp {
  id: string;
  /** The latest round that was begun. Stored before the copy changes, so a copy that is further has outlived a loss in the store. */
  round: number;
  /** The latest round that the copy has confirmed. A copy that is not that far has lost something itself. */
  done: number;
}

/** A small Blob. The browser keeps Blobs and all large values in files beside the database; when this one is gone, so are they. */
export const sampleKey = `${own}.sample`;

const markStart = `${own}.changed.`;

/** A change that the copy lacks. It is stored in the same transaction as the change, so no crash makes the copy miss one. */
export interface Mark {
  /** Never the same twice. */
  at: number;
  /** This alone tells a key that was deleted from one that was lost. */
  isRemoval: boolean;
}

export const markKey = (key: string) => markStart + key;

let lastTime = 0;

/** Marks a key as changed now. */
export function putMark(store: IDBObjectStore, key: string, isRemoval = false): Mark {
  lastTime = Math.max(Date.now(), lastTime + 1);
  const mark = { at: lastTime, isRemoval };
  store.put(mark, markKey(key));
  return mark;
}

/** Asks for all marks; the result answers once the last request of the transaction has. */
export function askForMarks(store: IDBObjectStore): () => Map<string, Mark> {
  const range = IDBKeyRange.bound(markStart, `${markStart}\uffff`);
  const keys = store.getAllKeys(range) as IDBRequest<string[]>;
  const marks = store.getAll(range) as IDBRequest<Mark[]>;
  return () => new Map(keys.result.map((key, index) => [key.slice(markStart.length), marks.result[index]!]));
}

/** Not the copy's own entries, the journal of the key-value store, or the open book's pages, which every save writes anew. */
export const isCopied = (key: string) =>
  !key.startsWith(`${own}.`) && !key.startsWith(`${studioKeys.journal.name}.`) && key !== studioKeys.currentPages.name;
