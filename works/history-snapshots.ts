/** The sheet as it was at one moment. */
export interface HistorySnapshot {
  readonly workId: string;
  readonly pages: readonly string[];
  /** Which editor element the author was in, and how many characters before the caret. */
  readonly editorIndex: number;
  readonly caret: number;
  readonly scroll: number;
}

const isSame = (one: HistorySnapshot, other: HistorySnapshot) =>
  one.pages.length === other.pages.length && one.pages.every((page, index) => page === other.pages[index]);

/** The steps of a sheet without editor, of one work at a time. */
export class HistorySnapshots {
  #steps: HistorySnapshot[] = [];
  #index = -1;

  get canUndo() {
    return this.#index > 0;
  }

  get canRedo() {
    return this.#index < this.#steps.length - 1;
  }

  /** Adds a step after the present one; what had been undone is gone then. Text that has not changed is no step. */
  add(step: HistorySnapshot, limit: number) {
    this.keepOnly(step.workId);
    const present = this.#steps[this.#index];
    if (present && isSame(present, step)) return;
    this.#steps = [...this.#steps.slice(0, this.#index + 1), step].slice(-limit);
    this.#index = this.#steps.length - 1;
  }

  /** Forgets the steps of another work: they must never get into this one. */
  keepOnly(workId: string) {
    if (!this.#steps.length || this.#steps[0]!.workId === workId) return;
    this.#steps = [];
    this.#index = -1;
  }

  undo(): HistorySnapshot | undefined {
    return this.canUndo ? this.#steps[--this.#index] : undefined;
  }

  redo(): HistorySnapshot | undefined {
    return this.canRedo ? this.#steps[++this.#index] : undefined;
  }
}
