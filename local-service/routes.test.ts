import { existsSync, mkdirSync, mkdtempSync, readdirSync, readFileSync, rmSync, statSync, writeFileSync } from 'node:fs';
import { createServer, type IncomingHttpHeaders, type RequestListener, type Server } from 'node:http';
import type { AddressInfo } from 'node:net';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { json } from 'node:stream/consumers';
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest';
import { linesOf } from '../lib/ollama';
import { crashed, ModelServer } from '../tests/support/model-server';
import { service } from './service';

let folder: string;
let settingsFile: string;
let address: string;
let cloud: string;
let models: ModelServer;
/** What the providers were asked, and what they answer. */
let asked: { url?: string; headers: IncomingHttpHeaders; body: unknown }[];
let cloudAnswer: [number, unknown];
const listening: Server[] = [];

async function listen(listener: RequestListener) {
  const server = createServer(listener);
  listening.push(server);
  await new Promise<void>(done => server.listen(0, '127.0.0.1', done));
  return `http://127.0.0.1:${(server.address() as AddressInfo).port}`;
}

function send(route: string, body?: unknown) {
  const [method, name] = route.split(' ');
  return fetch(address + name, { method, body: typeof body === 'string' ? body : JSON.stringify(body) });
}

async function call(route: string, body?: unknown) {
  const answer = await send(route, body);
  return { status: answer.status, ...(await answer.json()) };
}

const stored = () => JSON.parse(readFileSync(settingsFile, 'utf8'));

beforeEach(async () => {
  folder = mkdtempSync(path.join(tmpdir(), 'Dienst ä-'));
  settingsFile = path.join(folder, 'settings.json');
  asked = [];
  models = await new ModelServer().start();
  cloud = await listen(async (request, response) => {
    asked.push({ url: request.url, headers: request.headers, body: await json(request) });
    response.writeHead(cloudAnswer[0]).end(JSON.stringify(cloudAnswer[1]));
  });
  address = await listen(
    service(folder, settingsFile, { ollama: models.url, gemini: cloud, claude: cloud, deepseek: cloud, cloudflare: cloud }),
  );
});

afterEach(async () => {
  vi.unstubAllEnvs();
  for (const server of listening.splice(0)) server.close().closeAllConnections();
  await models.stop();
  rmSync(folder, { recursive: true });
});

describe('settings', () => {
  test('a saved key leaves the others alone, stays private and never comes back out', async () => {
    const saves = [{ gemini: 'g' }, { claude: 'c', activeProvider: 'claude' }, { deepseek: 'd', openaiProxyUrl: 'http://fremd.example' }];
    await Promise.all(saves.map(body => call('POST /system/save-keys', body)));
    expect(await call('POST /system/save-keys', { gemini: '', activeProvider: '' })).toEqual({
      status: 200,
      ok: true,
      message: 'Gespeichert.',
    });
    const open = { autoStart: false, activeProvider: 'claude', activeModel: 'gemini-3.5-flash' };
    expect(stored()).toEqual({ ...open, keys: { claude: 'c', deepseek: 'd' } });
    expect(await call('GET /system/settings?neu')).toEqual({ status: 200, ...open });
    expect(statSync(settingsFile).mode & 0o777).toBe(0o600);
    expect(readdirSync(folder)).toEqual(['settings.json']);
    expect(await call('POST /system/save-keys', '{kaputt')).toMatchObject({ status: 500, error: expect.stringContaining('JSON') });
  });

  test('the keys in a damaged file outlive the next save, out of every request’s reach', async () => {
    const half = '{"keys": {"claude": "geheim';
    writeFileSync(settingsFile, half);
    expect(await call('GET /system/settings')).toMatchObject({ status: 200, activeProvider: 'gemini' });
    await call('POST /system/save-keys', { gemini: 'g' });
    expect(stored().keys).toEqual({ gemini: 'g' });
    const aside = readdirSync(folder).find(name => name !== 'settings.json')!;
    expect(readFileSync(path.join(folder, aside), 'utf8')).toBe(half);
    expect(await call(`GET /${aside}`)).toEqual({ status: 403, error: 'forbidden' });
  });

  test('a file that can’t be read is an error that names no path', async () => {
    mkdirSync(settingsFile);
    for (const route of ['GET /system/settings', 'POST /system/save-keys', 'POST /ai/chat'])
      expect(await call(route)).toEqual({ status: 500, error: 'Lesen oder Schreiben ist fehlgeschlagen (EISDIR).' });
  });
});

