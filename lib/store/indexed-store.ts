import { studioKeys } from './stored-keys';
import { isPictureKey, picturesOf, putInPictures, takeOutPictures } from './stored-pictures';
import { lastingTrouble, storeTrouble } from './trouble';

/** The one indexed store of the window: every bulky value of every work lies in it under a text key. */
const databaseName = 'TintenkateDB';
export const storeName = 'manuscripts';

/** Opens a connection and creates database and store on a new machine. Whoever opens it closes it. */
function openDatabase(): Promise<IDBDatabase> {
  return new Promise((resolve, reject) => {
    const request = indexedDB.open(databaseName, 1);
    request.onupgradeneeded = () => {
      if (!request.result.objectStoreNames.contains(storeName)) request.result.createObjectStore(storeName);
    };
    request.onsuccess = () => resolve(request.result);
    request.onerror = () => reject(request.error);
  });
}

/** Opens the store as it is, or answers null when this machine has none: looking must not create it. */
export function openExisting(blockedText = 'Bitte andere Tintenkate-Fenster schließen und erneut starten.'): Promise<IDBDatabase | null> {
  return new Promise((resolve, reject) => {
    const request = indexedDB.open(databaseName);
    let isMissing = false;
    request.onupgradeneeded = () => {
      isMissing = true;
      request.transaction!.abort();
    };
    request.onblocked = () => reject(new Error(blockedText));
    request.onerror = () => (isMissing ? resolve(null) : reject(request.error));
    request.onsuccess = () => {
      const database = request.result;
      if (database.objectStoreNames.contains(storeName)) return resolve(database);
      database.close();
      resolve(null);
    };
  });
}

/** What the second copy of the store needs of it. */
interface ValueGuard {
  /** Called within every transaction that changes a key. `value` is null for a removal, undefined when it is not at hand. */
  mark(store: IDBObjectStore, key: string, value: unknown): unknown;
  /** A store without this key has been wiped: a transaction on it is undone, and runs again after `refill`, which never rejects. */
  stamp?: { key: string; refill(): Promise<void> };
  /** Asked when a key is missing or can't be read; true when it has been put back. Rejects when it exists but can't be had now. */
  mend?(key: string, error?: unknown): false | Promise<boolean>;
  /**
   * Asked for a large value that was read, as it is stored: the browser keeps such in files without a checksum. True when it was not
   * what had been written, and has been put right. Never rejects.
   */
  correct?(key: string, stored: unknown): Promise<boolean>;
}

/** The browser stores larger values apart. */
const largest = 50_000;

/** Whether a value may be that large; looks at no more of it than that takes. */
function isLarge(value: unknown): boolean {
  let size = 0;
  const add = (part: unknown): boolean => {
    if (typeof part === 'string') size += part.length;
    else if (typeof part !== 'object' || part === null) size += 8;
    else for (const name in part) if (add(part[name as keyof typeof part])) return true;
    return size > largest;
  };
  return add(value);
}

let guard: ValueGuard | null = null;

/** Has one guard watch over the store. */
export function guardValues(next: ValueGuard) {
  guard = next;
}

/** For whoever changes a key in a transaction of its own: without this the second copy never learns of it. */
export function markChanged(store: IDBObjectStore, key: string) {
  guard?.mark(store, key, undefined);
}

type Ask<T> = (store: IDBObjectStore) => IDBRequest<T>;

/**
 * Runs one request, or several of which the last is answered, in a transaction and a connection of its own. Resolves only once the
 * transaction is complete, and rejects when anything on the way there fails. `ask` may be called a second time.
 */
export async function transact<T>(mode: IDBTransactionMode, abortText: string, ask: Ask<T>): Promise<T> {
  const stamp = guard?.stamp;
  if (!stamp) return transactUnguarded(mode, abortText, ask);
  let isWiped = false;
  try {
    return await transactUnguarded(mode, abortText, store => {
      const found = store.getKey(stamp.key);
      found.onsuccess = () => {
        isWiped = found.result === undefined;
        if (isWiped) store.transaction.abort();
      };
      return ask(store);
    });
  } catch (error) {
    // A wipe also ends the transactions that are under way.
    const hasStamp = () => transactUnguarded('readonly', abortText, store => store.getKey(stamp.key)).catch(() => true);
    if (!isWiped && (await hasStamp())) throw error;
  }
  await stamp.refill();
  return transactUnguarded(mode, abortText, ask);
}

/** Like `transact`, on the store as it is. Only for the second copy itself. */
export async function transactUnguarded<T>(mode: IDBTransactionMode, abortText: string, ask: Ask<T>): Promise<T> {
  const database = await openDatabase();
  try {
    return await new Promise<T>((resolve, reject) => {
      // Strict: "stored" has to survive a power cut, not only the end of the program.
      const transaction = database.transaction(storeName, mode, { durability: mode === 'readwrite' ? 'strict' : 'default' });
      let request: IDBRequest<T>;
      try {
        request = ask(transaction.objectStore(storeName));
      } catch (error) {
        // What was asked for before must not be stored without the rest.
        transaction.abort();
        throw error;
      }
      transaction.oncomplete = () => resolve(request.result);
      // A request that fails aborts its transaction, and only then is the reason known.
      transaction.onabort = () => reject(transaction.error ?? new Error(abortText));
    });
  } finally {
    database.close();
  }
}

