import { type Clock, Debounce, realClock } from '../../lib/async/clock';
import { Queue } from '../../lib/async/queue';
import { reasonOf } from '../../lib/text';
import { lengthOf, type Pages, smallBook } from '../page-copies';
import type { RecoveryCheckpoint } from '../published';
import { type Dismissal, longestCopy } from './copy';

const pause = 1600;
const pauseInLongBooks = 4000;
/** However long the author goes on typing, no more than this is ever at risk. */
const latest = 10000;
const tooLong = 'Notfallkopie überschreitet die Obergrenze (4 Mio. HTML-Zeichen).';

/** What the journal needs of the rest of the studio. */
export interface JournalSurroundings {
  repairing(): boolean;
  activeWork(): string;
  chapterMode(): boolean;
  mayCapture(): boolean;
  /** Whether the sheet's present text is stored already. */
  isSaved(): boolean;
  save(): Promise<boolean>;
  /** That of the manuscript in memory. */
  revision(): number | undefined;
  /** The sheet's text as pages; throws when it can't be taken. */
  pages(): Pages;
  /** True once the indexed store has confirmed the copy. */
  write(copy: RecoveryCheckpoint): Promise<boolean>;
  /** Writes the copy at once into the key-value store; false when that refuses. */
  writeSmall(copy: RecoveryCheckpoint): boolean;
}

/** Keeps a copy of what was typed since the last save, for the case that the program dies before the next one. */
export class RecoveryJournal {
  readonly figures: { lastCheckpointAt: number; lastError: string | null } = { lastCheckpointAt: 0, lastError: null };
  /** The last copy that was taken, and the work it is of. */
  lastCopy: (Dismissal & { workId: string }) | null = null;
  #queue = new Queue();
  #timer: Debounce;
  #workId = '';
  #firstChange = 0;

  constructor(
    private readonly studio: JournalSurroundings,
    private readonly clock: Clock = realClock,
  ) {
    this.#timer = new Debounce(() => void this.#due(), clock);
  }

  get waiting() {
    return this.#timer.waiting;
  }

  /** Tells that something was typed. Cheap enough for every keystroke. */
  typed(long = false) {
    const { studio, clock } = this;
    if (studio.repairing()) return;
    const workId = studio.activeWork();
    if (workId !== this.#workId) this.#firstChange = 0;
    this.#workId = workId;
    this.#firstChange ||= clock.now();
    const left = Math.max(0, this.#firstChange + latest - clock.now());
    // A mounted chapter is no copy of the book. There the save itself comes early enough.
    this.#timer.start(studio.chapterMode() ? left : Math.min(left, long ? pauseInLongBooks : pause));
  }

  async #due() {
    this.#firstChange = 0;
    const { studio } = this;
    if (studio.activeWork() !== this.#workId) return;
    if (studio.chapterMode() || !(await this.capture(this.#workId))) await studio.save();
  }

  /** Takes a copy now. False when none was written, except that a text which is stored already needs none. */
  async capture(workId: string): Promise<boolean> {
    const { studio } = this;
    if (studio.repairing() || studio.chapterMode() || studio.activeWork() !== workId || !studio.mayCapture()) return false;
    if (studio.isSaved()) return true;
    let pages: Pages;
    try {
      pages = studio.pages();
    } catch (error) {
      console.warn('[Tintenkate] Recovery-Snapshot konnte nicht erfasst werden:', error);
      return this.#failed(reasonOf(error));
    }
    // Pictures can make it a hundred times too long; joined, it would hold the window.
    if (lengthOf(pages) > longestCopy) return this.#failed(tooLong);
    return this.write({ version: 2, workId, capturedAt: this.clock.now(), revision: studio.revision(), pages: pages.map(String) });
  }

  /** Writes a copy after all earlier ones, into one store or both. */
  write(copy: RecoveryCheckpoint): Promise<boolean> {
    const length = lengthOf(copy.pages);
    if (!copy.pages.length || length > longestCopy) {
      return Promise.resolve(this.#failed(tooLong));
    }
    this.lastCopy = { workId: copy.workId, capturedAt: copy.capturedAt, length };
    return this.#queue.add(async () => {
      const written = await this.studio.write(copy);
      const writtenSmall = length <= smallBook && this.studio.writeSmall(copy);
      if (!written && !writtenSmall) return this.#failed('Recovery konnte weder in IndexedDB noch lokal geschrieben werden.');
      this.figures.lastCheckpointAt = copy.capturedAt;
      this.figures.lastError = null;
      return true;
    });
  }

  #failed(reason: string): false {
    this.figures.lastError = reason;
    return false;
  }
}
