import { type Clock, Debounce, realClock } from '../../lib/async/clock';
import type { LongText } from '../../lib/store/long-text';

/** Longer books live in the manuscript model alone. */
const longest = 180_000;

/** What the copy needs of the rest of the studio. */
export interface MirrorSurroundings {
  /** Whether the sheet holds a section of this work, and may be read. */
  isMounted(workId: string): boolean;
  flush(): void;
  persist(): Promise<boolean>;
  /** The length of the book's text. */
  length(): number;
  wholeBook(): LongText;
  write(workId: string, book: LongText): Promise<unknown>;
}

/**
 * Chapter mode saves only the manuscript model. The copy of the whole book beside it follows when nothing was saved for a while, so
 * that a long book is not written out at every pause.
 */
export class ChapterMirror {
  #workId = '';
  readonly #timer: Debounce;

  constructor(
    private readonly studio: MirrorSurroundings,
    clock: Clock = realClock,
  ) {
    this.#timer = new Debounce(() => void this.#write(this.#workId), clock);
  }

  schedule(workId: string, delay = 30_000) {
    this.#workId = workId;
    this.#timer.start(delay);
  }

  async #write(workId: string) {
    const { studio } = this;
    try {
      if (!studio.isMounted(workId)) return;
      studio.flush();
      if (!(await studio.persist()) || !studio.isMounted(workId) || studio.length() > longest) return;
      await studio.write(workId, studio.wholeBook());
    } catch (error) {
      console.warn('[Phase 4] HTML-Kompatibilitätsspiegel fehlgeschlagen:', error);
    }
  }
}
