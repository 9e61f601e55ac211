import { type Clock, Debounce, realClock } from '../../lib/async/clock';
import { whenIdle } from '../../lib/async/pause';

const longestIdleWait = 3000;
const retryAfter = 10_000;

/** What the autosave needs to know at the moment when it is due. */
export interface AutosaveSurroundings {
  save(): Promise<boolean>;
  /** Taking the text costs time, so the save waits until the window has nothing better to do. */
  mayWaitForIdle(): boolean;
  /** Whether the sheet still holds text that could be saved later. */
  holdsText(): boolean;
}

/** The save after a pause in typing. Every save of whatever origin cancels it. */
export class Autosave {
  readonly #pause: Debounce;
  #cancelIdle: (() => void) | null = null;

  constructor(
    private readonly studio: AutosaveSurroundings,
    clock: Clock = realClock,
    private readonly idle: typeof whenIdle = whenIdle,
  ) {
    this.#pause = new Debounce(() => this.#due(), clock);
  }

  /** Saves after the delay; an earlier schedule is replaced. */
  schedule(delay = 2500) {
    this.cancel();
    this.#pause.start(delay);
  }

  cancel() {
    this.#pause.cancel();
    this.#cancelIdle?.();
    this.#cancelIdle = null;
  }

  #due() {
    if (!this.studio.mayWaitForIdle()) {
      void this.#save();
      return;
    }
    this.#cancelIdle = this.idle(() => {
      this.#cancelIdle = null;
      void this.#save();
    }, longestIdleWait);
  }

  async #save() {
    if ((await this.studio.save()) || this.#pause.waiting || this.#cancelIdle) return;
    // Refused, for example while works are being switched. Nobody else would come back to this text.
    if (this.studio.holdsText()) this.schedule(retryAfter);
  }
}
