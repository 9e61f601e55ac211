import { Debounce } from '../async/clock';
import { reasonOf } from '../text';
import { transact, transactUnguarded, type Values, writeTogether } from './indexed-store';
import { removeKey, storeText, watchKeys } from './key-value';
import { studioKeys } from './stored-keys';
import { lastingTrouble } from './trouble';

// The window may keep what is written to the key-value store in memory for a minute before it reaches the disk; the indexed
// store writes at once. So every entry is noted there too, and a start after a crash or a power cut gets the latest ones back.

const prefix = `${studioKeys.journal.name}.`;
const stampKey = studioKeys.journalStamp.name;
const lateKey = studioKeys.journalLate.name;
const sessionKey = 'tintenkate.offen';
const failed = 'Das Verzeichnis der letzten Einträge ist nicht erreichbar.';

/** The more was written, the longer the browser waits with it: up to an hour. A day later an entry has surely reached the disk. */
const longestDelay = 24 * 3600_000;

/** Not the copies of texts that the indexed store holds anyway. */
export const isNoted = (key: string) =>
  !/^tintenkate\.(pages$|journalLate$|recovery\.(?!dismissed)|manuscriptModel\.|stabilitaet\.)/.test(key);

export interface Note {
  key: string;
  /** Null for an entry that was removed. */
  value: string | null;
  /** Larger in each later write. */
  stamp: number;
}

const retryAfter = 10_000;

let stamp = 0;
/** The latest stamp that was written to the key-value store. */
let lastStamp = 0;
let changed = new Map<string, string | null>();
/** What was changed before those, while its notes are on their way. */
let underWay: typeof changed = new Map();
let isListing = false;
let isWriting = false;
/** Entries that have their notes before they are written. A later stamp on the disk would keep the missing ones from being brought back. */
let noted = new Set<string>();
let written = Promise.resolve(true);
let trouble: string | null = null;
const retry = new Debounce(() => void keysAreSafe());
const listeners = new Set<(trouble: string | null) => void>();

/** By the clock, so that it also tells which of the store and its second copy was written later. */
function nextStamp(): number {
  stamp = Math.max(stamp + 1, Date.now());
  return stamp;
}

/** The latest change of each entry, the oldest first. */
export async function readNotes(): Promise<Note[]> {
  const range = IDBKeyRange.bound(prefix, `${prefix}\uffff`);
  const notes = await transactUnguarded<Note[]>('readonly', failed, store => store.getAll(range));
  return notes.sort((a, b) => a.stamp - b.stamp);
}

/** Replaces notes by what their entries have become otherwise. */
export async function rewriteNotes(notes: readonly Note[]): Promise<void> {
  if (notes.length) await transactUnguarded('readwrite', failed, store => notes.map(note => store.put(note, prefix + note.key)).at(-1)!);
}

/** Whether the key-value store has lost entries since they were written: it then shows an earlier stamp. */
export function hasFallenBack(): boolean {
  const present = localStorage.getItem(stampKey);
  // One that is gone was emptied on purpose, or is for the second copy to fill.
  return present !== null && Number(present) < lastStamp;
}

/**
 * Has the key-value store say from now on which of its entries have no note yet; these are the first. Only for a store in which all others
 * are as their notes or the second copy have them.
 */
export function listLate(unnoted: ReadonlyMap<string, string | null>) {
  changed = new Map(unnoted);
  isListing = true;
}

/** Which entries had no note when the key-value store got this stamp, and whether each was removed. Null when nobody has listed them. */
export function lateEntries(stamp: number): ReadonlyMap<string, boolean> | null {
  try {
    const late = JSON.parse(localStorage.getItem(lateKey)!);
    return late.stamp === stamp ? new Map(late.entries) : null;
  } catch {
    return null;
  }
}

/** Says in a store that was put back by hand how recent it is. */
export const stampAnew = () => localStorage.setItem(stampKey, String(lastStamp));

/**
 * Brings back what a crash has taken out of the key-value store, then notes every change from now on. To be awaited before anybody
 * reads the store; never rejects. Notes that are later than `copiedUpTo` stay: the second copy does not have their entries yet.
 */
