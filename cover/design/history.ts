import { type Cover, completeCover } from './record';

/** The picture stands beside the text, so that sixty snapshots share one copy of it. */
interface Snapshot {
  text: string;
  image: string;
}

const most = 60;

const snapshotOf = (cover: Cover): Snapshot => ({ text: JSON.stringify({ ...cover, image: '' }), image: cover.image });
const coverOf = ({ text, image }: Snapshot) => completeCover({ ...JSON.parse(text), image });

/** The steps of one cover, for undo and redo. The newest is the cover as it is. */
export class CoverHistory {
  readonly #history: Snapshot[];
  #future: Snapshot[] = [];

  constructor(first: Cover) {
    this.#history = [snapshotOf(first)];
  }

  get canUndo() {
    return this.#history.length > 1;
  }

  get canRedo() {
    return this.#future.length > 0;
  }

  /** A cover that is as it was makes no step and leaves what can be redone. */
  record(cover: Cover) {
    const snapshot = snapshotOf(cover);
    const newest = this.#history.at(-1)!;
    if (snapshot.text === newest.text && snapshot.image === newest.image) return;
    if (this.#history.push(snapshot) > most) this.#history.shift();
    this.#future = [];
  }

  /** The cover before the newest step; null when there is none. */
  undo(): Cover | null {
    if (!this.canUndo) return null;
    this.#future.push(this.#history.pop()!);
    return coverOf(this.#history.at(-1)!);
  }

  redo(): Cover | null {
    const next = this.#future.pop();
    if (!next) return null;
    this.#history.push(next);
    return coverOf(next);
  }
}
