/**
 * An installed Tintenkate: the starter, the folders `versions/<version>/`, and the file `current` that names the one to start. A version
 * gets its folder's name only when it is whole, and `current` changes by one rename, so a kill at any moment leaves a version that starts.
 */
import { existsSync } from 'node:fs';
import { mkdir, readdir, readFile, rm, writeFile } from 'node:fs/promises';
import path from 'node:path';
import { unzipSync } from 'fflate';
import { move } from '../../lib/node/move';
import { SERVICE_SETTINGS } from '../../lib/program-files';
import { replaceFile } from '../files';
import { isVersion } from './feed';

export interface Installation {
  /** The version that is running. */
  readonly version: string;
  /** Lays a checked archive beside the running version, in place of older ones and of leftovers. The next start is not affected. */
  unpack(version: string, archive: Uint8Array): Promise<void>;
  /** Makes an unpacked version the one that starts. */
  switchTo(version: string): Promise<void>;
}

const remove = (folder: string) => rm(folder, { recursive: true, force: true, maxRetries: 3 });

async function extract(archive: Uint8Array, folder: string) {
  const files = unzipSync(archive, { filter: ({ name }) => !name.endsWith('/') });
  const isInside = (name: string) => path.resolve(folder, name).startsWith(folder + path.sep);
  if (!files['host.mjs'] || !files['index.html'] || !Object.keys(files).every(isInside))
    throw new Error('Das Update-Paket enthält keine vollständige Tintenkate.');
  for (const [name, bytes] of Object.entries(files)) {
    const file = path.resolve(folder, name);
    await mkdir(path.dirname(file), { recursive: true });
    await writeFile(file, bytes, { mode: name.endsWith('.sh') ? 0o755 : 0o644, flush: true });
  }
}

/** The installation whose starter has run this program folder. Null for a checkout, and for a program that was started by hand. */
export function findInstallation(programFolder: string, env: NodeJS.ProcessEnv): Installation | null {
  const root = env.TINTENKATE_INSTALLATION;
  const running = path.basename(programFolder);
  if (!root || !isVersion(running) || path.relative(path.join(root, 'versions', running), programFolder)) return null;
  const versions = path.dirname(programFolder);
  const current = path.join(root, 'current');

  return {
    version: running,

    async unpack(version, archive) {
      // They differ when another user of this installation has updated it meanwhile.
      const needed = [running, (await readFile(current, 'utf8').catch(() => '')).trim()];
      for (const name of await readdir(versions)) if (!needed.includes(name)) await remove(path.join(versions, name));
      const target = path.join(versions, version);
      if (existsSync(target)) return;
      const draft = `${target}.tmp`;
      try {
        await extract(archive, draft);
        await move(draft, target);
      } finally {
        await remove(draft).catch(() => {});
      }
    },

    async switchTo(version) {
      const target = path.join(versions, version);
      if (!existsSync(path.join(target, 'host.mjs'))) throw new Error('Das heruntergeladene Update ist nicht mehr vorhanden.');
      // The browser service keeps the author's keys in the program folder.
      const [kept, shipped] = [path.join(programFolder, SERVICE_SETTINGS), path.join(target, SERVICE_SETTINGS)];
      if (existsSync(kept)) {
        await rm(shipped, { force: true });
        await writeFile(shipped, await readFile(kept), { mode: 0o600, flush: true });
      }
      await replaceFile(current, version);
    },
  };
}
