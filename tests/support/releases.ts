import { generateKeyPairSync } from 'node:crypto';
import { mkdirSync, readFileSync, writeFileSync } from 'node:fs';
import { readFile } from 'node:fs/promises';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import path from 'node:path';
import { unzipSync } from 'fflate';
import { packRelease } from '../../scripts/release.mjs';

export function writeFiles(folder: string, files: Record<string, string | Uint8Array>) {
  for (const [name, content] of Object.entries(files)) {
    mkdirSync(path.dirname(path.join(folder, name)), { recursive: true });
    writeFileSync(path.join(folder, name), content);
  }
}

/** A maker with a key of their own, who publishes releases from `folder` on a free port of this machine. */
export async function startMaker(folder: string) {
  const out = path.join(folder, 'release');
  const { privateKey } = generateKeyPairSync('ed25519');
  const server = createServer((request, response) =>
    readFile(path.join(out, path.basename(request.url!))).then(
      bytes => response.end(bytes),
      () => response.writeHead(404).end(),
    ),
  );
  await new Promise<void>(resolve => server.listen(0, '127.0.0.1', resolve));
  const feedUrl = `http://127.0.0.1:${(server.address() as AddressInfo).port}/tintenkate/feed.json`;
  const publish = (program: string, version: string) => packRelease({ program, version, feedUrl, privateKey, out });

  return {
    feedUrl,
    privateKey,
    publish,
    /** Publishes a version and unpacks it as a new author would. Answers the installation's folder. */
    async install(program: string, version: string) {
      writeFiles(folder, unzipSync(readFileSync((await publish(program, version)).download)));
      return path.join(folder, 'Die Tintenkate');
    },
    stop: () => new Promise(resolve => server.close(resolve).closeAllConnections()),
  };
}
