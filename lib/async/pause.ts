/** Lets the window draw and take input before long work goes on. */
export function yieldToBrowser(): Promise<void> {
  return new Promise(resolve => {
    // A hidden window draws no frames, so the timer alone decides there.
    const timer = setTimeout(resolve, 50);
    requestAnimationFrame(() => {
      clearTimeout(timer);
      setTimeout(resolve);
    });
  });
}

/** Lets input and a frame that is due go first, but waits for neither. A chain of timers would rest four milliseconds each time. */
export function nextTask(): Promise<void> {
  return new Promise(resolve => {
    const { port1, port2 } = new MessageChannel();
    port1.onmessage = () => {
      port1.close();
      resolve();
    };
    port2.postMessage(null);
  });
}

/** Runs work when the window has nothing better to do, at the latest after the given time; the result cancels it. */
export function whenIdle(action: () => void, latest: number): () => void {
  if (typeof requestIdleCallback === 'function') {
    const handle = requestIdleCallback(action, { timeout: latest });
    return () => cancelIdleCallback(handle);
  }
  const timer = setTimeout(action, Math.min(latest, 200));
  return () => clearTimeout(timer);
}

/** Keeps a loop from blocking the window: `await pace.next()` yields whenever the slice has lasted long enough. */
export class Pace {
  #start = performance.now();

  constructor(private readonly slice = 12) {}

  async next(): Promise<void> {
    if (performance.now() - this.#start < this.slice) return;
    await yieldToBrowser();
    this.#start = performance.now();
  }
}
