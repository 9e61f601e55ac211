import { createHash } from 'node:crypto';
import { existsSync, readdirSync, readFileSync, statSync, writeFileSync } from 'node:fs';
import { mkdir, rm } from 'node:fs/promises';
import path from 'node:path';
import { setTimeout as sleep } from 'node:timers/promises';
import { move } from '../lib/node/move';

// Authors copy the data folder of one computer, or of an earlier day, over another one. What only the replaced folder had stays then, and
// the browser's databases (LevelDB) would replay its logs over the copied state.

const stores = ['Default/Local Storage', 'Default/IndexedDB'];
const listName = 'bestand.json';
const asideName = 'ersetzt';
const keptAside = 30 * 24 * 3600_000;

interface FileList {
  files: string[];
  /** The sum of those files that the browser writes anew at each start. */
  sum: string;
}

const storesOf = (profile: string) => stores.filter(store => existsSync(path.join(profile, store)));

function filesOf(profile: string): string[] {
  const entries = storesOf(profile).flatMap(store => readdirSync(path.join(profile, store), { recursive: true, withFileTypes: true }));
  return entries.filter(entry => entry.isFile()).map(({ parentPath, name }) => path.relative(profile, path.join(parentPath, name)));
}

function sumOf(profile: string, files: readonly string[]): string {
  const sum = createHash('sha256');
  for (const file of files.filter(each => /^(CURRENT|LOG|MANIFEST-\d+)$/.test(path.basename(each))).sort())
    sum.update(readFileSync(path.join(profile, file)));
  return sum.digest('hex');
}

/** Lists the files of the browser's databases. To be called when the browser has ended, and only then. */
export async function listStores(profile: string) {
  // Of a browser that had to be killed, the process that writes them ends a moment later.
  await sleep(200);
  // Some browsers keep their profile elsewhere.
  if (!existsSync(profile)) return;
  const files = filesOf(profile);
  writeFileSync(path.join(profile, listName), JSON.stringify({ files, sum: sumOf(profile, files) } satisfies FileList));
}

/**
 * Puts aside what another data folder has left in this one's databases. To be called before the browser starts. Where the copied state has
 * no list, as after a crash, the databases go as a whole if they are mixed, and the second copy fills new ones.
 */
export async function partMergedStores(profile: string, hasSecondCopy: boolean) {
  if (!existsSync(profile)) return;
  const aside = path.join(profile, asideName);
  if (Date.now() - (statSync(aside, { throwIfNoEntry: false })?.mtimeMs ?? Date.now()) > keptAside) await rm(aside, { recursive: true });
  const files = new Set(filesOf(profile));
  const listed = readList(profile);
  // While the browser works with the files, the list says nothing, here and in every copy.
  writeFileSync(path.join(profile, listName), '');
  const own = new Set(listed?.files);
  const isOwnState = own.size > 0 && [...own].every(file => files.has(file)) && sumOf(profile, [...own]) === listed!.sum;
  const foreign = [...files].filter(file => !own.has(file));
  if (isOwnState) await putAside(profile, foreign);
  else if (hasSecondCopy && isMixed(profile, [...files])) await putAside(profile, storesOf(profile));
}

function readList(profile: string): FileList | null {
  try {
    return JSON.parse(readFileSync(path.join(profile, listName), 'utf8'));
  } catch {
    return null;
  }
}

/**
 * Whether one of the databases would replay entries that are none of its own: behind a later manifest than the one that it names as the
 * current. A start that was cut short leaves an empty log there.
 */
function isMixed(profile: string, files: readonly string[]): boolean {
  const numberIn = (name: string) => Number(/\d+/.exec(name)?.[0]);
  return files
    .filter(file => path.basename(file) === 'CURRENT')
    .some(file => {
      const folder = path.join(profile, path.dirname(file));
      const current = numberIn(readFileSync(path.join(profile, file), 'utf8'));
      const names = readdirSync(folder);
      const later = names.filter(name => name.startsWith('MANIFEST-') && numberIn(name) > current).map(numberIn);
      const logs = names.filter(name => name.endsWith('.log') && numberIn(name) > Math.min(...later));
      return logs.some(name => statSync(path.join(folder, name)).size > 0);
    });
}

async function putAside(profile: string, names: readonly string[]) {
  if (!names.length) return;
  const aside = path.join(profile, asideName);
  await rm(aside, { recursive: true, force: true });
  for (const name of names) {
    await mkdir(path.dirname(path.join(aside, name)), { recursive: true });
    await move(path.join(profile, name), path.join(aside, name));
  }
}