export async function openKeyJournal(copiedUpTo = Infinity): Promise<void> {
  try {
    const onDisk = localStorage.getItem(stampKey);
    stamp = Number(onDisk) || 0;
    lastStamp = stamp;
    // A store without any entry of this session was emptied on purpose. One that is only behind has been through a crash, after which
    // a browser may open its pages with their session again.
    if (onDisk !== null || !sessionStorage.getItem(sessionKey)) await bringBack(copiedUpTo);
    sessionStorage.setItem(sessionKey, '1');
  } catch (error) {
    console.warn('[Tintenkate] Die letzten Einstellungen konnten nicht geprüft werden:', error);
  }
  watchKeys(note);
  // An earlier run may have left entries without notes.
  void keysAreSafe();
}

async function bringBack(copiedUpTo: number) {
  const notes = await readNotes();
  const present = stamp;
  for (const { key, value, stamp: written } of notes) {
    if (written <= present) continue;
    if (value === null) removeKey(key);
    else storeText(key, value);
    stamp = written;
  }
  // After a reload the present stamp may so far exist in the browser's memory alone.
  const done = notes.filter(each => each.stamp <= Math.min(present, copiedUpTo, Date.now() - longestDelay));
  if (done.length) await transact('readwrite', failed, store => done.map(({ key }) => store.delete(prefix + key)).at(-1)!);
}

function note(key: string, value: string | null) {
  if (!isNoted(key)) return;
  changed.set(key, value);
  noted.delete(key);
  // The page may end before this entry has its note. Without a later stamp it would then pass for damage.
  if (isWriting && !noted.size && !hasFallenBack()) stampStore(nextStamp());
  void keysAreSafe();
}

/**
 * Stores values all or none, as `writeTogether`, and with them the notes of entries that are written right after it: the values are then
 * never found without those entries, even if the next moment brings a crash.
 */
export async function writeBefore(entries: Iterable<readonly [key: string, value: string | null]>, values: Values): Promise<void> {
  const now = nextStamp();
  const notes = [...entries].filter(([key]) => isNoted(key));
  noted = new Set(notes.map(([key]) => key));
  try {
    await writeTogether(
      values,
      notes.map(([key, value]) => [prefix + key, { key, value, stamp: now } satisfies Note]),
    );
  } finally {
    // The entries are written at once now, or never.
    setTimeout(() => noted.clear());
  }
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

function report(latest: string | null) {
  const next = lastingTrouble(latest);
  if (next === trouble) return;
  trouble = next;
  for (const listener of listeners) listener(next);
}

/** What changes while entries are being written goes into the next round, all of it together. */
async function writeAll(): Promise<boolean> {
  retry.cancel();
  while (changed.size) {
    underWay = changed;
    changed = new Map();
    try {
      await write([...underWay], nextStamp());
    } catch (error) {
      console.warn('[Tintenkate] Einstellungen sind noch nicht gegen einen Absturz gesichert:', error);
      changed = new Map([...underWay, ...changed]);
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

/** The browser's storage can break down in mid-run, and then shows what it had on the disk. What is under way now is newer. */
async function bringBackFallen(newer: ReadonlyMap<string, unknown>) {
  const onDisk = Number(localStorage.getItem(stampKey));
  for (const { key, value, stamp } of await readNotes()) {
    if (stamp <= onDisk || newer.has(key) || changed.has(key)) continue;
    if (value === null) removeKey(key);
    else storeText(key, value);
  }
}

function stampStore(now: number) {
  if (isListing) listEntries(now);
  localStorage.setItem(stampKey, String(now));
  lastStamp = now;
}

function listEntries(now: number) {
  const entries = [...underWay, ...changed].map(([key, value]) => [key, value === null]);
  try {
    localStorage.setItem(lateKey, JSON.stringify({ stamp: now, entries }));
  } catch {} // It is full. The earlier list is known by its stamp.
}

async function write(entries: [key: string, value: string | null][], now: number) {
  if (hasFallenBack()) await bringBackFallen(new Map(entries));
  // First: whoever finds this stamp on the disk finds the entries there as well.
  if (!noted.size) stampStore(now);
  await transact(
    'readwrite',
    failed,
    store => entries.map(([key, value]) => store.put({ key, value, stamp: now } satisfies Note, prefix + key)).at(-1)!,
  );
}
