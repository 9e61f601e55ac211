/** Runs jobs strictly one after the other. A job that fails rejects for its own caller and keeps nobody else waiting. */
export class Queue {
  #last: Promise<unknown> = Promise.resolve();

  add<T>(job: () => T | Promise<T>): Promise<T> {
    const result = this.#last.then(job);
    this.#last = result.catch(() => {});
    return result;
  }

  /** Resolves when everything that was added until now has ended. */
  idle(): Promise<void> {
    return this.#last.then(() => {});
  }
}

/** One queue for each key, forgotten when it runs empty. */
export class KeyedQueue {
  #queues = new Map<string, Queue>();
  #waiting = new Map<string, number>();

  add<T>(key: string, job: () => T | Promise<T>): Promise<T> {
    const queue = this.#queues.get(key) ?? new Queue();
    this.#queues.set(key, queue);
    this.#waiting.set(key, (this.#waiting.get(key) ?? 0) + 1);
    return queue.add(job).finally(() => {
      const left = this.#waiting.get(key)! - 1;
      this.#waiting.set(key, left);
      if (left) return;
      this.#waiting.delete(key);
      this.#queues.delete(key);
    });
  }
}
