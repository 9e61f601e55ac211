import { linkSync, mkdirSync, mkdtempSync, rmSync, symlinkSync, writeFileSync } from 'node:fs';
import { createServer, request, type Server } from 'node:http';
import type { AddressInfo } from 'node:net';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { service } from './service';

const base = mkdtempSync(path.join(tmpdir(), 'Dienst ä-'));
const folder = path.join(base, 'programm');
let server: Server;
let port: number;

beforeAll(async () => {
  for (const name of ['programm/local-service', 'programm/fonts', 'programm-privat']) mkdirSync(path.join(base, name), { recursive: true });
  writeFileSync(path.join(folder, 'index.html'), 'Seite');
  writeFileSync(path.join(folder, 'fonts/Grüße.TTF'), 'Schrift');
  writeFileSync(path.join(folder, 'local-service/settings.json'), 'Schlüssel');
  writeFileSync(path.join(base, 'programm-privat/tagebuch.txt'), 'privat');
  writeFileSync(path.join(folder, 'local-service/settings.json.1.tmp'), 'Schlüssel');
  symlinkSync('local-service/settings.json', path.join(folder, 'verweis.txt'));
  symlinkSync('local-service', path.join(folder, 'dienst'));
  symlinkSync('../programm-privat', path.join(folder, 'draussen'));
  linkSync(path.join(folder, 'local-service/settings.json'), path.join(folder, 'zweitname.txt'));
  server = createServer(service(folder, path.join(folder, 'local-service/settings.json')));
  await new Promise<void>(done => server.listen(0, '127.0.0.1', done));
  port = (server.address() as AddressInfo).port;
});

afterAll(() => {
  server.close();
  rmSync(base, { recursive: true });
});

/** Sends the path exactly as written; `fetch` would fold its dots first. */
function ask(requestPath: string, options: { method?: string; headers?: Record<string, string> } = {}) {
  return new Promise<{ status?: number; type?: string; caching?: string; origin?: string; text: string }>((done, fail) => {
    request({ port, host: '127.0.0.1', path: requestPath, ...options }, async response => {
      let text = '';
      for await (const part of response) text += part;
      const { 'content-type': type, 'cache-control': caching, 'access-control-allow-origin': origin } = response.headers;
      done({ status: response.statusCode, type, caching, origin, text });
    })
      .once('error', fail)
      .end();
  });
}

test('the page and its files arrive, everything else of the disk stays closed', async () => {
  expect(await ask('/?x=1')).toMatchObject({ status: 200, text: 'Seite', type: 'text/html; charset=utf-8', caching: 'no-store' });
  expect(await ask('/fonts/Gr%C3%BC%C3%9Fe.TTF')).toMatchObject({ status: 200, text: 'Schrift', type: 'application/octet-stream' });
  const refused: [string, number][] = [
    ['/fonts', 404],
    ['/fehlt.js', 404],
    ['/../programm-privat/tagebuch.txt', 403],
    ['/%2e%2e%2fprogramm-privat/tagebuch.txt', 403],
    ['/local-service/settings.json', 403],
    ['/fonts/../local-service/SETTINGS.json', 403],
    ['/local-service/settings.json.', 403],
    ['/local-service/settings.json.1.tmp', 403],
    ['/dienst/settings.json.1.tmp', 403],
    ['/verweis.txt', 403],
    ['/zweitname.txt', 403],
    ['/draussen/tagebuch.txt', 403],
    [`/${'x'.repeat(300)}`, 404],
    ['/system/save-keys', 404],
    ['/%ff', 500],
  ];
  for (const [requestPath, status] of refused) expect(await ask(requestPath), requestPath).toMatchObject({ status });
});

test('another site’s page is refused on every path', async () => {
  const own = `http://localhost:${port}`;
  expect(await ask('/', { headers: { Origin: own } })).toMatchObject({ status: 200, origin: own });
  expect(await ask('/egal', { method: 'OPTIONS', headers: { Origin: own } })).toMatchObject({ status: 204, origin: own, text: '' });
  const foreign: Record<string, string>[] = [{ Origin: 'https://fremd.example' }, { Origin: 'null' }, { Host: `fremd.example:${port}` }];
  for (const headers of foreign)
    for (const [method, requestPath] of ['GET /', 'OPTIONS /', 'GET /system/settings', 'POST /system/save-keys'].map(line =>
      line.split(' '),
    ))
      expect(await ask(requestPath!, { method, headers })).toMatchObject({ status: 403, text: '{"error":"forbidden"}' });
});
