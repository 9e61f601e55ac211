import type { WorkRecordHandle } from '../store/work-record';
import { el } from './dom';
import { isFocusIdle } from './focus';

type List<T> = WorkRecordHandle<T[]>;

interface Deleted<T> {
  workId: string;
  entry: T;
  /** What stood below it, from top to bottom. */
  below: string[];
}

/** Puts it above the first of those that stood below it, else at the end. */
function putBack<T extends { id: string }>(entries: readonly T[], { entry, below }: Deleted<T>): T[] {
  if (entries.some(({ id }) => id === entry.id)) return [...entries];
  const places = new Map(entries.map(({ id }, index) => [id, index]));
  const next = below.find(id => places.has(id));
  return entries.toSpliced(next === undefined ? entries.length : places.get(next)!, 0, entry);
}

/**
 * For lists whose cards are deleted without a question. The deletion is stored at once; in the card's place a line offers to undo it
 * until `forget` is called, which the drawer does when it closes.
 */
export class DeletedCards<T extends { id: string }> {
  #deleted: Deleted<T>[] = [];
  #rows = new Map<string, HTMLElement>();

  constructor(
    /** Names an entry before "gelöscht." */
    private readonly nameOf: (entry: T) => string,
    /** Stores a change of the list and draws it anew; false when the store refuses. */
    private readonly change: (list: List<T>, change: (entries: T[]) => T[]) => boolean,
  ) {}

  /** The cards of the list, and the lines among them. */
  rows(list: List<T>, card: (entry: T) => HTMLElement, isWanted: (entry: T) => boolean = () => true): HTMLElement[] {
    const stored = new Set(list.read().map(({ id }) => id));
    const entries = this.#withDeleted(list).filter(isWanted);
    this.#rows = new Map(entries.map(entry => [entry.id, stored.has(entry.id) ? card(entry) : this.#line(list, entry)]));
    return [...this.#rows.values()];
  }

  delete(list: List<T>, { id }: T) {
    const entries = this.#withDeleted(list);
    const index = entries.findIndex(entry => entry.id === id);
    if (index < 0) return;
    const deleted = { workId: list.workId, entry: entries[index]!, below: entries.slice(index + 1).map(entry => entry.id) };
    this.#deleted = [...this.#deleted, deleted];
    if (!this.#changeRow(id, () => this.change(list, stored => stored.filter(entry => entry.id !== id)))) this.#drop(deleted);
  }

  forget() {
    this.#deleted = [];
  }

  #withDeleted(list: List<T>): T[] {
    return this.#deleted.filter(({ workId }) => workId === list.workId).reduce(putBack, list.read());
  }

  #line(list: List<T>, entry: T) {
    const undo = (event: MouseEvent) => {
      // The second half of a double click on what deletes.
      if (event.detail > 1) return;
      const deleted = this.#deleted.find(each => each.entry === entry);
      if (deleted && this.#changeRow(entry.id, () => this.change(list, stored => putBack(stored, deleted)))) this.#drop(deleted);
    };
    const button = el('button', { type: 'button', class: 'tk-small tk-quiet', onclick: undo }, 'Rückgängig');
    const words = `${this.nameOf(entry)} gelöscht.`;
    // Named as a group, so that a screen reader says it when the button gets the focus.
    return el('div', { class: 'tk-row', role: 'group', 'aria-label': words }, el('span', { class: 'tk-grow' }, words), button);
  }

  #drop(deleted: Deleted<T>) {
    this.#deleted = this.#deleted.filter(each => each !== deleted);
  }

  /** Who works by keys finds the way back under them, while a click leaves the next key to the text. */
  #changeRow(id: string, change: () => boolean): boolean {
    const hasKeys = !isFocusIdle();
    const isChanged = change();
    if (hasKeys) [...(this.#rows.get(id)?.querySelectorAll('button') ?? [])].at(-1)?.focus({ preventScroll: true });
    return isChanged;
  }
}
