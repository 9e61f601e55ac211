import { askFor, putValue, transactUnguarded } from '../store/indexed-store';
import { studioKeys } from '../store/stored-keys';
import { isPictureKey, pictureKey, picturesOf } from '../store/stored-pictures';
import { type Catalogue, type CopiedEntry, type CopyKeeper, entriesOf, valueName } from './catalogue';
import { askForMarks, begunKey, isCopied, type Mark, markKey, putMark, type Stamp, sampleKey, stampKey } from './stamp';
import { unpack } from './unpack';

// The indexed store's side of the copy: comparing the two, and putting back.

const failed = 'Der Speicher ist nicht erreichbar.';

/** Keeps what the store had where the storage doctor keeps everything of its kind. */
export const keepReplaced = (key: string, value: unknown) =>
  transactUnguarded('readwrite', failed, store => putValue(store, `${studioKeys.repairBackup.name}.${Date.now()}.${key}`, value));

/** What could not be put back as it was. */
export interface Losses {
  /** The keys that came from their earlier generation, and the oldest of their times. */
  older?: string[];
  olderAt?: number;
  /** The keys of which the files are damaged too. */
  lost: string[];
  /** What is missing in entries that are back: a picture, a file. */
  spoilt?: { key: string; what: string }[];
}

export function noteOlder(losses: Losses, key: string, at: number) {
  (losses.older ??= []).push(key);
  losses.olderAt = Math.min(at, losses.olderAt ?? Infinity);
}

/** What a refill has come to. */
export interface Refilled extends Losses {
  /** How many entries are back. */
  count: number;
  /** Why some could not be put back right now. They are tried again when they are read, and at the next start. */
  error?: unknown;
  /** Keys with files. No start and no save waits for them: they are put back afterwards, or when they are read. */
  later?: string[];
  /** Keys whose latest value could not be stored again. */
  outdated?: string[];
}

const hasFiles = (entry: CopiedEntry) => 'file:0' in entry.parts;

/** The store's stamp and marks. */
export async function readMarks(): Promise<{ stamp: Stamp | undefined; marks: Map<string, Mark> }> {
  let marks!: () => Map<string, Mark>;
  const stamp = await transactUnguarded<Stamp | undefined>('readonly', failed, store => {
    marks = askForMarks(store);
    return store.get(stampKey);
  });
  return { stamp, marks: marks() };
}

/** Notes that the stores begin anew because the copy can't be read. */
export const noteBeginning = () => transactUnguarded('readwrite', failed, store => store.put(true, begunKey));

/** Whether the stores were begun so, and have not been joined with the copy since. */
export const wasBegun = async () => (await transactUnguarded('readonly', failed, store => store.getKey(begunKey))) !== undefined;

/** A key's mark, and whether the store has a value under it. */
export async function lookAt(key: string): Promise<{ mark: Mark | undefined; isThere: boolean }> {
  let found!: IDBRequest;
  const mark = await transactUnguarded<Mark | undefined>('readonly', failed, store => {
    found = store.getKey(key);
    return store.get(markKey(key));
  });
  return { mark, isThere: found.result !== undefined };
}

/** Runs `write` in a transaction, unless the store has lost its stamp. False when it has. */
export async function whileStamped(write: (store: IDBObjectStore, stamp: Stamp) => void): Promise<boolean> {
  const stamp = await transactUnguarded<Stamp | undefined>('readwrite', failed, store => {
    const asked = store.get(stampKey);
    asked.onsuccess = () => asked.result && write(store, asked.result);
    return asked;
  });
  return !!stamp;
}

/**
 * Makes the store whole: what it has lost comes back from the files, what they lack is marked, and then it gets the copy's stamp.
 * `unsent` are the values that were written since the copy was; `refilled` takes the outcome. `isCopyNewer` decides where both have a past of their own. Can be broken off anywhere and run again. Rejects when the store can't
 * be reached.
 */
