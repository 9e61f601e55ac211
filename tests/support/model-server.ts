/**
 * A stand-in for the local model server, with the manners that break a careless client: it cuts a long prompt in silence unless told
 * not to, thinks unless told not to, reports a failed download under status 200 and sends every line in two pieces.
 * Journeys take it through `test` of `./models`.
 */
import { createHash } from 'node:crypto';
import http from 'node:http';
import type { AddressInfo } from 'node:net';
import { setTimeout as sleep } from 'node:timers/promises';

/** A text; or thoughts and a text; or half a text of a model that is `stuck` repeating itself, or is `gone` before the end; or the server's failure. */
export type Answer = string | { content?: string; thinking?: string; stuck?: true; gone?: true; status?: number; error?: string };

/** A question that has reached the model. `lost` is what the server cut away of it. */
export interface Chat {
  model: string;
  system: string;
  prompt: string;
  lost: string;
  body: ChatBody;
  /** The asker went away before the answer was complete. */
  isTakenBack?: boolean;
}

/** An answer, or a function that gives one, at once or later. */
export type Scripted = Answer | ((chat: Chat) => Answer | Promise<Answer>);

interface ChatBody {
  model: string;
  messages: { role: string; content: string }[];
  stream?: boolean;
  think?: boolean;
  truncate?: boolean;
  shift?: boolean;
  options?: { num_ctx?: number; num_predict?: number };
}

/** A download ends after so many lines: with an error line, with a broken connection, or just so. With `until` it only waits there. */
export interface PullFault {
  after: number;
  error?: string;
  breaks?: true;
  until?: Promise<unknown>;
  /** The line comes again and again, as from a server that hears nothing more from the network. */
  repeats?: true;
}

export const busy: Answer = { status: 503, error: 'server busy, please try again.  maximum pending requests exceeded' };
export const crashed = { status: 500, error: 'llama-server process has terminated: signal: killed' };
export const refused: Answer = 'Es tut mir leid, dabei kann ich nicht helfen.';

/** A value as a careless model sends it: after thoughts and a sentence, in a fence, with a trailing comma. */
export function messy(value: unknown): string {
  const json = JSON.stringify(value, null, 1).replace(/\n([\]}])$/, ',\n$1');
  return `<think>Gesucht ist [so etwas] wie {"a": 1}.</think>\nGern, hier ist das Ergebnis:\n\`\`\`json\n${json}\n\`\`\`\nViel Erfolg!`;
}

/** An answer that comes when the test says so. `asked` resolves once the question has reached the model. */
export function late(answer: Answer) {
  let release!: () => void;
  let arrive!: (chat: Chat) => void;
  const released = new Promise<void>(resolve => (release = resolve));
  const asked = new Promise<Chat>(resolve => (arrive = resolve));
  const scripted = (chat: Chat) => {
    arrive(chat);
    return released.then(() => answer);
  };
  return Object.assign(scripted, { asked, release });
}

const perToken = 3;
const tokens = (text: string) => Math.ceil(text.length / perToken);
const fullName = (name: string) => (name.includes(':') ? name : `${name}:latest`).toLowerCase();
const layerSizes = [4_372_811_712, 11_356, 487];

function json(response: http.ServerResponse, status: number, value: unknown) {
  response.writeHead(status, { 'Content-Type': 'application/json; charset=utf-8' }).end(JSON.stringify(value));
}

async function line(response: http.ServerResponse, value: unknown) {
  if (!response.headersSent) response.writeHead(200, { 'Content-Type': 'application/x-ndjson' });
  const bytes = Buffer.from(`${JSON.stringify(value)}\n`);
  response.write(bytes.subarray(0, bytes.length >> 1));
  // Only parts the line into two packets; nothing waits for this time.
  await sleep(2);
  response.write(bytes.subarray(bytes.length >> 1));
}

function pullLines(name: string) {
  const layers = layerSizes.flatMap((total, index) => {
    const hash = createHash('sha256').update(`${name}${index}`).digest('hex');
    const layer = { status: `pulling ${hash.slice(0, 12)}`, digest: `sha256:${hash}`, total };
    // `completed` is absent while it is 0, and a layer's last line need not say 100 %.
    return [layer, ...(index ? [1] : [0.1, 0.5, 0.97]).map(share => ({ ...layer, completed: Math.floor(total * share) }))];
  });
  return [{ status: 'pulling manifest' }, ...layers, { status: 'verifying sha256 digest' }, { status: 'writing manifest' }];
}

function listed(name: string) {
  if (name.endsWith('cloud')) return { name, model: name, size: 384, remote_host: 'https://cloud.invalid:443', details: { format: '' } };
  return { name, model: name, size: layerSizes.reduce((sum, size) => sum + size), details: { format: 'gguf' } };
}

