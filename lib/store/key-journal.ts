import { Debounce } from '../async/clock';
import { reasonOf } from '../text';
import { transact } from './indexed-store';
import { removeKey, storeText, watchKeys } from './key-value';

// The window may keep what is written to the key-value store in memory for a minute before it reaches the disk; the indexed
// store writes at once. So every entry is noted there too, and a start after a crash or a power cut gets the latest ones back.

const prefix = 'tintenkate.journal.';
const stampKey = 'tintenkate.journalStamp';
const sessionKey = 'tintenkate.offen';
const failed = 'Das Verzeichnis der letzten Einträge ist nicht erreichbar.';

/** Copies of texts that the indexed store holds anyway. */
const held = /^tintenkate\.(pages$|recovery\.(?!dismissed)|manuscriptModel\.|stabilitaet\.)/;

interface Note {
  key: string;
  /** Null for an entry that was removed. */
  value: string | null;
  /** Larger in each later write. */
  stamp: number;
}

const retryAfter = 10_000;

let stamp = 0;
let changed = new Map<string, string | null>();
let isWriting = false;
let written = Promise.resolve(true);
let trouble: string | null = null;
const retry = new Debounce(() => void keysAreSafe());
const listeners = new Set<(trouble: string | null) => void>();

/** By the clock, so that it also tells which of the store and its second copy was written later. */
function nextStamp(): number {
  stamp = Math.max(stamp + 1, Date.now());
  return stamp;
}

/**
 * Brings back what a crash has taken out of the key-value store, then notes every change from now on. To be awaited before anybody
 * reads the store; never rejects.
 */
export async function openKeyJournal(): Promise<void> {
  try {
    const onDisk = localStorage.getItem(stampKey);
    stamp = Number(onDisk) || 0;
    // A store without any entry of this session was emptied on purpose. One that is only behind has been through a crash, after which
    // a browser may open its pages with their session again.
    if (onDisk !== null || !sessionStorage.getItem(sessionKey)) await bringBack();
    sessionStorage.setItem(sessionKey, '1');
  } catch (error) {
    console.warn('[Tintenkate] Die letzten Einstellungen konnten nicht geprüft werden:', error);
  }
  watchKeys(note);
}

async function bringBack() {
  const notes = await transact<Note[]>('readonly', failed, store => store.getAll(IDBKeyRange.bound(prefix, `${prefix}\uffff`)));
  const onDisk = stamp;
  for (const { key, value, stamp: written } of notes.sort((a, b) => a.stamp - b.stamp)) {
    if (written <= onDisk) continue;
    if (value === null) removeKey(key);
    else storeText(key, value);
    stamp = written;
  }
  // The others were on the disk already.
  const done = notes.filter(each => each.stamp <= onDisk);
  if (done.length) await transact('readwrite', failed, store => done.map(({ key }) => store.delete(prefix + key)).at(-1)!);
}

function note(key: string, value: string | null) {
  if (held.test(key)) return;
  changed.set(key, value);
  void keysAreSafe();
}

/**
 * The notes of entries that are about to be written, for `writeTogether`: whatever is stored with them is then never found without
 * them, even if the next moment brings a crash.
 */
export function notesOf(entries: Iterable<readonly [key: string, value: string | null]>): [key: string, note: unknown][] {
  const now = nextStamp();
  return [...entries].filter(([key]) => !held.test(key)).map(([key, value]) => [prefix + key, { key, value, stamp: now } satisfies Note]);
}

/** Resolves when everything that was written until now would survive a crash; false while the disk refuses it. Never rejects. */
export function keysAreSafe(): Promise<boolean> {
  if (isWriting || !changed.size) return written;
  isWriting = true;
  written = Promise.resolve().then(writeAll);
  return written;
}

/** Has a function told why entries would not survive a crash, and null when they would again. */
export function watchJournal(listener: (trouble: string | null) => void) {
  listeners.add(listener);
  if (trouble !== null) listener(trouble);
}

/** Why some entry would not survive a crash, as far as the last attempt has shown; null when all would. */
export const journalTrouble = () => trouble;

function report(next: string | null) {
  if (next === trouble) return;
  trouble = next;
  for (const listener of listeners) listener(next);
}

/** What changes while entries are being written goes into the next round, all of it together. */
async function writeAll(): Promise<boolean> {
  retry.cancel();
  while (changed.size) {
    const entries = changed;
    changed = new Map();
    try {
      await write([...entries], nextStamp());
    } catch (error) {
      console.warn('[Tintenkate] Einstellungen sind noch nicht gegen einen Absturz gesichert:', error);
      changed = new Map([...entries, ...changed]);
      isWriting = false;
      retry.start(retryAfter);
      report(reasonOf(error));
      return false;
    }
  }
  isWriting = false;
  report(null);
  return true;
}

async function write(entries: [key: string, value: string | null][], now: number) {
  // First: whoever finds this stamp on the disk finds the entries there as well.
  localStorage.setItem(stampKey, String(now));
  await transact(
    'readwrite',
    failed,
    store => entries.map(([key, value]) => store.put({ key, value, stamp: now } satisfies Note, prefix + key)).at(-1)!,
  );
}