/** The value under the key, null when there is none. Rejects when the store could not be read: then nothing may be written back. */
export async function readStrict(key: string): Promise<unknown> {
  let read: Awaited<ReturnType<typeof readWhole>>;
  try {
    read = await readWhole(key);
  } catch (error) {
    if (await guard?.mend?.(key, error)) return (await readWhole(key)).value;
    throw error;
  }
  if (read.value !== null && !read.isDamaged) {
    const isCorrected = guard?.correct && isLarge(read.stored) && (await guard.correct(key, read.stored));
    return isCorrected ? (await readWhole(key)).value : read.value;
  }
  const damage = read.isDamaged ? new DOMException('Der Eintrag ist beschädigt.', 'NotReadableError') : undefined;
  return (await guard?.mend?.(key, damage)) ? (await readWhole(key)).value : read.value;
}

async function readWhole(key: string): Promise<{ value: unknown; stored: unknown; isDamaged: boolean }> {
  let asked!: ReturnType<typeof askFor>;
  await transact('readonly', 'IndexedDB read aborted', store => {
    asked = askFor(store, key);
    return asked.last;
  });
  return { value: asked.whole(), stored: asked.last.result, isDamaged: asked.isDamaged() };
}

/** Asks for a value with its pictures. `whole` puts them together once the last request has been answered. */
export function askFor(store: IDBObjectStore, key: string) {
  const keys = store.getAllKeys(picturesOf(key)) as IDBRequest<string[]>;
  const pictures = store.getAll(picturesOf(key)) as IDBRequest<string[]>;
  const last: IDBRequest<unknown> = store.get(key);
  return {
    last,
    /** The browser answers null, not an error, for what it can't decode. A missing key is undefined, and null is never stored. */
    isDamaged: () => last.result === null || pictures.result.some(picture => picture === null),
    whole: (): unknown =>
      putInPictures(key, last.result ?? null, new Map(keys.result.map((name, index) => [name, pictures.result[index]!]))),
  };
}

/** Stores the value and rejects when the store did not confirm it; the earlier value is then still there. */
export function writeStrict(key: string, value: unknown): Promise<void> {
  return writeTogether([[key, value]]);
}

let refusal: string | null = null;

/** Why the store has refused the latest values, for the author; empty when it has taken them or nobody knows. */
export const whyRefused = (): string => refusal ?? '';

export type Values = Iterable<readonly [key: string, value: unknown]>;

/**
 * Stores several values, all or none of them; null removes one. Rejects when the store did not confirm it, and then nothing has
 * changed. `notes` are those of the key journal.
 */
export async function writeTogether(values: Values, notes: Values = []): Promise<void> {
  const entries = [...values].map(([key, whole]) => ({ key, whole, apart: takeOutPictures(key, whole) }));
  try {
    await transact('readwrite', 'IndexedDB transaction aborted', store => {
      for (const [key, note] of notes) store.put(note, key);
      for (const { key, whole } of entries) guard?.mark(store, key, whole);
      return entries.map(({ key, whole, apart }) => putValue(store, key, whole, apart)).at(-1)!;
    });
    refusal = lastingTrouble(null);
  } catch (error) {
    refusal = lastingTrouble(storeTrouble(String(error)) ?? '');
    throw error;
  }
}

/** Stores a value and those of its pictures that are new; null removes it. */
export function putValue(
  store: IDBObjectStore,
  key: string,
  whole: unknown,
  { value, pictures } = takeOutPictures(key, whole),
): IDBRequest {
  const stored = store.getAllKeys(picturesOf(key)) as IDBRequest<string[]>;
  stored.onsuccess = () => {
    const present = new Set(stored.result);
    for (const [name, picture] of pictures) if (!present.delete(name)) store.put(picture, name);
    for (const name of present) store.delete(name);
  };
  return value === null ? store.delete(key) : store.put(value, key);
}

/** All keys that begin with the given text, in the store's order. Rejects when the store could not be read. */
export async function keysStrict(prefix = ''): Promise<string[]> {
  const keys = await transact('readonly', 'IndexedDB read aborted', store => store.getAllKeys());
  return keys.filter(
    (key): key is string =>
      typeof key === 'string' && key.startsWith(prefix) && !isPictureKey(key) && !key.startsWith(`${studioKeys.secondCopy.name}.`),
  );
}

/**
 * The value under the key, or null: for a missing key and for a failed read alike. Whoever changes what it read and
 * writes it back takes `readStrict`. Never rejects.
 */
export async function dbGet(key: string): Promise<unknown> {
  if (guard?.stamp) return readStrict(key).catch(() => fromKeyValueStore(key));
  let database: IDBDatabase | undefined;
  try {
    database = await openDatabase();
    const { last, whole } = askFor(database.transaction(storeName, 'readonly').objectStore(storeName), key);
    return await new Promise(resolve => {
      last.onsuccess = () => resolve(whole());
      last.onerror = () => resolve(null);
    });
  } catch {
    return fromKeyValueStore(key);
  } finally {
    database?.close();
  }
}

function fromKeyValueStore(key: string): unknown {
  try {
    const text = localStorage.getItem(key);
    if (text === null) return null;
    try {
      return JSON.parse(text);
    } catch {
      return text;
    }
  } catch {
    return null;
  }
}

/** Stores the value; true only after the store has confirmed it. Never rejects. */
export async function dbSet(key: string, value: unknown): Promise<boolean> {
  try {
    await writeStrict(key, value);
    return true;
  } catch (error) {
    console.error('[Tintenkate] IndexedDB-Schreiben fehlgeschlagen; Speicherauftrag NICHT bestaetigt:', key, error);
    return false;
  }
}

/** Removes the key; true after the store has confirmed it, also for a key that was not there. Never rejects. */
export async function dbDelete(key: string): Promise<boolean> {
  try {
    await transact('readwrite', 'IndexedDB delete aborted', store => {
      guard?.mark(store, key, null);
      store.delete(picturesOf(key));
      return store.delete(key);
    });
    return true;
  } catch (error) {
    console.warn('[Tintenkate] IndexedDB-Schlüssel konnte nicht gelöscht werden:', key, error);
    return false;
  }
}
