import { type Clock, Debounce, realClock } from '../lib/clock';
import { whenIdle } from '../lib/pause';

/** While an author never pauses, the debounced autosave never comes. So long may typing stay without one. */
export const latestSave = 10_000;
const idleWait = 3000;

/** What the autosave needs to know at the moment when it is due. */
export interface AutosaveSurroundings {
  save(): Promise<boolean>;
  /** Taking the text costs time, so the save waits until the window has nothing better to do. */
  mayWaitForIdle(): boolean;
  /** No recovery copies are taken, so the autosave alone protects what is being typed. */
  isOnlyProtection(): boolean;
  /** Whether the sheet still holds text that could be saved later. */
  holdsText(): boolean;
}

/** The save after a pause in typing. Every save of whatever origin cancels it. */
export class Autosave {
  readonly #pause: Debounce;
  readonly #latest: Debounce;
  #cancelIdle: (() => void) | null = null;

  constructor(
    private readonly studio: AutosaveSurroundings,
    clock: Clock = realClock,
    private readonly idle: typeof whenIdle = whenIdle,
  ) {
    this.#pause = new Debounce(() => this.#due(), clock);
    this.#latest = new Debounce(() => {
      if (this.studio.isOnlyProtection()) this.#save();
    }, clock);
  }

  /** Saves after the delay; an earlier schedule is replaced. */
  schedule(delay = 2500) {
    this.#cancelPause();
    this.#pause.start(delay);
  }

  /** The author has changed the text. The first change since the last save decides when one has to come at the latest. */
  noteInput() {
    if (!this.#latest.waiting) this.#latest.start(latestSave);
  }

  cancel() {
    this.#cancelPause();
    this.#latest.cancel();
  }

  #cancelPause() {
    this.#pause.cancel();
    this.#cancelIdle?.();
    this.#cancelIdle = null;
  }

  #due() {
    if (!this.studio.mayWaitForIdle()) return this.#save();
    this.#cancelIdle = this.idle(() => {
      this.#cancelIdle = null;
      this.#save();
    }, idleWait);
  }

  async #save() {
    if ((await this.studio.save()) || this.#pause.waiting || this.#cancelIdle) return;
    // Refused, for example while works are being switched. Nobody else would come back to this text.
    if (this.studio.holdsText()) this.schedule(latestSave);
  }
}
