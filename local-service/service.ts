import { createReadStream } from 'node:fs';
import type { IncomingMessage, RequestListener, ServerResponse } from 'node:http';
import path from 'node:path';
import { contentPolicy } from '../lib/node/content-policy';
import { programFile } from '../lib/program-files';

/** Answers the page's requests. `programFolder` holds the page; `settingsFile` lies in it and is never given away. */
export function service(programFolder: string, settingsFile: string): RequestListener {
  return async (request, response) => {
    try {
      const headers = crossOriginHeaders(request);
      if (!headers) return answer(response, 403, { error: 'forbidden' });
      for (const [name, value] of Object.entries(headers)) response.setHeader(name, value);
      if (request.method === 'OPTIONS') return void response.writeHead(204).end();
      staticFile(response, programFolder, settingsFile, request.url ?? '/');
    } catch (error) {
      answer(response, 500, { error: error instanceof Error ? error.message : String(error) });
    }
  };
}

/** The headers of every answer, or null for a request that another site's page has sent. */
function crossOriginHeaders({ headers, socket }: IncomingMessage): Record<string, string> | null {
  const own = ['127.0.0.1', 'localhost'].map(host => `http://${host}:${socket.localPort}`);
  if (headers.origin !== undefined && !own.includes(headers.origin)) return null;
  return {
    ...(headers.origin && { 'Access-Control-Allow-Origin': headers.origin }),
    'Access-Control-Allow-Headers': 'Content-Type',
    'Access-Control-Allow-Methods': 'GET,POST,DELETE,OPTIONS',
  };
}

function staticFile(response: ServerResponse, programFolder: string, settingsFile: string, requestPath: string) {
  const found = programFile(programFolder, requestPath);
  if (found.status === 404) return answer(response, 404, { error: 'not found' });
  if (found.status === 403 || sameFile(found.file, settingsFile)) return answer(response, 403, { error: 'forbidden' });
  const content = createReadStream(found.file);
  content.once('error', () => (response.headersSent ? response.destroy() : answer(response, 404, { error: 'not found' })));
  content.once('open', () => {
    response.writeHead(200, { 'Content-Type': found.type, 'Content-Length': found.size, 'Content-Security-Policy': contentPolicy });
    content.pipe(response);
  });
  response.once('close', () => content.destroy());
}

/** Compares without case: some file systems find the settings under any spelling. */
function sameFile(one: string, other: string) {
  return path.resolve(one).toLowerCase() === path.resolve(other).toLowerCase();
}

function answer(response: ServerResponse, status: number, body: object) {
  response.writeHead(status, { 'Content-Type': 'application/json; charset=utf-8' }).end(JSON.stringify(body));
}