export class ModelServer {
  /** The installed models. */
  readonly models: Set<string>;
  /** Every question that reached the model. */
  readonly chats: Chat[] = [];
  /** What the model says when no answer is lined up. */
  otherwise: Scripted = 'OK';
  pullFault: (model: string) => PullFault | null = () => null;
  /** It accepts connections and answers none, like a server that is starting or stuck. */
  hangs = false;
  port = 0;
  readonly #linedUp: Scripted[] = [];
  readonly #server = http.createServer(async (request, response) => {
    if (this.hangs) return;
    await this.#serve(request, response).catch(error => response.headersSent || json(response, 500, { error: error.message }));
    response.end();
  });

  constructor(installed = ['qwen3.5:9b', 'mistral']) {
    this.models = new Set(installed.map(fullName));
  }

  get url() {
    return `http://127.0.0.1:${this.port}`;
  }

  /** Listens on a free port; after `stop` on the same one again. */
  async start(port = this.port) {
    await new Promise<void>((resolve, reject) => this.#server.once('error', reject).listen(port, '127.0.0.1', resolve));
    this.port = (this.#server.address() as AddressInfo).port;
    return this;
  }

  stop() {
    return new Promise(resolve => this.#server.close(resolve).closeAllConnections());
  }

  /** Lines up answers for the next questions, in order. A late one doesn't hold up those behind it. */
  answer(...answers: Scripted[]) {
    this.#linedUp.push(...answers);
  }

  async #serve(request: http.IncomingMessage, response: http.ServerResponse) {
    const { origin } = request.headers;
    if (origin && !/^https?:\/\/(localhost|127\.0\.0\.1)(:\d+)?$/.test(origin)) return response.writeHead(403);
    if (origin) response.setHeader('Access-Control-Allow-Origin', origin);
    if (request.method === 'OPTIONS')
      return response.writeHead(204, { 'Access-Control-Allow-Methods': 'GET,POST,DELETE', 'Access-Control-Allow-Headers': 'Content-Type' });
    const body = JSON.parse(Buffer.concat(await request.toArray()).toString() || '{}');
    const name: string = body.model || body.name || '';
    const notFound = () => json(response, 404, { error: `model '${name}' not found` });
    switch (`${request.method} ${request.url}`) {
      case 'GET /api/version':
        return json(response, 200, { version: '0.32.15' });
      case 'GET /api/tags':
        return json(response, 200, { models: [...this.models].reverse().map(listed) });
      case 'POST /api/chat':
        return this.models.has(fullName(name)) ? this.#chat(body, response) : notFound();
      case 'POST /api/pull':
        return this.#pull(name, response);
      case 'DELETE /api/delete':
        return this.models.delete(fullName(name)) || notFound();
      default:
        return response.writeHead(404).write('404 page not found');
    }
  }

  async #chat(body: ChatBody, response: http.ServerResponse) {
    const context = body.options?.num_ctx ?? 4096;
    const whole = body.messages.map(({ role, content }) => `<${role}>\n${content}\n`).join('');
    const isTooLong = tokens(whole) >= context;
    if (isTooLong && (body.truncate === false || body.shift === false)) {
      const message = `request (${tokens(whole)} tokens) exceeds the available context size (${context} tokens), try increasing it`;
      return json(response, 400, { error: JSON.stringify({ error: { code: 400, message } }) });
    }
    // Four tokens of the beginning stay, and the end; nothing in the answer says so.
    const lost = isTooLong ? whole.slice(4 * perToken, (-context / 2) * perToken) : '';
    const said = (who: string) => body.messages.findLast(({ role }) => role === who)?.content ?? '';
    const chat: Chat = { model: body.model, system: said('system'), prompt: said('user'), lost, body };
    this.chats.push(chat);
    response.on('close', () => {
      chat.isTakenBack = !response.writableFinished;
    });

    const scripted = this.#linedUp.shift() ?? this.otherwise;
    const given = typeof scripted === 'function' ? await scripted(chat) : scripted;
    const answer = typeof given === 'string' ? { content: given } : given;
    if (answer.error) return json(response, answer.status ?? 500, { error: answer.error });

    const thinks = /^(qwen3|deepseek-r1|gemma4)/.test(body.model) && body.think !== false;
    const thinking = thinks ? (answer.thinking ?? 'The user writes German.') : '';
    const free = body.shift === false ? context - tokens(whole) : Infinity;
    const room = Math.max(0, Math.min(free, body.options?.num_predict ?? Infinity) * perToken - thinking.length);
    const content = answer.content ?? '';
    const message = { role: 'assistant', content: content.slice(0, room), ...(thinking && { thinking }) };
    const end = answer.stuck ? { done: false } : { done: true, done_reason: content.length > room ? 'length' : 'stop' };
    if (body.stream === false) return json(response, 200, { model: body.model, message, ...end });
    await line(response, { model: body.model, message, done: false });
    if (answer.gone) return line(response, { error: crashed.error });
    await line(response, { model: body.model, message: { role: 'assistant', content: '' }, ...end });
  }

  async #pull(name: string, response: http.ServerResponse) {
    const fault = this.pullFault(name);
    for (const [index, value] of pullLines(name).entries()) {
      if (index === fault?.after) {
        if (fault.error) await line(response, { error: fault.error });
        if (fault.breaks) await new Promise(resolve => response.write('', () => resolve(response.destroy())));
        while (fault.repeats && !response.destroyed) await line(response, pullLines(name)[index - 1]);
        if (!fault.until) return;
        await fault.until;
      }
      await line(response, value);
    }
    if (response.destroyed) return;
    this.models.add(fullName(name));
    await line(response, { status: 'success' });
  }
}
