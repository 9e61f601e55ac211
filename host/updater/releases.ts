import { createHash } from 'node:crypto';
import type { BuildSettings } from '../build-settings';
import { isNewer, type Release, readFeed } from './feed';
import type { Installation } from './installation';

/** Where updates come from. Each member rejects with a sentence for the author. */
export interface Releases {
  /** The feed's release when it is newer than the running one. */
  check(): Promise<Release | null>;
  /** Fetches the release, proves it and unpacks it. `progress` hears every whole percent once. */
  download(release: Release, progress: (percent: number) => void): Promise<void>;
  /** Makes a downloaded release the one that starts. */
  install(release: Release): Promise<void>;
}

const MAX_FEED = 100_000;
const SILENCE = 60_000;
const notSigned = 'Die heruntergeladene Datei ist beschädigt oder wurde verändert. Sie wurde verworfen.';

/** What lies at an address; null as soon as that is more than `limit` bytes. */
async function fetchUpTo(limit: number, address: URL, heard?: (bytes: number) => void): Promise<Buffer | null> {
  const waiting = new AbortController();
  const silence = setTimeout(() => waiting.abort(), SILENCE);
  try {
    const answer = await fetch(address, { cache: 'no-store', signal: waiting.signal });
    if (!answer.ok) throw new Error(`Der Update-Server antwortet mit HTTP ${answer.status}.`);
    const pieces: Uint8Array[] = [];
    let size = 0;
    for await (const piece of (answer.body ?? []) as AsyncIterable<Uint8Array>) {
      size += piece.length;
      if (size > limit) return null;
      pieces.push(piece);
      silence.refresh();
      heard?.(size);
    }
    return Buffer.concat(pieces);
  } catch (error) {
    if (!(error instanceof TypeError) && !waiting.signal.aborted) throw error;
    throw new Error('Die Verbindung zum Update-Server ist fehlgeschlagen. Prüfe deine Internetverbindung.', { cause: error });
  } finally {
    clearTimeout(silence);
    waiting.abort();
  }
}

/** The releases of a signed feed. Nothing that the signature doesn't cover reaches the disk. */
export function signedReleases(build: Pick<BuildSettings, 'UPDATE_FEED_URL' | 'UPDATE_PUBLIC_KEY'>, installation: Installation): Releases {
  return {
    async check() {
      const feed = await fetchUpTo(MAX_FEED, new URL(build.UPDATE_FEED_URL));
      const release = readFeed(feed?.toString() ?? '', build.UPDATE_PUBLIC_KEY);
      return isNewer(release.version, installation.version) ? release : null;
    },

    async download({ version, file, size, sha256 }, progress) {
      let told = 0;
      progress(0);
      const archive = await fetchUpTo(size, new URL(file, build.UPDATE_FEED_URL), bytes => {
        const percent = Math.round((bytes / size) * 100);
        if (percent > told) progress((told = percent));
      });
      if (!archive || createHash('sha256').update(archive).digest('hex') !== sha256) throw new Error(notSigned);
      await installation.unpack(version, archive);
    },

    install: ({ version }) => installation.switchTo(version),
  };
}
