import { activeWorkId } from '../lib/store/key-value';
import type { LockHolder, SessionLock, SheetPhase, TintenkateSession } from './published';
import { type SheetOnPage, sheetOnPage } from './sheet-on-page';

/**
 * What the sheet holds, and the lock for whoever changes works. Only the load and `mountSheet` move the phases; everybody
 * else asks.
 */
export class SheetSession implements TintenkateSession {
  #phase: SheetPhase = 'none';
  /** The work of the latest mount, also of one that failed. */
  #workId: string | null = null;
  #lock: SessionLock | null = null;
  /** Resolves when the newest request for the lock has been served and released. */
  #released: Promise<void> = Promise.resolve();
  #listeners = new Set<(session: TintenkateSession) => void>();
  #settled = new Set<() => Promise<unknown>>();

  constructor(
    private readonly sheet: SheetOnPage,
    private readonly activeWork: () => string = activeWorkId,
  ) {}

  get phase() {
    return this.#phase;
  }

  get workId() {
    return this.#phase === 'live' || this.#phase === 'plain' ? this.#workId : null;
  }

  get lockedBy() {
    return this.#lock?.holder ?? null;
  }

  mayCapture(lock?: SessionLock): boolean {
    return this.holdsText() && this.workId === this.activeWork() && (this.#lock === null || this.#lock === lock);
  }

  /** Whether another work has become the active one although nobody loads it, as a second window can bring about. */
  isForeign(): boolean {
    return this.#lock === null && this.holdsText() && this.workId !== this.activeWork();
  }

  /** Whether there is text in the sheet at all, of whatever work and whoever holds the lock. */
  holdsText(): boolean {
    return (this.#phase === 'live' || this.#phase === 'plain') && this.sheet.has(this.#phase);
  }

  async acquire(holder: LockHolder): Promise<SessionLock> {
    const earlier = this.#released;
    let free!: () => void;
    this.#released = new Promise(resolve => {
      free = resolve;
    });
    await earlier;
    const lock: SessionLock = {
      holder,
      release: () => {
        if (this.#lock !== lock) return;
        this.#lock = null;
        this.#changed();
        free();
      },
    };
    this.#lock = lock;
    this.#changed();
    // What was on its way before belongs to the work that was open then; nothing may be replaced under it.
    await Promise.allSettled([...this.#settled].map(settled => settled()));
    return lock;
  }

  async whenFree(): Promise<void> {
    for (let latest: Promise<void> | null = null; latest !== this.#released; ) {
      latest = this.#released;
      await latest;
    }
  }

  /** For writers with a queue of their own: the next holder gets the lock only when this has resolved. */
  finishBeforeLock(settled: () => Promise<unknown>) {
    this.#settled.add(settled);
  }

  rebuilt() {
    if (this.#phase === 'none' || this.#phase === 'loading') return;
    this.#phase = this.sheet.has('plain') ? 'plain' : 'failed';
    this.#changed();
  }

  onChange(listener: (session: TintenkateSession) => void) {
    this.#listeners.add(listener);
    return () => {
      this.#listeners.delete(listener);
    };
  }

  /** A load begins. Call the result when it fails before its mount: the sheet then counts as what it was. */
  beginLoad(): () => void {
    const before = this.#phase;
    this.#phase = 'loading';
    this.#changed();
    return () => {
      if (this.#phase !== 'loading') return;
      this.#phase = before;
      this.#changed();
    };
  }

  /** The sheet was built anew for this work, with a live editor or only with a notice. Called by `mountSheet`. */
  mounted(workId: string, live: boolean) {
    this.#phase = live ? 'live' : 'failed';
    this.#workId = workId;
    this.#changed();
  }

  #changed() {
    this.sheet.setReadOnly(this.#lock !== null || this.#phase === 'loading' || this.#phase === 'failed');
    for (const listener of this.#listeners) {
      try {
        listener(this);
      } catch (error) {
        console.error('[Tintenkate] Folge eines Zustandswechsels des Schreibblatts fehlgeschlagen:', error);
      }
    }
  }
}

export const session = new SheetSession(sheetOnPage);

export function installSession() {
  window.TintenkateSession = session;
}
