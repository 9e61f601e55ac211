/**
 * Tells whether an answer that comes late still belongs to the newest request, for the same work.
 * `const current = guard.begin(workId)`; after every wait: `if (!current(activeWorkId())) return;`
 */
export class RequestGuard {
  #newest = 0;

  begin(workId = ''): (workIdNow?: string) => boolean {
    const mine = ++this.#newest;
    return (workIdNow = workId) => mine === this.#newest && workIdNow === workId;
  }

  /** Makes every request that is still under way count as superseded. */
  cancel() {
    this.#newest++;
  }
}
