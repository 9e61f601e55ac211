/** Questions that wait for each other and for a busy server: those of the reports, which nobody watches as they come. */
import { untilAborted } from '../lib/async/abortable';
import { type Clock, realClock } from '../lib/async/clock';
import { Queue } from '../lib/async/queue';
import { reasonOf } from '../lib/text';
import type { AiRequest, AiTask } from './published';

/** Whoever reads the answer has to hear that it is not the whole one. */
type Request = AiRequest & Required<Pick<AiRequest, 'onCutOff'>>;

/** Asks the model of a task and resolves with its answer, trimmed and never empty. */
export type CallAi = (task: AiTask, prompt: string, systemPrompt: string, request: Request) => Promise<string>;

/** How long to wait after the first, second and third answer of a busy server. */
const RETRY_DELAYS = [2500, 5000, 9000];

/** Whether the model server only had no time for the request. */
export function isOllamaBusyError(error: unknown): boolean {
  return /\b(429|503)\b|concurrent request slot|too many requests|server busy/i.test(reasonOf(error));
}

/** One request, repeated with the same model while the server is busy. */
async function runAiRequest(clock: Clock, ...question: Parameters<CallAi>): Promise<string> {
  if (!window.callAiTask) throw new Error('KI-Zentrale nicht geladen. Bitte prüfe unter „System“.');
  const signal = question[3].signal;
  for (let attempt = 1; ; attempt++) {
    try {
      signal?.throwIfAborted();
      const reply = String((await window.callAiTask(...question)) ?? '').trim();
      if (!reply) throw new Error('Das KI-Modell hat eine leere Antwort geliefert.');
      return reply;
    } catch (error) {
      const delay = RETRY_DELAYS[attempt - 1];
      if (delay === undefined || !isOllamaBusyError(error)) throw error;
      console.warn(`[KI] Das Modell ist ausgelastet (Versuch ${attempt}).`, error);
      await new Promise<void>(resolve => clock.after(delay, resolve));
    }
  }
}

/** Requests that wait for each other, since a local model answers one at a time. A failed one keeps nobody waiting. */
export function queuedRequests(clock: Clock = realClock): CallAi {
  const queue = new Queue();
  return (...question) =>
    untilAborted(
      question[3].signal,
      queue.add(() => runAiRequest(clock, ...question)),
    );
}

/** The one queue of all reports. */
export const callAi = queuedRequests();
