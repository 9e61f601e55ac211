import { closeModal } from '../lib/ui/modal';
import type { Plan } from './plan';
import { onWorkLeft } from './shown-work';

/** The dialog of one entry of a plan. Every input is stored at once, so nothing is lost however it is closed. */
export abstract class LiveForm<Data, Entry extends { id: string }> {
  /** Of the entry whose form was opened last; null for one that has still to begin. */
  protected id: string | null = null;

  constructor(
    protected readonly dialog: HTMLElement,
    private readonly plan: Plan<Data>,
    private readonly entries: (data: Data) => Entry[],
  ) {
    dialog.addEventListener('input', () => this.save());
    onWorkLeft(() => {
      this.id = null;
      this.close();
    });
  }

  /** Writes what stands in the fields into the entry. */
  protected abstract take(entry: Entry): void;

  /** Adds the entry of a form that was opened without one. */
  protected begin?(data: Data): Entry;

  /** The entry whose form was opened last, while it exists. */
  get entry(): Entry | undefined {
    return this.#entryIn(this.plan.read());
  }

  close() {
    closeModal(this.dialog);
  }

  /** False when the store has refused it. */
  protected save(): boolean {
    return this.plan.change(data => {
      const entry = this.id === null ? this.begin?.(data) : this.#entryIn(data);
      if (entry) this.take(entry);
    });
  }

  #entryIn(data: Data): Entry | undefined {
    return this.entries(data).find(({ id }) => id === this.id);
  }
}
