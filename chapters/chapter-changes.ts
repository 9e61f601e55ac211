import { type Clock, realClock } from '../lib/async/clock';

const DOUBLE_CLICK = 1000;

/** Keeps one press of a button from doing its deed twice. */
export class ChangeGuard {
  #last = { at: Number.NEGATIVE_INFINITY, kind: '', index: -1 };

  constructor(private readonly clock: Pick<Clock, 'now'> = realClock) {}

  /** False when the same change of the same chapter was accepted less than a second ago. */
  accept(kind: string, index: number): boolean {
    const at = this.clock.now();
    if (this.#last.kind === kind && this.#last.index === index && at - this.#last.at < DOUBLE_CLICK) return false;
    this.#last = { at, kind, index };
    return true;
  }
}
