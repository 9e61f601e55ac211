import { createReadStream } from 'node:fs';
import type { IncomingMessage, RequestListener, ServerResponse } from 'node:http';
import { text } from 'node:stream/consumers';
import { pipeline } from 'node:stream/promises';
import { contentPolicy } from '../lib/node/content-policy';
import { programFile } from '../lib/program-files';
import { reasonOf } from '../lib/text';
import { realServers, type Servers } from './outside';
import { BadRequest } from './providers';
import { routes } from './routes';
import { isRecord, keysOf, readSettings } from './settings';

/** Answers the page's requests. `programFolder` holds the page; `settingsFile` lies in it and is never given away. */
export function service(programFolder: string, settingsFile: string, servers: Servers = realServers): RequestListener {
  return async (request, response) => {
    try {
      const headers = crossOriginHeaders(request);
      if (!headers) return answer(response, 403, { error: 'forbidden' });
      for (const [name, value] of Object.entries(headers)) response.setHeader(name, value);
      if (request.method === 'OPTIONS') return void response.writeHead(204).end();
      const { method, url = '/' } = request;
      const route = routes[`${method} ${url.split('?')[0]}`];
      if (!route) return staticFile(response, programFolder, settingsFile, url);

      const caller = new AbortController();
      response.once('close', () => caller.abort());
      const body = JSON.parse((await text(request)) || '{}');
      if (!isRecord(body)) throw new Error('Die Anfrage muss ein JSON-Objekt sein.');
      const given = await route({ body, settingsFile, servers, signal: caller.signal });
      if ('json' in given) answer(response, given.status ?? 200, given.json);
      else await pipeline(given.content, response.writeHead(given.status, { 'Content-Type': given.type }));
    } catch (error) {
      // A stream that broke off must not look as if it had ended.
      if (response.headersSent) response.destroy();
      else answer(response, error instanceof BadRequest ? 400 : 500, { error: publicReason(error, settingsFile) });
    }
  };
}

/** Why a request failed, without a path of this machine, and without a stored key that a provider's complaint repeats. */
function publicReason(error: unknown, settingsFile: string): string {
  const { syscall, code } = error as NodeJS.ErrnoException;
  if (syscall) return `Lesen oder Schreiben ist fehlgeschlagen (${code}).`;
  try {
    const keys = Object.values(keysOf(readSettings(settingsFile))).map(String);
    return keys.filter(key => key.length >= 8).reduce((reason, key) => reason.replaceAll(key, '…'), reasonOf(error));
  } catch {
    return reasonOf(error);
  }
}

/**
 * The headers of every answer, or null for a request that another site's page has sent. A site that points its own name at this
 * machine sends no `Origin`, but that name as `Host`.
 */
function crossOriginHeaders({ headers, socket }: IncomingMessage): Record<string, string> | null {
  const own = ['127.0.0.1', 'localhost'].map(host => `http://${host}:${socket.localPort}`);
  if (!own.includes(`http://${headers.host?.toLowerCase()}`)) return null;
  if (headers.origin !== undefined && !own.includes(headers.origin)) return null;
  return {
    ...(headers.origin && { 'Access-Control-Allow-Origin': headers.origin }),
    'Access-Control-Allow-Headers': 'Content-Type',
    'Access-Control-Allow-Methods': 'GET,POST,DELETE,OPTIONS',
  };
}

function staticFile(response: ServerResponse, programFolder: string, settingsFile: string, requestPath: string) {
  const found = programFile(programFolder, requestPath, settingsFile);
  if (found.status === 404) return answer(response, 404, { error: 'not found' });
  if (found.status === 403) return answer(response, 403, { error: 'forbidden' });
  const content = createReadStream(found.file);
  content.once('error', () => (response.headersSent ? response.destroy() : answer(response, 404, { error: 'not found' })));
  content.once('open', () => {
    // A browser that restores its tabs would go on with the program of before an update, whose other files are gone.
    if (found.type.startsWith('text/html')) response.setHeader('Cache-Control', 'no-store');
    response.writeHead(200, { 'Content-Type': found.type, 'Content-Length': found.size, 'Content-Security-Policy': contentPolicy });
    content.pipe(response);
  });
  response.once('close', () => content.destroy());
}

function answer(response: ServerResponse, status: number, body: object) {
  response.writeHead(status, { 'Content-Type': 'application/json; charset=utf-8' }).end(JSON.stringify(body));
}