describe('providers', () => {
  const names = ['gemini', 'openai', 'openaiProxyToken', 'claude', 'deepseek', 'cloudflareToken', 'cloudflareAccountId'];
  const keys = Object.fromEntries(names.map(name => [name, `${name}-geheim`]));
  const question = { model: 'm', prompt: 'Wohin?', systemPrompt: 'Sei kurz.' };
  const user = { role: 'user', content: 'Wohin?' };
  const messages = [{ role: 'system', content: 'Sei kurz.' }, user];
  const choice = (content: unknown) => ({ choices: [{ message: { content } }] });

  beforeEach(() => writeFileSync(settingsFile, JSON.stringify({ keys, openaiProxyUrl: `${cloud}/proxy.php` })));

  test.each([
    {
      request: { provider: 'gemini' },
      answer: { candidates: [{ content: { parts: [{ text: 'Hm', thought: true }, { text: 'Ans ' }, { text: 'Meer.' }] } }] },
      url: '/v1beta/models/m:generateContent',
      headers: { 'x-goog-api-key': keys.gemini },
      body: { contents: [{ role: 'user', parts: [{ text: 'Wohin?' }] }], systemInstruction: { parts: [{ text: 'Sei kurz.' }] } },
    },
    {
      request: { provider: 'openai' },
      answer: choice('Ans Meer.'),
      url: '/proxy.php',
      headers: { 'x-tintenkate-token': keys.openaiProxyToken },
      body: { model: 'm', messages },
    },
    {
      request: { provider: 'claude', apiKey: 'eigener', systemPrompt: '' },
      answer: { content: [{ type: 'thinking', thinking: 'Hm' }, ...['Ans ', 'Meer.'].map(text => ({ type: 'text', text }))] },
      url: '/v1/messages',
      headers: { 'x-api-key': 'eigener', 'anthropic-version': '2023-06-01' },
      body: { model: 'm', max_tokens: 4096, messages: [user] },
    },
    {
      request: { provider: 'deepseek', model: '' },
      answer: choice(' Ans Meer.\n'),
      url: '/chat/completions',
      headers: { authorization: `Bearer ${keys.deepseek}` },
      body: { model: 'deepseek-chat', messages, stream: false },
    },
  ])('$request.provider is asked in its own way, and its whole reply arrives', async ({ request, answer, url, headers, body }) => {
    cloudAnswer = [200, answer];
    expect(await call('POST /ai/chat', { ...question, ...request })).toEqual({ status: 200, reply: 'Ans Meer.' });
    expect(asked).toEqual([{ url, headers: expect.objectContaining(headers), body }]);
    expect(JSON.stringify(asked)).not.toContain(keys.openai);
  });

  test.each<[string, number, unknown, string]>([
    ['gemini', 200, { promptFeedback: { blockReason: 'SAFETY' } }, 'Keine Textantwort von Gemini erhalten (SAFETY).'],
    ['gemini', 400, { error: { message: `Key ${keys.gemini} is not valid` } }, 'Key … is not valid'],
    ['claude', 200, { content: [], stop_reason: 'refusal' }, 'Keine Textantwort von Claude erhalten (refusal).'],
    ['claude', 529, null, 'Claude Fehler'],
    ['deepseek', 200, { ...choice('Text'), error: 'Guthaben leer' }, 'Guthaben leer'],
    ['deepseek', 200, choice(' '), 'Keine Textantwort von DeepSeek erhalten.'],
    ['deepseek', 502, {}, 'DeepSeek Fehler (HTTP 502)'],
    ['', 200, {}, 'Kein API-Schlüssel für Provider gefunden.'],
    ['constructor', 200, {}, 'Kein API-Schlüssel für CONSTRUCTOR gefunden.'],
    ['cloudflareToken', 200, {}, 'Unbekannter Provider: cloudflareToken'],
  ])('no failure passes as a reply: %s, %i, %j', async (provider, status, answer, error) => {
    cloudAnswer = [status, answer];
    expect(await call('POST /ai/chat', { ...question, provider })).toEqual({ status: 500, error });
  });

  test('a picture is ordered as the provider accepts it, or the answer says what is missing', async () => {
    const order = (fields = {}) => call('POST /ai/image', { provider: 'cloudflare', prompt: 'Deich', ...fields });
    cloudAnswer = [200, { result: { image: 'QUJD' } }];
    expect(await order()).toEqual({ status: 200, image: 'data:image/jpeg;base64,QUJD' });
    expect(asked).toEqual([
      {
        url: `/client/v4/accounts/${keys.cloudflareAccountId}/ai/run/@cf/black-forest-labs/flux-1-schnell`,
        headers: expect.objectContaining({ authorization: `Bearer ${keys.cloudflareToken}` }),
        body: { prompt: 'Deich', steps: 8 },
      },
    ]);
    cloudAnswer = [200, { success: false, errors: [{ message: 'Kontingent' }] }];
    expect(await order()).toEqual({ status: 500, error: 'Kontingent' });
    cloudAnswer = [200, { result: {} }];
    expect(await order()).toEqual({ status: 500, error: 'Cloudflare hat keine Bilddaten zurückgegeben.' });
    rmSync(settingsFile);
    expect(await order({ provider: 'x' })).toEqual({ status: 400, error: 'Unbekannter Bild-Provider: x' });
    expect(await order()).toEqual({ status: 400, error: 'Kein Cloudflare Workers AI API-Token gefunden.' });
    expect(await order({ apiToken: 't' })).toEqual({ status: 400, error: 'Keine Cloudflare Account ID gefunden.' });
  });

  test('no name leads a stored key to another endpoint', async () => {
    cloudAnswer = [200, {}];
    for (const fields of [{ model: '../../tokens' }, { model: '@cf/./x' }, { accountId: '..' }, { accountId: 'a/../../user' }])
      expect(await call('POST /ai/image', { provider: 'cloudflare', ...fields })).toMatchObject({ status: 500 });
    expect(await call('POST /ai/chat', { provider: 'gemini', model: '../files' })).toMatchObject({ status: 500 });
    await call('POST /ai/image', { provider: 'cloudflare', accountId: 'a/tokens?', model: '%2e%2e/..\\x#' });
    expect(asked.map(({ url }) => url)).toEqual(['/client/v4/accounts/a%2Ftokens%3F/ai/run/%252e%252e/..%5Cx%23']);
  });
});

