import { activeWorkId, readJson, setAside, writeJson } from './key-value';
import { RefusalNotice } from './refusals';

interface RecordKind<T> {
  /** The key for a work's id; take it from `workKeys`. */
  key: (workId: string) => string;
  /** Whether stored JSON is such a record at all. What is not gets put aside before it is overwritten. */
  isShape: (stored: unknown) => boolean;
  /** Makes a complete record of what passed the check, or of null when there is none. Unknown members should pass through. */
  normalise: (stored: unknown) => T;
  /** Names it in the notice about refused writes; see `RefusalNotice`. */
  what?: string;
}

/** The record of one work. It stays that work's, whichever is opened later. */
export interface WorkRecordHandle<T> {
  readonly workId: string;
  /** Whether its work is still the open one. Ask after every wait, before showing anything. */
  isActive(): boolean;
  /** Whether anything is stored, readable or not. */
  exists(): boolean;
  read(): T;
  /** Replaces the stored record; false when the store refused, and then nothing has changed. */
  write(record: T): boolean;
  /** Reads, changes and writes in one turn; answers like `write`. */
  change(change: (record: T) => T): boolean;
}

/** For `isShape`: JSON that is an object and no list. */
export const isObject = (value: unknown): value is Record<string, unknown> => typeof value === 'object' && !!value && !Array.isArray(value);

/** Whether a value may stand where `usual` does: only text for text, and no record or list for anything else that is none. */
function fits(value: unknown, usual: unknown): boolean {
  if (typeof usual === 'string') return typeof value === 'string';
  return typeof value !== 'object' || value === null || usual === undefined || typeof usual === 'object';
}

/** For `normalise`: those of the stored members that fit over the defaults. */
export function overDefaults<T extends object>(defaults: T, stored: unknown): T {
  const members = Object.entries(isObject(stored) ? stored : {});
  return { ...defaults, ...Object.fromEntries(members.filter(([name, value]) => fits(value, Reflect.get(defaults, name)))) };
}

/** One JSON value for each work, in `localStorage`. What can't be read is put aside before it is overwritten. */
export class WorkRecordStore<T> {
  readonly #notice: RefusalNotice;

  constructor(private readonly kind: RecordKind<T>) {
    this.#notice = new RefusalNotice(kind.what);
  }

  /** The record of this work, by default of the one that is open now. Take it when the work begins, not when it is written. */
  of(workId = activeWorkId()): WorkRecordHandle<T> {
    const { isShape, normalise } = this.kind;
    const key = this.kind.key(workId);
    const stored = () => readJson(key, (value): value is unknown => value === null || isShape(value));
    const change = (change: (record: T) => T) => {
      const before = stored();
      // Without its text there is no telling what would be overwritten.
      if (before.state === 'failed' && (before.text === null || !setAside(key, before.text))) return this.#notice.after(false);
      return this.#notice.after(writeJson(key, change(normalise(before.state === 'found' ? before.value : null))));
    };
    return {
      workId,
      isActive: () => activeWorkId() === workId,
      exists: () => stored().state !== 'missing',
      read() {
        const read = stored();
        return normalise(read.state === 'found' ? read.value : null);
      },
      write: record => change(() => record),
      change,
    };
  }
}
