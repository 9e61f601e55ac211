/*
 * Makes a throwaway key and self-signed certificate with the `openssl` command, then serves HTTPS
 * with them on the loopback address until `stop` closes the server and deletes their folder.
 */
import { execFileSync } from 'node:child_process';
import { mkdtempSync, readFileSync, rmSync } from 'node:fs';
import type { RequestListener } from 'node:http';
import https from 'node:https';
import type { AddressInfo } from 'node:net';
import { tmpdir } from 'node:os';
import path from 'node:path';

/** A real HTTPS server on a free port of this machine. `certificate` is the file that a client has to trust. */
export async function startHttps(serve: RequestListener) {
  const folder = mkdtempSync(path.join(tmpdir(), 'tintenkate-https-'));
  const [key, certificate] = [path.join(folder, 'key.pem'), path.join(folder, 'cert.pem')];
  // Split at spaces below, so no argument in it may contain one; the paths are passed separately.
  // Clients compare the IP address in `url` with `subjectAltName`.
  const kind = 'req -x509 -newkey ec -pkeyopt ec_paramgen_curve:P-256 -nodes -subj /CN=test -addext subjectAltName=IP:127.0.0.1';
  execFileSync('openssl', [...kind.split(' '), '-keyout', key, '-out', certificate], { stdio: 'ignore' });
  const server = https.createServer({ key: readFileSync(key), cert: readFileSync(certificate) }, serve);
  await new Promise<void>(resolve => server.listen(0, '127.0.0.1', resolve));
  return {
    url: `https://127.0.0.1:${(server.address() as AddressInfo).port}`,
    certificate,
    async stop() {
      // `close` alone would wait for connections that are still open.
      await new Promise(resolve => server.close(resolve).closeAllConnections());
      rmSync(folder, { recursive: true, force: true });
    },
  };
}
