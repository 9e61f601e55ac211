import { type Clock, realClock } from '../../lib/async/clock';
import { Queue } from '../../lib/async/queue';
import { reasonOf } from '../../lib/text';

/** Asks the Lektor's model and resolves with its answer, trimmed and never empty. */
export type AskLektor = (prompt: string, systemPrompt: string) => Promise<string>;

/** How long to wait after the first, second and third answer of a busy server. */
const RETRY_DELAYS = [2500, 5000, 9000];

/** Whether the model server only had no time for the request. */
export function isOllamaBusyError(error: unknown): boolean {
  return /\b(429|503)\b|concurrent request slot|too many requests|server busy/i.test(reasonOf(error));
}

/** One request, repeated with the same model while the server is busy. */
async function runLektorAiRequest(prompt: string, systemPrompt: string, clock: Clock): Promise<string> {
  if (!window.callAiTask) throw new Error('KI-Zentrale nicht geladen. Bitte prüfe unter „System“.');
  for (let attempt = 1; ; attempt++) {
    try {
      const reply = String((await window.callAiTask('lektor', prompt, systemPrompt)) ?? '').trim();
      if (!reply) throw new Error('Das KI-Modell hat eine leere Antwort geliefert.');
      return reply;
    } catch (error) {
      const delay = RETRY_DELAYS[attempt - 1];
      if (delay === undefined || !isOllamaBusyError(error)) throw error;
      console.warn(`[Lektor] Das Modell ist ausgelastet (Versuch ${attempt}).`, error);
      await new Promise<void>(resolve => clock.after(delay, resolve));
    }
  }
}

/** Requests that wait for each other, since a local model answers one at a time. A failed one keeps nobody waiting. */
export function queuedRequests(clock: Clock = realClock): AskLektor {
  const lektorAiQueue = new Queue();
  return (prompt, systemPrompt) => lektorAiQueue.add(() => runLektorAiRequest(prompt, systemPrompt, clock));
}

/** The one queue of the desk. */
export const callAi = queuedRequests();
