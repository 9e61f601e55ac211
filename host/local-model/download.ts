/** Fetches a file of Ollama's newest release over HTTPS and proves it by that release's list of checksums. */
import { createHash } from 'node:crypto';
import { createWriteStream, rmSync } from 'node:fs';
import { mkdtemp, rm } from 'node:fs/promises';
import type { IncomingMessage } from 'node:http';
import https from 'node:https';
import path from 'node:path';
import { text } from 'node:stream/consumers';
import { pipeline } from 'node:stream/promises';
import { reasonOf } from '../../lib/text';
import { germanMessage } from '../german-errors';
import type { Machine } from './machine';

const tryAgain = 'klicke dann erneut auf „Ollama installieren“.';

function get(url: URL, silence: number): Promise<IncomingMessage> {
  return new Promise((resolve, reject) => {
    let answer: IncomingMessage | undefined;
    const sent = https.get(url, { timeout: silence }, got => resolve((answer = got)));
    sent.on('timeout', () => (answer ?? sent).destroy(new Error('Zeitüberschreitung beim Download von Ollama.'))).on('error', reject);
  });
}

/** Follows up to ten redirects to the answer with status 200. `way` is every address that was asked. */
async function open(url: URL, silence: number, before: URL[] = []): Promise<{ answer: IncomingMessage; way: URL[] }> {
  const way = [...before, url];
  const answer = await get(url, silence);
  const { statusCode = 0, headers } = answer;
  if (statusCode === 200) return { answer, way };
  answer.destroy();
  if (![301, 302, 303, 307, 308].includes(statusCode)) throw new Error(`Download fehlgeschlagen. HTTP-Status: ${statusCode}`);
  if (!headers.location) throw new Error(`Download-Weiterleitung ohne Zieladresse (HTTP ${statusCode}).`);
  const next = URL.canParse(headers.location, url.href) ? new URL(headers.location, url) : null;
  if (next?.protocol !== 'https:') throw new Error(`Ungültige Download-Weiterleitung: ${headers.location}`);
  if (way.length > 10) throw new Error('Zu viele Weiterleitungen beim Download.');
  return open(next, silence, way);
}

/**
 * The checksum that was published beside the file. The first address stands for whatever is newest, and the last may be a nameless one
 * of a file store; the last that still names the file lies in its release.
 */
async function publishedChecksum(name: string, way: URL[], silence: number): Promise<string> {
  const inRelease = way.findLast(({ pathname }) => pathname.endsWith(`/${name}`))!;
  const list = await open(new URL('sha256sum.txt', inRelease), silence)
    .then(({ answer }) => text(answer))
    .catch(() => '');
  const lines = list.split('\n').map(line => /^([0-9a-f]{64}) [ *](?:\.\/)?(.+)$/i.exec(line.trim()));
  const checksum = lines.find(line => line?.[2] === name)?.[1];
  if (!checksum) throw new Error(`Zu ${name} war keine Prüfsumme zu bekommen; ungeprüft wird nichts installiert.`);
  return checksum.toLowerCase();
}

async function downloadFile(machine: Machine, file: string, progress: (pct: number) => void) {
  const name = path.basename(file);
  const { answer, way } = await open(new URL(`/download/${name}`, machine.site), machine.limits.silence);
  try {
    const checksum = await publishedChecksum(name, way, machine.limits.silence);
    const size = Number.parseInt(answer.headers['content-length'] ?? '', 10);
    const hash = createHash('sha256');
    let received = 0;
    async function* counted(pieces: AsyncIterable<Buffer>) {
      for await (const piece of pieces) {
        hash.update(piece);
        received += piece.length;
        progress(size ? Math.round((received / size) * 100) : 50);
        yield piece;
      }
    }
    await pipeline(answer, counted, createWriteStream(file, { mode: 0o700 }));
    if (hash.digest('hex') !== checksum) throw new Error(`Die Prüfsumme von ${name} stimmt nicht; die Datei wurde gelöscht.`);
  } finally {
    answer.destroy();
  }
}

function withNextStep(error: unknown): Error {
  const { code, syscall } = error as NodeJS.ErrnoException;
  if (['mkdtemp', 'open', 'write'].includes(syscall ?? '') && code !== 'EPIPE' && code !== 'EPROTO')
    return new Error(`${germanMessage(error)} Schaffe Platz im temporären Ordner und ${tryAgain}`);
  const reason = code ? `Die Verbindung zur Ollama-Webseite ist fehlgeschlagen (${code}).` : reasonOf(error).replace(/(?<!\.)$/, '.');
  return new Error(`${reason} Prüfe deine Internetverbindung und ${tryAgain}`);
}

/**
 * Downloads the file of this name, checks it and hands it to `use`. It lies in a folder that no other user of the machine can enter,
 * and that is gone afterwards in any case.
 */
export async function withDownload(machine: Machine, name: string, progress: (pct: number) => void, use: (file: string) => Promise<void>) {
  const explain = (error: unknown) => Promise.reject(withNextStep(error));
  const folder = await mkdtemp(path.join(machine.temp, 'tintenkate-ollama-')).catch(explain);
  const everything = { recursive: true, force: true };
  const removeAtExit = () => rmSync(folder, everything);
  process.once('exit', removeAtExit);
  try {
    await downloadFile(machine, path.join(folder, name), progress).catch(explain);
    await use(path.join(folder, name));
  } finally {
    process.off('exit', removeAtExit);
    await rm(folder, everything).catch(() => {});
  }
}
