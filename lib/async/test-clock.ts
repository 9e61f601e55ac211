import type { Clock } from './clock';

/** A clock that tests move by hand. */
export class TestClock implements Clock {
  #time = 0;
  #timers: { due: number; action: () => void }[] = [];

  constructor(start = 0) {
    this.#time = start;
  }

  now() {
    return this.#time;
  }

  after(delay: number, action: () => void) {
    const timer = { due: this.#time + delay, action };
    this.#timers.push(timer);
    return () => {
      this.#timers = this.#timers.filter(other => other !== timer);
    };
  }

  /** Lets time pass; every timer that falls due runs at its own moment, in order. Waits for what they set going. */
  async pass(duration: number) {
    const end = this.#time + duration;
    for (;;) {
      const next = this.#timers.filter(timer => timer.due <= end).sort((a, b) => a.due - b.due)[0];
      if (!next) break;
      this.#timers = this.#timers.filter(timer => timer !== next);
      this.#time = Math.max(this.#time, next.due);
      next.action();
      await new Promise(resolve => setImmediate(resolve));
    }
    this.#time = end;
  }
}
