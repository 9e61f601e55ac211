import { Debounce } from '../../../lib/async/clock';
import { activeWorkId } from '../../../lib/store/key-value';
import type { ManuscriptBlock, ManuscriptModel } from '../records';
import { ModelStore } from './persistence';

/** The one manuscript in memory, and the way it is revised and written. */
export class Manuscript {
  state: ManuscriptModel | null = null;
  /** The work whose manuscript is held; empty before the first load or update. */
  workId = '';
  /** The last revision number given out. */
  revision = 0;
  readonly store = new ModelStore(workId => workId === (this.workId || activeWorkId()));
  readonly #write = new Debounce(() => void this.persistNow());

  /** Makes the next revision. The one before it stays as it was. */
  revise(blocks: readonly ManuscriptBlock[], reason = 'edit'): ManuscriptModel {
    this.workId ||= activeWorkId();
    this.revision = this.store.nextRevision(this.workId, this.revision);
    this.state = { version: 1, workId: this.workId, revision: this.revision, updatedAt: Date.now(), reason, blocks };
    return this.state;
  }

  /** Writes soon; each call starts the waiting anew, so that a stream of changes is written once. */
  schedulePersist(delay = 0) {
    this.#write.start(Math.max(80, Number(delay) || 350));
  }

  cancelScheduled() {
    this.#write.cancel();
  }

  /** Writes other blocks as a newer revision than the one in memory, which no write of that one undoes. */
  storeInstead(blocks: readonly ManuscriptBlock[], reason: string): Promise<boolean> {
    if (!this.state) return Promise.resolve(false);
    return this.store.write({ ...this.state, revision: this.store.nextRevision(this.workId, this.revision), reason, blocks });
  }

  persistNow(): Promise<boolean> {
    return this.state ? this.store.write(this.state) : Promise.resolve(false);
  }
}
