import { type Clock, realClock } from '../../lib/async/clock';
import { Queue } from '../../lib/async/queue';
import { reasonOf } from '../../lib/text';
import type { SessionLock, SwitchStatus, WorkRecord } from '../published';
import type { Loss } from './lost-manuscript';

/** What a switch needs of the rest of the studio. */
export interface SwitchSurroundings {
  lock(): Promise<SessionLock>;
  activeWork(): string;
  findWork(id: string): WorkRecord | undefined;
  /** Whether there is text in the sheet that would be lost. */
  sheetHoldsText(): boolean;
  /** Resolves true when all of the sheet's text is stored. */
  save(lock: SessionLock): Promise<boolean>;
  syncEntry(lock: SessionLock): void;
  /** The first text of a work that has none stored, also when it needs none. Rejects when the store can't be read. */
  firstPages(work: WorkRecord): Promise<readonly string[]>;
  /** What is left of a work that has lost its manuscript; null for every other. Rejects when the store can't be read. */
  findLoss(work: WorkRecord): Promise<Loss | null>;
  /** True when the work's manuscript was beyond reading and is gone now. Never rejects. */
  dropUnreadable(id: string): Promise<boolean>;
  alarm(message: string): void;
  /** Notes what the stores hold of the open book before the next one is opened; the result puts it back. Rejects when it can't be read. */
  rememberOpenBook(next: string): Promise<() => Promise<void>>;
  writePages(pages: readonly string[]): Promise<boolean>;
  /** Makes the work the active one, with its settings and pages. Throws when the store refuses. */
  activate(work: WorkRecord, pages: readonly string[]): void;
  load(pages: readonly string[]): Promise<void>;
  /** Loads the work that is active already; its stored copies go before these pages. */
  reload(work: WorkRecord, pages: readonly string[]): Promise<void>;
  touchEntry(id: string): void;
  warn(message: string): void;
  /** The new work is open and everything may be used again. */
  opened(id: string, onOpened: (() => void) | null): void;
}

const stopped = 'Werkwechsel abgebrochen';

/** Opens works, one after the other. Until a work is loaded, the one before it can be had back as it was. */
export class WorkSwitch {
  #queue = new Queue();
  #status: SwitchStatus = {
    busy: false,
    attempts: 0,
    successful: 0,
    unsuccessful: 0,
    lastDurationMs: 0,
    longestDurationMs: 0,
    lastTarget: null,
    lastError: null,
  };

  constructor(
    private readonly studio: SwitchSurroundings,
    private readonly clock: Clock = realClock,
  ) {}

  status(): SwitchStatus {
    return { ...this.#status };
  }

  open(id: string, skipSave = false, onOpened: (() => void) | null = null): Promise<boolean> {
    return this.#queue.add(async () => {
      const status = this.#status;
      const started = this.clock.now();
      status.busy = true;
      status.attempts++;
      status.lastTarget = String(id);
      let isOpen = false;
      try {
        isOpen = await this.#run(String(id), skipSave);
        status.lastError = isOpen ? null : `${stopped} oder Zielwerk nicht gefunden`;
      } catch (error) {
        status.lastError = reasonOf(error);
        throw error;
      } finally {
        status[isOpen ? 'successful' : 'unsuccessful']++;
        status.lastDurationMs = Math.round(this.clock.now() - started);
        status.longestDurationMs = Math.max(status.longestDurationMs, status.lastDurationMs);
        status.busy = false;
      }
      if (isOpen) this.clock.after(180, () => this.#settle(String(id), onOpened));
      return isOpen;
    });
  }

  #settle(id: string, onOpened: (() => void) | null) {
    if (this.studio.activeWork() === id && !this.#status.busy) this.studio.opened(id, onOpened);
  }

  async #run(id: string, skipSave: boolean): Promise<boolean> {
    const { studio } = this;
    const lock = await studio.lock();
    try {
      // A sheet without text has nothing to save; that also lets an author go on whose book could not be loaded.
      if (!skipSave && studio.sheetHoldsText()) {
        if (!(await studio.save(lock))) {
          return this.#stop('Das aktuelle Manuskript konnte nicht sicher gespeichert werden.');
        }
        studio.syncEntry(lock);
      }
      const work = studio.findWork(id);
      if (!work) return false;
      return await this.#change(work);
    } finally {
      lock.release();
    }
  }

  async #change(work: WorkRecord): Promise<boolean> {
    const { studio } = this;
    const id = String(work.id);
    let pages: readonly string[];
    let loss: Loss | null;
    let putBack: () => Promise<void>;
    try {
      loss = await studio.findLoss(work);
      pages = loss?.pages ?? (await studio.firstPages(work));
      putBack = await studio.rememberOpenBook(id);
    } catch (error) {
      console.error('[Tintenkate] Werkwechsel: vorheriger Seitenspiegel nicht lesbar:', error);
      return this.#stop('Der aktuelle Manuskriptspiegel ist nicht lesbar.');
    }
    // An empty page in its place would pass for the book.
    if (loss && !loss.pages) {
      studio.alarm(loss.message);
      return false;
    }
    // The copies of the work that is active already may be the only text it has.
    const isActive = studio.activeWork() === id;
    if (!isActive && !(await studio.writePages(pages))) {
      return this.#stop('Die Seiten konnten nicht sicher gespeichert werden. Das bisherige Buch bleibt geöffnet.');
    }
    try {
      if (isActive && !loss) await studio.reload(work, pages);
      else {
        if (!isActive) studio.activate(work, pages);
        await studio.load(pages);
      }
    } catch (error) {
      console.error('[Tintenkate] Werkwechsel: Manuskript konnte nicht geladen werden:', error);
      await putBack();
      if (await studio.dropUnreadable(id)) return this.#change(work);
      return this.#stop('Das Zielmanuskript konnte nicht geladen werden. Bitte schließe die Tintenkate nicht und prüfe dein Backup.');
    }
    studio.touchEntry(id);
    if (loss) studio.alarm(loss.message);
    return true;
  }

  #stop(reason: string): false {
    this.studio.warn(`${stopped}: ${reason}`);
    return false;
  }
}