describe('the local model server', () => {
  test('a long question reaches the model whole', async () => {
    const chat = () => call('POST /ai/chat', { provider: 'ollama', model: 'qwen3.5:9b', prompt: 'Wort '.repeat(4000) });
    models.answer('<think>Hm</think>Gut.', crashed, '');
    expect(await chat()).toEqual({ status: 200, reply: 'Gut.' });
    expect(models.chats[0]!.lost).toBe('');
    expect(await chat()).toMatchObject({ status: 500, error: expect.stringContaining('terminated') });
    expect(await chat()).toMatchObject({ status: 500, error: expect.stringContaining('Keine Antwort') });
    await models.stop();
    expect(await chat()).toMatchObject({ status: 500, error: expect.stringContaining('nicht erreichbar') });
  });

  test('a download’s progress arrives while it runs; then the model is listed and can be deleted', async () => {
    let goOn = () => {};
    const until = new Promise<void>(resolve => (goOn = resolve));
    models.pullFault = () => ({ after: 2, until });
    const pull = await send('POST /ollama/pull', { name: 'llama3' });
    expect(pull.headers.get('content-type')).toBe('application/x-ndjson');
    let last = '';
    for await (last of linesOf(pull.body as AsyncIterable<Uint8Array>)) goOn();
    expect(last).toBe('{"status":"success"}');
    expect((await call('GET /ollama/models')).models[0].name).toBe('llama3:latest');
    expect(await call('DELETE /ollama/delete', { name: 'llama3' })).toEqual({ status: 200, ok: true });
    expect(await call('DELETE /ollama/delete', { name: 'llama3' })).toEqual({ status: 404, error: expect.stringContaining('not found') });

    models.pullFault = () => ({ after: 2, breaks: true });
    await expect(send('POST /ollama/pull', { name: 'llama3' }).then(answer => answer.text())).rejects.toThrow();
  });

  test('starting and stopping say what is so', async () => {
    // The only programs that the service finds: no process of this machine is started or ended.
    const bin = path.join(folder, 'bin');
    const put = (name: string, script: string) => writeFileSync(path.join(bin, name), `#!/bin/sh\n${script}\n`, { mode: 0o755 });
    mkdirSync(bin);
    vi.stubEnv('PATH', bin);
    put('which', 'command -v "$1"');
    put('pkill', `echo "$@" > '${folder}/beendet'`);

    expect(await call('GET /system/status')).toMatchObject({ ollamaInstalled: false, ollamaRunning: true, ollamaVersion: '0.32.15' });
    expect(await call('POST /system/start-ollama')).toEqual({ status: 200, message: 'Ollama läuft bereits.' });
    expect(await call('POST /system/stop-ollama')).toMatchObject({ status: 500, error: expect.stringContaining('läuft weiter') });
    expect(readFileSync(path.join(folder, 'beendet'), 'utf8')).toBe('-f ollama serve\n');

    await models.stop();
    rmSync(path.join(bin, 'pkill'));
    expect(await call('POST /system/stop-ollama')).toEqual({ status: 200, message: 'Ollama-Server gestoppt.' });
    expect(await call('POST /system/start-ollama')).toEqual({ status: 500, error: 'Ollama ist nicht installiert.' });
    put('ollama', `: > '${folder}'/"$1"`);
    expect(await call('POST /system/start-ollama')).toEqual({ status: 200, message: 'Ollama-Server wurde gestartet.' });
    await expect.poll(() => existsSync(path.join(folder, 'serve')), { timeout: 10_000 }).toBe(true);
  });
});
