/** What timers need of the world. Pass another one in tests. */
export interface Clock {
  now(): number;
  /** Calls back after the delay; the result cancels it. */
  after(delay: number, action: () => void): () => void;
}

export const realClock: Clock = {
  now: () => Date.now(),
  after(delay, action) {
    const timer = setTimeout(action, delay);
    return () => clearTimeout(timer);
  },
};

/** A timer that starts anew at each call and runs its action once after the last one. */
export class Debounce {
  #cancel: (() => void) | null = null;

  constructor(
    private readonly action: () => void,
    private readonly clock: Clock = realClock,
  ) {}

  start(delay: number) {
    this.cancel();
    this.#cancel = this.clock.after(delay, () => {
      this.#cancel = null;
      this.action();
    });
  }

  cancel() {
    this.#cancel?.();
    this.#cancel = null;
  }

  get waiting(): boolean {
    return this.#cancel !== null;
  }
}
