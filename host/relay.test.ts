/*
 * Runs the relay and proxy requests against a real HTTPS server on this machine. Each test sets
 * `answer` to decide what the server sends back, then looks at the result and at `received`, which
 * holds what arrived. `received` is emptied before each test, while the server and `relay` are
 * shared by all of them.
 */
import type { IncomingMessage, ServerResponse } from 'node:http';
import { text } from 'node:stream/consumers';
import { afterAll, afterEach, beforeEach, expect, it, vi } from 'vitest';
import { startHttps } from '../tests/support/https';
import { sampleBudget } from '../tests/support/relay-bridge';
import { proxyRequests, relayRequests } from './relay';

let answer: (response: ServerResponse) => void;
let received: { request: IncomingMessage; body: string }[];
const server = await startHttps(async (request, response) => {
  received.push({ request, body: await text(request) });
  answer(response);
});
const relay = relayRequests({ TK_GEMINI_URL: server.url });
/**
 * A string goes out as it is, so a test can send an empty body or broken JSON; other values are
 * turned into JSON.
 */
const answerWith = (value: unknown, status = 200) => {
  answer = response => response.writeHead(status).end(typeof value === 'string' ? value : JSON.stringify(value));
};
const model = 'gemini-4-duriziva';

beforeEach(() => {
  received = [];
  // Node would refuse the test server's certificate, so the check is switched off here. Node warns
  // about that, and the spy keeps the warning out of the output.
  vi.stubEnv('NODE_TLS_REJECT_UNAUTHORIZED', '0');
  vi.spyOn(process, 'emitWarning').mockImplementation(() => {});
});
afterEach(() => void vi.useRealTimers());
afterAll(server.stop);

it('no text goes to a server without a valid certificate, over plain HTTP, or anywhere in a build without a relay', async () => {
  // Brings the certificate check back for this test alone, so the request has to fail.
  vi.unstubAllEnvs();
  await expect(relay.generate(model, 'Geheim')).rejects.toThrow(/nicht erreichbar \(.*CERT.*Internetverbindung/);
  for (const TK_GEMINI_URL of ['', server.url.replace('https', 'http')])
    await expect(relayRequests({ TK_GEMINI_URL }).generate(model, 'Geheim')).rejects.toThrow('keinen Online-Dienst');
  // The empty `received` shows that none of the three attempts delivered its text.
  expect([relay.domain(), relayRequests({ TK_GEMINI_URL: '' }).domain(), received]).toEqual(['127.0.0.1', null, []]);
});

it('exactly 120,000 bytes are sent, and the reply comes back as it is', async () => {
  answerWith({ reply: ' Gut.\n', model });
  // An `ä` takes two bytes in UTF-8: 59,999 of them make 119,998, and `ab` fills up the 120,000.
  // With `abc` it is one byte too many.
  const prompt = 'ä'.repeat(59_999);
  expect(await relay.generate(model, prompt, 'ab')).toBe(' Gut.\n');
  expect(JSON.parse(received[0]!.body)).toEqual({ model, prompt, systemPrompt: 'ab' });
  const refused = [
    [model, prompt, 'abc'],
    [model, ' \n', ''],
    ['gemini-', 'Text', ''],
    ['gemini-Pro', 'Text', ''],
    [model, ['Text'], ''],
  ];
  // All these refusals share one message, and the count below shows that none of them reached the
  // server.
  for (const [name, words, system] of refused) await expect(relay.generate(name, words, system)).rejects.toThrow('120 KB');
  expect(received).toHaveLength(1);
});

it.each([
  ['', 200, 'Leere Serverantwort.'],
  ['<html>', 502, 'Ungültige Serverantwort (HTTP 502).'],
  [{ error: 'x'.repeat(1000) }, 429, 'x'.repeat(400)],
  [{ error: {} }, 500, 'KI-Server HTTP 500'],
  [{ reply: 'Gut.', model: 'gemini-billig' }, 200, 'Gemini hat keine gültige Antwort geliefert.'],
  [{ reply: ' ', model }, 200, 'Gemini hat keine gültige Antwort geliefert.'],
])('the answer %# is never taken for a reply', async (value, status, message) => {
  answerWith(value, status);
  await expect(relay.generate(model, 'Text')).rejects.toMatchObject({ message });
});

it('a redirect is not followed, and an answer without end is not read to its end', async () => {
  answer = response => response.writeHead(307, { Location: '/anderswo' }).end();
  await expect(relay.generate(model, 'Text')).rejects.toThrow('redirect');
  // A followed redirect would have left a second request here.
  expect(received).toHaveLength(1);
  // The two quotation marks count as well: 999,998 letters and 2 marks are exactly the 1,000,000
  // bytes allowed.
  answerWith(`"${'x'.repeat(999_998)}"`);
  expect(await relay.models()).toHaveLength(999_998);
  // The response is never ended, so the refusal must come from the size and not from the end of
  // the answer.
  answer = response => response.write('x'.repeat(1_000_001));
  await expect(relay.models()).rejects.toThrow('Serverantwort zu groß.');
});

it.each([
  [15_000, () => relay.budget()],
  [155_000, () => relay.generate(model, 'Text')],
])('an answer that begins and never ends is given up after %i ms', async (limit, request) => {
  // Only the timeout functions are faked; the network needs the rest of the event loop to run as
  // usual.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  // Resolves once the first byte has been written. The limit thus has to cover the body too, not
  // just the wait for the headers.
  const begun = new Promise(resolve => (answer = response => response.write('{', resolve)));
  const failed = vi.fn();
  const outcome = request().catch(failed);
  await begun;
  await vi.advanceTimersByTimeAsync(limit - 1);
  expect(failed).not.toHaveBeenCalled();
  await vi.advanceTimersByTimeAsync(1);
  await outcome;
  expect(failed).toHaveBeenCalledWith(new Error('Zeitlimit der Dazorurerev-KI erreicht.'));
});

it('a budget is passed on only when every figure is sound', async () => {
  answerWith({ budget: sampleBudget() });
  expect(await relay.budget()).toEqual(sampleBudget());
  // Each entry spoils one figure of a sound budget: a limit of zero, a wrong flag, a negative
  // count, a date that doesn't parse, a number sent as text.
  for (const wrong of [{ limitMicros: 0 }, { estimate: false }, { requests: -1 }, { resetAt: 'bald' }, { spentMicros: '1' }]) {
    answerWith({ budget: { ...sampleBudget(), ...wrong } });
    await expect(relay.budget()).rejects.toThrow('Ungültige Verbrauchsdaten vom Server.');
  }
});

it('the development proxy is asked only with a token, which is never logged', async () => {
  const logged = vi.spyOn(console, 'log').mockImplementation(() => {});
  const ask = (token: string) => proxyRequests({ OPENAI_PROXY_URL: server.url }, token).askChatGPT('', 'Text', '');
  await expect(ask('')).rejects.toThrow('nicht freigeschaltet');
  answerWith({ choices: [{ message: { content: ' Gut. ' } }] });
  expect(await ask('geheim')).toBe('Gut.');
  expect(received.map(({ request }) => request.headers['x-tintenkate-token'])).toEqual(['geheim']);
  // One line for two calls: the call without a token fails before it logs. The empty model name
  // has become `gpt-4o`.
  expect(logged.mock.calls).toEqual([['[KI-Anfrage] Sende an Proxy: Modell=gpt-4o']]);
  // This comes with status 200, so the `error` field alone must make the request fail.
  answerWith({ error: { message: 'Abgelehnt' } });
  await expect(ask('geheim')).rejects.toThrow('Abgelehnt');
});
