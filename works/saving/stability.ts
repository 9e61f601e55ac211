import { type Clock, realClock } from '../../lib/async/clock';
import { jsonOr, writeJson } from '../../lib/store/key-value';
import { studioKeys } from '../../lib/store/stored-keys';
import type { SaveStatus, StallRecord } from '../published';

const stallKey = studioKeys.lastStall.name;
const slow = 180;
const beat = 10000;
const late = 12500;

/** Figures about saving and about the window standing still, for whoever looks for the reason of a complaint. */
export class Stability {
  readonly figures: Omit<SaveStatus, 'pending'> = {
    attempts: 0,
    completed: 0,
    failures: 0,
    lastSaveMs: 0,
    lastSaveAt: 0,
    lastError: null,
    slowOperations: [],
  };

  constructor(private readonly clock: Clock = realClock) {}

  /** Keeps the last twelve operations that the author may have noticed. */
  record(name: string, duration: number) {
    if (duration < slow) return;
    const { slowOperations } = this.figures;
    slowOperations.push({ name, ms: Math.round(duration), at: this.clock.now() });
    if (slowOperations.length > 12) slowOperations.shift();
  }

  status(pending: number): SaveStatus {
    return { ...this.figures, slowOperations: this.figures.slowOperations.map(operation => ({ ...operation })), pending };
  }

  lastStall(): StallRecord | null {
    return jsonOr<StallRecord | null>(stallKey, null);
  }

  /** Notes from now on when the visible window stood still for seconds. */
  watch(visible: () => boolean, pending: () => number) {
    let last = this.clock.now();
    let wasVisible = visible();
    const tick = () => {
      const now = this.clock.now();
      const isVisible = visible();
      if (wasVisible && isVisible && now - last > late) this.#stalled(now, now - last - beat, pending());
      last = now;
      wasVisible = isVisible;
      this.clock.after(beat, tick);
    };
    this.clock.after(beat, tick);
  }

  #stalled(now: number, duration: number, savePending: number) {
    this.record('UI-Verzögerung', duration);
    const heap = (performance as { memory?: { usedJSHeapSize: number } }).memory?.usedJSHeapSize;
    const stall: StallRecord = {
      at: new Date(now).toISOString(),
      durationMs: Math.round(duration),
      savePending,
      jsHeapMB: heap ? Math.round(heap / 1048576) : null,
    };
    writeJson(stallKey, stall);
  }
}
