import { createHash } from 'node:crypto';
import { existsSync, readdirSync, readFileSync, statSync, writeFileSync } from 'node:fs';
import { mkdir, rm } from 'node:fs/promises';
import path from 'node:path';
import { setTimeout as sleep } from 'node:timers/promises';
import { move } from '../lib/node/move';

// Authors copy the data folder of one computer, or of an earlier day, over another one. What only the replaced folder had stays then, and
// the browser's databases (LevelDB) would replay its logs over the copied state. So each run leaves a list of their files, which a copy
// takes along. Only where all of them are there as they were it is certain that the others are foreign. After a crash, or a run of an
// earlier version, nobody can tell them from the author's latest words, and nothing is touched.

const stores = ['Default/Local Storage', 'Default/IndexedDB'];
const isOfDatabase = /[\\/]([^\\/]+\.)?(leveldb|blob)[\\/]/;
/** The browser writes these anew at each start. */
const isAnew = /[\\/](CURRENT|LOG|MANIFEST-\d+)$/;
/** Beside the profile: one that comes back alone from a backup brings no list along, so the latest words of the present one stay. */
const listOf = (profile: string) => `${profile}-bestand.json`;
const asideName = 'ersetzt';
const keptAside = 30 * 24 * 3600_000;

/** The files by their paths in the profile, with what changes when the browser works with them. */
type FileList = Record<string, string | number>;

function listFiles(profile: string): FileList {
  const entries = stores
    .map(store => path.join(profile, store))
    .filter(existsSync)
    .flatMap(store => readdirSync(store, { recursive: true, withFileTypes: true }));
  const files = entries.filter(entry => entry.isFile()).map(({ parentPath, name }) => path.join(parentPath, name));
  const stateOf = (file: string) =>
    isAnew.test(file)
      ? createHash('sha256').update(readFileSync(file)).digest('hex')
      : (statSync(file, { throwIfNoEntry: false })?.size ?? 0);
  return Object.fromEntries(files.filter(file => isOfDatabase.test(file)).map(file => [path.relative(profile, file), stateOf(file)]));
}

/** Lists the files of the browser's databases. To be called when the browser has ended. */
export async function listStores(profile: string) {
  // Some browsers keep their profile elsewhere.
  if (!existsSync(profile)) return;
  // The process that writes them may end later than the browser. The next start waits for this, but not for long.
  for (let list = '', looks = 0; looks < 10; looks++) {
    const present = JSON.stringify(listFiles(profile));
    if (present === list) return writeFileSync(listOf(profile), list);
    list = present;
    await sleep(200);
  }
}

/** Puts aside what another data folder has left in this one's databases. To be called before the browser starts. */
export async function partMergedStores(profile: string) {
  if (!existsSync(profile)) return;
  const aside = path.join(profile, asideName);
  if (existsSync(aside) && Date.now() - statSync(aside).mtimeMs > keptAside) await rm(aside, { recursive: true });

  const listed = Object.entries(readList(profile));
  const present = listFiles(profile);
  if (listed.length && listed.every(([file, state]) => present[file] === state)) {
    for (const [file] of listed) delete present[file];
    const place = path.join(aside, String(Date.now()));
    for (const file of Object.keys(present)) {
      await mkdir(path.dirname(path.join(place, file)), { recursive: true });
      await move(path.join(profile, file), path.join(place, file));
    }
  }
  // While the browser works with the files, the list says nothing, here and in every copy.
  writeFileSync(listOf(profile), '', { flush: true });
}

function readList(profile: string): FileList {
  try {
    return JSON.parse(readFileSync(listOf(profile), 'utf8'));
  } catch {
    return {};
  }
}
