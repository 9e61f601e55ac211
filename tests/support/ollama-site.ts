/** Stand-ins for Ollama's executable and for the site that hands it out. */
import { execFileSync } from 'node:child_process';
import { createHash } from 'node:crypto';
import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import type { IncomingMessage, ServerResponse } from 'node:http';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { startHttps } from './https';
import { ModelServer } from './model-server';

/** A port that nobody listens on, and that the system gives to no other journey before it is used. */
export async function freePort(): Promise<number> {
  const port = 20_000 + Math.floor(Math.random() * 10_000);
  const server = await new ModelServer().start(port).catch(() => null);
  await server?.stop();
  return server ? port : freePort();
}

/**
 * The executable, as a shell script. `serve` is a process of its own that takes the port of `OLLAMA_HOST`, or dies when that is taken,
 * and passes everything on to the stand-in. It notes its process id in the file that `SERVERS` names and waits for the file `GATE`.
 */
export function ollamaProgram(standIn: ModelServer): string {
  const serve = `const net = require("net"); net.createServer(near => {
    const far = net.connect(${standIn.port}, "127.0.0.1");
    require("stream").pipeline(near, far, near, () => {});
  }).listen(process.env.OLLAMA_HOST.split(":")[1], "127.0.0.1")`;
  return `#!/bin/sh
case "$1" in
--version) echo 'Warning: client version is 0.32.15' ;;
serve)
  echo $$ >> "\${SERVERS:-/dev/null}"
  while [ ! -e "\${GATE:-/}" ]; do sleep 0.05; done
  exec '${process.execPath}' -e '${serve}' ;;
signin) printf '%s\\n' "$SIGNIN_SAYS"; exit "\${SIGNIN_CODE:-0}" ;;
esac
`;
}

/** The archive for Linux around this executable. */
export function ollamaArchive(program: string): Buffer {
  const folder = mkdtempSync(path.join(tmpdir(), 'tintenkate-archiv-'));
  for (const name of ['bin', 'lib/ollama']) mkdirSync(path.join(folder, name), { recursive: true });
  writeFileSync(path.join(folder, 'bin/ollama'), program);
  writeFileSync(path.join(folder, 'lib/ollama/libggml.so'), 'neu');
  const archive = execFileSync('tar', ['--zstd', '-cf', '-', '-C', folder, 'bin', 'lib']);
  rmSync(folder, { recursive: true });
  return archive;
}

const checksum = (content: Buffer | string) => createHash('sha256').update(content).digest('hex');

/**
 * Hands out `file` under every name as the real site does: by way of its release to a nameless address. The list under `/download/`
 * is already that of a newer release. `fault` may answer a request itself, and says so with true.
 */
export async function startOllamaSite(file: Buffer) {
  const site = { file, fault: (_request: IncomingMessage, _response: ServerResponse): unknown => false };
  const names = ['OllamaSetup.exe', 'ollama-linux-amd64.tar.zst', 'ollama-linux-arm64.tar.zst'];
  const list = (content: Buffer | string) =>
    [`${checksum('rocm')}  ./rocm-ollama-linux-amd64.tar.zst`, ...names.map(name => `${checksum(content)}  ./${name}`)].join('\n');
  const server = await startHttps((request, response) => {
    if (site.fault(request, response)) return;
    const { dir, base } = path.posix.parse(request.url!);
    if (base === 'sha256sum.txt') response.end(list(dir === '/releases/v1' ? site.file : 'neuer'));
    else if (dir === '/download') response.writeHead(307, { Location: `../releases/v1/${base}` }).end();
    else if (dir === '/releases/v1') response.writeHead(302, { Location: '/store/4711' }).end();
    else response.writeHead(200, { 'Content-Length': site.file.length }).end(site.file);
  });
  return Object.assign(site, server);
}
