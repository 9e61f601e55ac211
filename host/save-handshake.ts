import { randomUUID } from 'node:crypto';
import { type Clock, realClock } from '../lib/async/clock';

export interface SaveOutcome {
  ok: boolean;
  /** Null when the page has confirmed the save, and with `later`. */
  error: string | null;
  /** What would end with the window although everything is saved; empty when nothing would. */
  ends?: string;
  /** The author writes on: the window stays, and no question disturbs her. */
  later?: boolean;
}

/** The page's answer, in whatever form it comes. */
type Answer = Partial<Record<keyof SaveOutcome, unknown>>;

interface Settings {
  /** Asks the window's page to save; throws or rejects when there is no page to ask. */
  send(owner: number, requestId: string): unknown;
  timeout?: number;
  newId?: () => string;
  clock?: Pick<Clock, 'after'>;
}

/** Asks a page to save and waits for the answer that names the request. Silence, doubt and a lost page all count as "not saved". */
export function makeSaveHandshake({ send, timeout = 30_000, newId = randomUUID, clock = realClock }: Settings) {
  const pending = new Map<string, { owner: number; complete(answer: Answer): void }>();

  return {
    /** Never rejects. */
    request(owner: number): Promise<SaveOutcome> {
      return new Promise(resolve => {
        const id = newId();
        const stopTimer = clock.after(timeout, () => complete({ error: 'Zeitüberschreitung beim Speichern' }));
        const complete = ({ ok, error, ends, later }: Answer) => {
          if (!pending.delete(id)) return;
          stopTimer();
          const reason = typeof error === 'string' && error ? error : 'Speichern fehlgeschlagen';
          if (ok === true) resolve({ ok, error: null, ...(ends ? { ends: String(ends) } : {}) });
          else if (later === true) resolve({ ok: false, error: null, later });
          else resolve({ ok: false, error: reason });
        };
        pending.set(id, { owner, complete });
        (async () => send(owner, id))().catch(error => complete({ error: error instanceof Error ? error.message : String(error) }));
      });
    },

    /** The page's answer; false when no such request of this window waits. */
    reply(owner: number, requestId: unknown, answer: Answer): boolean {
      const request = pending.get(requestId as string);
      if (request?.owner !== owner) return false;
      request.complete(answer);
      return true;
    },

    cancelOwner(owner: number) {
      for (const request of [...pending.values()]) if (request.owner === owner) request.complete({ error: 'Fenster wurde beendet' });
    },
  };
}
