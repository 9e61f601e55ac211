/** The service's requests to other servers. They use `node:http`, because `fetch` gives up after five silent minutes. */
import http, { type IncomingMessage } from 'node:http';
import https from 'node:https';
import { text } from 'node:stream/consumers';
import { OLLAMA_NATIVE_URL } from '../lib/ollama';

export const realServers = {
  ollama: OLLAMA_NATIVE_URL,
  gemini: 'https://generativelanguage.googleapis.com',
  claude: 'https://api.anthropic.com',
  deepseek: 'https://api.deepseek.com',
  cloudflare: 'https://api.cloudflare.com',
};

export type Servers = typeof realServers;

interface Sending {
  signal: AbortSignal;
  method?: string;
  headers?: Record<string, string>;
  body?: object;
}

/** Resolves when the answer begins. With a body it is a POST. No redirect is followed, so no key travels on. */
export function send(address: string, { body, method = body ? 'POST' : 'GET', headers, signal }: Sending): Promise<IncomingMessage> {
  return new Promise((resolve, reject) => {
    const url = new URL(address);
    const content = body && JSON.stringify(body);
    const described = content && { 'Content-Type': 'application/json', 'Content-Length': Buffer.byteLength(content) };
    (url.protocol === 'https:' ? https : http)
      .request(url, { method, headers: { ...headers, ...described }, signal, agent: false }, resolve)
      .on('error', ({ code, message }: NodeJS.ErrnoException) => {
        reject(new Error(signal.aborted ? `${url.host} antwortet nicht.` : `${url.host} ist nicht erreichbar (${code ?? message}).`));
      })
      .end(content);
  });
}

/** The same with the whole answer. */
export async function ask(address: string, sending: Sending) {
  const answer = await send(address, sending);
  const status = answer.statusCode!;
  return { status, ok: status >= 200 && status < 300, text: await text(answer) };
}

/** A name from a request as a part of an address. It can't lead to another endpoint, where the stored key would count too. */
export function pathSegment(name: string): string {
  if (name.split('/').some(part => ['', '.', '..'].includes(part))) throw new Error('Ungültiger Modell- oder Kontoname.');
  return encodeURIComponent(name).replaceAll('%40', '@');
}