export async function reconcile(
  keeper: CopyKeeper,
  catalogue: Catalogue,
  unsent: ReadonlyMap<string, unknown>,
  refilled: Refilled,
  isCopyNewer = false,
): Promise<void> {
  for (const [key, value] of unsent) await writeAgain(key, value, refilled);

  const { stamp, marks } = await readMarks();
  const allKeys = await transactUnguarded('readonly', failed, store => store.getAllKeys());
  const keys = new Set(allKeys.filter((key): key is string => typeof key === 'string' && isCopied(key) && !isPictureKey(key)));
  const copied = entriesOf(catalogue, valueName);
  const isOwn = stamp?.id === catalogue.id;
  const isSetBack = isOwn && (stamp.round < catalogue.round || !(await hasSample()));
  const isCopyBehind = isOwn && !isSetBack && catalogue.round < stamp.done;

  // A store of unknown past keeps what it holds, and so does the copy that it will be written over. An older one gets the copy's.
  const isMet = (key: string) => !isOwn && keys.has(key) && !unsent.has(key);
  if (isCopyBehind || (!isCopyNewer && [...copied.keys()].some(isMet))) await keeper.keepAside();
  for (const [key, entry] of copied) {
    const mark = marks.get(key);
    const isKnown = keys.has(key) || mark?.isRemoval || isCopyBehind;
    const isReplaced = isCopyNewer && isMet(key);
    if (isReplaced) await keepReplaced(key, await readStored(key));
    const isOutdated = isReplaced || (isSetBack && (mark?.at ?? 0) <= entry.at);
    if (!isKnown && hasFiles(entry)) (refilled.later ??= []).push(key);
    else if (!isKnown || isOutdated) await putBack(keeper, key, entry, mark, refilled);
  }

  const news = isCopyBehind ? [...keys, ...copied.keys()] : [...keys].filter(key => !isOwn || !copied.has(key));
  if (isOwn && !isSetBack && !news.length) return;
  await transactUnguarded('readwrite', failed, store => {
    for (const key of news) putMark(store, key, !keys.has(key));
    store.put(new Blob([catalogue.id]), sampleKey);
    store.delete(begunKey);
    // A store that was set back and is not whole yet has to be known as that at the next start.
    const round = isSetBack && refilled.error ? -1 : catalogue.round;
    return store.put({ id: catalogue.id, round, done: round } satisfies Stamp, stampKey);
  });
}

async function readStored(key: string): Promise<unknown> {
  let asked!: ReturnType<typeof askFor>;
  await transactUnguarded('readonly', failed, store => {
    asked = askFor(store, key);
    return asked.last;
  });
  return asked.whole();
}

/** Passes over a key that the store has marked: it has that change or a later one. Blobs that went with the store can't be stored. */
async function writeAgain(key: string, value: unknown, refilled: Refilled) {
  try {
    const mark = await transactUnguarded('readwrite', failed, store => {
      const asked = store.get(markKey(key));
      asked.onsuccess = () => {
        if (asked.result !== undefined) return;
        putValue(store, key, value);
        putMark(store, key, value === null);
      };
      return asked;
    });
    if (!mark) refilled.count++;
  } catch (error) {
    console.warn('[Tintenkate] Die letzte Änderung ließ sich nicht noch einmal speichern:', key, error);
    (refilled.outdated ??= []).push(key);
  }
}

async function hasSample(): Promise<boolean> {
  const sample = await transactUnguarded<Blob | undefined>('readonly', failed, store => store.get(sampleKey));
  return !!(await sample?.text().catch(() => ''));
}

/**
 * Stores a key as the files have it, unless it has been changed since `mark` was read. A change whose mark has come and gone meanwhile
 * is for `isCurrent` to tell. Notes the outcome; never rejects.
 */
export async function putBack(
  keeper: CopyKeeper,
  key: string,
  entry: CopiedEntry,
  mark: Mark | undefined,
  refilled: Refilled,
  isCurrent = () => true,
) {
  try {
    const found = await unpack(keeper, entry);
    if (!isCurrent()) return;
    if (!found) return void refilled.lost.push(key);
    const isOlder = found.from !== entry;
    await transactUnguarded('readwrite', failed, store => {
      const asked = store.get(markKey(key));
      asked.onsuccess = () => {
        if (asked.result?.at !== mark?.at || !isCurrent()) return;
        store.delete(picturesOf(key));
        for (const [name, picture] of found.pictures) store.put(picture, pictureKey(key, name));
        store.put(found.value, key);
        if (isOlder) putMark(store, key);
        else store.delete(markKey(key));
      };
      return asked;
    });
    refilled.count++;
    if (isOlder) noteOlder(refilled, key, found.from.at);
    for (const what of found.spoilt) (refilled.spoilt ??= []).push({ key, what });
  } catch (error) {
    refilled.error = error ?? new Error(failed);
  }
}
