/*
 * Runs the request queue against a test clock and a stubbed model, so that waits of 16.5 seconds
 * take no real time. Prepared answers are used up in the order of the calls, and each call is
 * noted with its moment, from which the tests read both the repeats and the order of the queue.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { TestClock } from '../lib/async/test-clock';
import { queuedRequests } from './patience';

afterEach(() => {
  vi.unstubAllGlobals();
  vi.restoreAllMocks();
});

/** A queue whose model gives these answers in turn, and the moments and prompts at which it was asked. */
function modelAnswering(...answers: (string | Error)[]) {
  const clock = new TestClock();
  const asked: [number, string][] = [];
  vi.spyOn(console, 'warn').mockImplementation(() => {});
  vi.stubGlobal('window', {
    async callAiTask(_task: string, prompt: string) {
      asked.push([clock.now(), prompt]);
      const answer = answers.shift();
      if (answer instanceof Error) throw answer;
      return answer;
    },
  });
  const ask = queuedRequests(clock);
  const askAll = async (...prompts: string[]) => {
    const outcomes = Promise.all(
      prompts.map(prompt => ask('lektor', prompt, '', { onCutOff() {} }).catch((error: Error) => `✕ ${error.message}`)),
    );
    // Lets the first call fail and register its wait before the clock is moved past it.
    await new Promise(resolve => setImmediate(resolve));
    await clock.pass(60_000);
    return outcomes;
  };
  return { askAll, asked };
}

test('a busy server is asked four times, and the next request waits until that is over', async () => {
  const busy = ['Status 429', 'Fehler 503', 'Too Many Requests', 'server busy, please try again'].map(text => new Error(text));
  const { askAll, asked } = modelAnswering(...busy, ' Gut. ');
  expect(await askAll('a', 'b')).toEqual(['✕ server busy, please try again', 'Gut.']);
  // The waits of 2500, 5000 and 9000 add up to 16500. The fourth failure finds no further wait and
  // is thrown, which frees the queue for b at the same moment.
  expect(asked.map(String)).toEqual(['0,a', '2500,a', '7500,a', '16500,a', '16500,b']);
});

test('other failures and empty answers are not asked again and hold up nobody', async () => {
  const { askAll, asked } = modelAnswering(new Error('Modell fehlt'), ' \n', 'Gut.');
  expect(await askAll('a', 'b', 'c')).toEqual(['✕ Modell fehlt', '✕ Das KI-Modell hat eine leere Antwort geliefert.', 'Gut.']);
  expect(asked).toHaveLength(3);
});
