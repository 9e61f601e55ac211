import { type Clock, Debounce, realClock } from '../../lib/async/clock';

/** Milliseconds; pairs are for a short and for a long manuscript. */
export interface Timing {
  /** From the last edit to the run. */
  delay: readonly [number, number];
  /** How long ago the last key must have been by then. */
  quiet: readonly [number, number];
  /** The one further wait of a long manuscript that is still being saved. */
  saveWait: number;
}

/** How the two live checks wait. */
export const timings = {
  repetition: { delay: [1900, 10_800], quiet: [1000, 2000], saveWait: 2500 },
  spelling: { delay: [3000, 13_900], quiet: [1300, 2500], saveWait: 3000 },
} as const satisfies Record<string, Timing>;

/** What a timer asks when it fires. */
export interface Desk {
  isSaving(): boolean;
  lastKeystroke(): number;
  /** Whether the author is in the middle of something that new marks would disturb. */
  isBusy(): boolean;
}

const QUIET_AFTER_SAVE = 3000;

/** Runs a check once the author has paused. A run that is left out is not made up for; the next edit asks again. */
export class PauseTimer {
  readonly #timer: Debounce;
  #isLong = false;
  #hasWaitedForSave = false;

  constructor(
    private readonly check: () => void,
    private readonly timing: Timing,
    private readonly desk: Desk,
    private readonly clock: Clock = realClock,
  ) {
    this.#timer = new Debounce(() => this.#fire(), clock);
  }

  /** Starts the wait anew. */
  arm(isLong: boolean) {
    this.#isLong = isLong;
    this.#hasWaitedForSave = false;
    this.#timer.start(this.timing.delay[isLong ? 1 : 0]);
  }

  cancel() {
    this.#timer.cancel();
  }

  #fire() {
    const { desk, timing } = this;
    const pause = this.clock.now() - desk.lastKeystroke();
    if (this.#hasWaitedForSave) {
      if (!desk.isSaving() && pause > QUIET_AFTER_SAVE) this.check();
    } else if (this.#isLong && desk.isSaving()) {
      this.#hasWaitedForSave = true;
      this.#timer.start(timing.saveWait);
    } else if (pause >= timing.quiet[this.#isLong ? 1 : 0] && !desk.isBusy()) this.check();
  }
}
