import { replyText } from '../ai/published';
import { endsWithWindow } from '../lib/long-work';
import { isObject, WorkRecordStore } from '../lib/store/work-record';
import { mayChangePlans, shownWork } from './shown-work';

interface PlanKind<T> {
  key: (workId: string) => string;
  /** Names it in the notice about refused writes. */
  what: string;
  isShape: (stored: unknown) => boolean;
  /** Makes a complete record of stored JSON that has the shape. */
  normalise: (stored: never) => T;
  /** What a work begins with, made anew at each call. */
  seed: () => T;
  /** What stands in for a record that can't be read; the seed unless given. */
  unreadable?: () => T;
  /** A refused change stays on the screen and goes into the store with the next one that is taken. */
  keepsRefused?: boolean;
}

/** One kind of planning, as each work stores it. Nothing is kept in memory that the store has. */
export class Plan<T> {
  readonly #store: WorkRecordStore<unknown>;
  readonly #refused = new Map<string, T>();
  #warnNoMore = () => {};
  readonly #listeners = new Set<(plan: T) => void>();

  constructor(private readonly kind: PlanKind<T>) {
    this.#store = new WorkRecordStore({ ...kind, normalise: stored => stored });
  }

  read(workId = shownWork()): T {
    return this.kind.normalise(this.inFile(workId) as never);
  }

  /** The record as a project file has it: as it is stored, or what the panels show where none is stored or can be read. */
  inFile(workId: string): unknown {
    const { seed, unreadable = seed } = this.kind;
    const record = this.#store.of(workId);
    return this.#refused.get(workId) ?? record.read() ?? (record.exists() ? unreadable() : seed());
  }

  /** Lets `edit` change the shown work's record in place and stores it. False when it was refused or the work is being left. */
  change(edit: (plan: T) => unknown): boolean {
    if (!mayChangePlans()) return false;
    const workId = shownWork();
    const plan = this.read(workId);
    edit(plan);
    const isStored = this.rewrite(workId, plan);
    if (isStored) this.#refused.delete(workId);
    else if (this.kind.keepsRefused) this.#refused.set(workId, plan);
    this.#warnNoMore();
    if (this.#refused.size) {
      this.#warnNoMore = endsWithWindow(() => `Noch nicht gespeichert: ${this.kind.what}. Der Speicher-Doktor zeigt, was Platz braucht.`);
    }
    for (const listener of this.#listeners) listener(isStored ? plan : this.read(workId));
    return isStored;
  }

  /** Stores a record that says the same in other words, so nobody is told. */
  rewrite(workId: string, plan: T): boolean {
    return this.#store.of(workId).write(plan);
  }

  /** Whether the screen shows a change that the store has not taken. */
  get hasRefusedChange(): boolean {
    return this.#refused.has(shownWork());
  }

  /** Calls back after every attempt to change it, with the record as it stands then. */
  onChange(listener: (plan: T) => void) {
    this.#listeners.add(listener);
  }
}

/** A stored member as text. Project files and older model replies may have left numbers or lists there. */
export const storedText = (value: unknown): string => (typeof value === 'string' ? value : replyText(value));

/** The entries of a stored list, each with an id and these members as texts. Other members pass through. */
export function storedEntries<T>(list: unknown, texts: readonly (keyof T & string)[]): T[] {
  return (Array.isArray(list) ? list : []).filter(isObject).map((stored, index) => {
    const entry: Record<string, unknown> = { ...stored };
    for (const name of texts) entry[name] = storedText(stored[name]) || (name === 'id' ? `${storedText(stored.name)}#${index}` : '');
    return entry as T;
  });
}

/** The prefix and the present time, or the next moment that no entry has. */
export function freshId(prefix: string, entries: readonly { id: string }[]): string {
  let time = Date.now();
  while (entries.some(({ id }) => id === `${prefix}${time}`)) time++;
  return `${prefix}${time}`;
}

/** Random base-36 characters for ids that are made in the same millisecond. */
export const randomTail = (length: number) => Array.from({ length }, () => Math.floor(Math.random() * 36).toString(36)).join('');

/** Takes the entries that match out of the list itself. */
export function removeFrom<T>(list: T[], matches: (entry: T) => boolean) {
  list.splice(0, list.length, ...list.filter(entry => !matches(entry)));
}
