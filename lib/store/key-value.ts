import { studioKeys } from './stored-keys';

/** What a read found. "Missing" and "could not be read" are different answers: only the first may be replaced. */
export type Read<T> = { state: 'found'; value: T } | { state: 'missing' } | { state: 'failed'; text: string | null; error: unknown };

let keepWhole = () => {};

/** Has one function called before the store is used. It puts back what a wipe has taken, so that nobody takes that for "missing". */
export function guardTexts(heal: () => void) {
  keepWhole = heal;
}

/** Reads text of the key-value store. */
export function readText(key: string): Read<string> {
  try {
    keepWhole();
    const value = localStorage.getItem(key);
    return value === null ? { state: 'missing' } : { state: 'found', value };
  } catch (error) {
    return { state: 'failed', text: null, error };
  }
}

/** Reads JSON of the key-value store; text that is no JSON, or that the check refuses, is a failed read. */
export function readJson<T = unknown>(key: string, check: (value: unknown) => value is T = (value): value is T => true): Read<T> {
  const text = readText(key);
  if (text.state !== 'found') return text;
  try {
    const value: unknown = JSON.parse(text.value);
    if (check(value)) return { state: 'found', value };
    return { state: 'failed', text: text.value, error: new TypeError(`Unerwarteter Inhalt unter ${key}`) };
  } catch (error) {
    return { state: 'failed', text: text.value, error };
  }
}

/** The stored text, or the fallback when there is none or it can't be read. For settings. */
export function textOr(key: string, fallback: string): string {
  const read = readText(key);
  return read.state === 'found' ? read.value : fallback;
}

/** The stored value, or the fallback when there is none or none that can be read. For settings, never before a write-back. */
export function jsonOr<T>(key: string, fallback: T): T {
  const read = readJson<T>(key);
  return read.state === 'found' && read.value !== null ? read.value : fallback;
}

type Listener = (key: string, value: string | null) => void;

const listeners = new Set<Listener>();

/** Has every entry that is written, or removed (null), told to the listener. */
export function watchKeys(listener: Listener) {
  listeners.add(listener);
}

function onChange(key: string, value: string | null) {
  for (const listener of listeners) listener(key, value);
}

let makeRoom: () => boolean = () => false;

/** Has one function asked for room whenever the store refuses an entry. It answers whether it has removed anything. */
export function whenFull(remove: typeof makeRoom) {
  makeRoom = remove;
}

/** Stores text; throws when the store refuses, and then the earlier value stands. */
export function storeText(key: string, value: string) {
  keepWhole();
  for (;;) {
    try {
      localStorage.setItem(key, value);
      break;
    } catch (error) {
      if (!makeRoom()) throw error;
    }
  }
  onChange(key, value);
}

/** Like `storeText`, but answers false when the store refuses. */
export function writeText(key: string, value: string): boolean {
  try {
    storeText(key, value);
    return true;
  } catch (error) {
    console.warn('[Tintenkate] Eintrag nicht gespeichert:', key, error);
    return false;
  }
}

/** Stores a value as JSON; false when the store refuses. */
export function writeJson(key: string, value: unknown): boolean {
  return writeText(key, JSON.stringify(value));
}

/** Removes an entry; a store that cannot be reached is left alone. */
export function removeKey(key: string) {
  try {
    keepWhole();
    localStorage.removeItem(key);
    onChange(key, null);
  } catch {}
}

/** All keys of the key-value store that begin with the given text. Throws when the store can't be read. */
export function textKeys(prefix = ''): string[] {
  keepWhole();
  return Object.keys(localStorage).filter(key => key.startsWith(prefix));
}

/** The id of the open work, read at each call. */
export function activeWorkId(): string {
  const read = readText(studioKeys.activeWork.name);
  return (read.state === 'found' && read.value) || 'default';
}

/** Puts text that could not be read aside before something new takes its place. False when even that fails. */
export function setAside(key: string, text: string | null): boolean {
  return text === null || writeText(`${key}.unlesbar.${Date.now()}`, text);
}
