import { lstatSync, readFileSync, readlinkSync, realpathSync, statSync } from 'node:fs';
import os from 'node:os';
import path from 'node:path';
import type { Pipe } from './pipe';

// A browser that can't enter the folder it is given takes its own profile without a word. The books would then lie among the author's
// browsing data, and go with them.

/** The browser works in another profile than the studio's. Trying again does not help. */
export class ForeignProfile extends Error {
  constructor(folder: string) {
    super(
      `Der Browser kann den Ordner für deine Bücher nicht benutzen (${folder}). Bitte prüfe die Zugriffsrechte, oder installiere ` +
        'Chromium, Google Chrome oder Microsoft Edge als gewöhnliches Programm.',
    );
  }
}

/** The folder for this browser's profile: the wanted one, unless the browser is a snap, which may enter no hidden folder. */
export function profileFolderFor(program: string, wanted: string, home = os.homedir()): string {
  const snap = process.platform === 'linux' ? snapName(program) : undefined;
  return snap ? path.join(home, 'snap', snap, 'common/die-tintenkate') : wanted;
}

/** A snap is started through a link to the `snap` program, or through a short script that calls such a link. */
function snapName(program: string): string | undefined {
  if (path.basename(realpathSync(program)) === 'snap') return path.basename(program);
  if (statSync(program).size > 64 * 1024) return undefined;
  return /^\s*exec\s+\/snap\/bin\/([\w-]+)/m.exec(readFileSync(program, 'utf8'))?.[1];
}

/** The other computer whose browser has locked the folder. A crash leaves the lock behind, and a copy of the folder brings it along. */
export function lockedElsewhere(folder: string): string | undefined {
  try {
    const computer = /^(.+)-\d+$/.exec(readlinkSync(path.join(folder, 'SingletonLock')))?.[1];
    return computer === os.hostname() ? undefined : computer;
  } catch {
    return undefined; // nobody has locked it
  }
}

/** Whether a browser that was started at this time has put its lock into the folder. Some file systems count in steps of two seconds. */
function isLocked(folder: string, started: number): boolean {
  const locks = ['SingletonLock', 'lockfile'].map(name => lstatSync(path.join(folder, name), { throwIfNoEntry: false }));
  return locks.some(lock => lock && lock.mtimeMs > started - 2000);
}

/** In its own profile a browser may refuse the pipe; then it never answers. */
const longestSilence = 60_000;

/** Resolves with the browser's first page once that browser is known to work in the folder. Rejects with `ForeignProfile` otherwise. */
export async function inProfile(browser: Pipe, folder: string, started: number, firstTarget: Promise<string>): Promise<string> {
  let timer: NodeJS.Timeout | undefined;
  const silence = new Promise<never>((_, reject) => {
    timer = setTimeout(() => isLocked(folder, started) || reject(new ForeignProfile(folder)), longestSilence);
  });
  const target = await Promise.race([firstTarget, silence]).finally(() => clearTimeout(timer));
  if (isLocked(folder, started)) return target;
  // Not every browser on every system locks in this way, so only its own word counts against it.
  const named = await namedProfile(browser, target);
  if (named && realOr(path.dirname(named)) !== realOr(folder)) throw new ForeignProfile(folder);
  return target;
}

function realOr(folder: string): string {
  try {
    return realpathSync.native(folder);
  } catch {
    return folder;
  }
}

/** The profile that the browser names on its page about itself; empty when it names none. */
async function namedProfile(browser: Pipe, targetId: string): Promise<string> {
  const { sessionId } = await browser.send('Target.attachToTarget', { targetId, flatten: true });
  const expression = "document.getElementById('profile_path')?.textContent.trim() ?? ''";
  let named = '';
  for (let look = 0; look < 100 && !path.isAbsolute(named); look++) {
    // The browser's first, empty page may come late and take its place.
    if (look % 25 === 0) await browser.send('Page.navigate', { url: 'chrome://version' }, sessionId);
    await new Promise(resolve => setTimeout(resolve, 150));
    named = (await browser.send('Runtime.evaluate', { expression }, sessionId).catch(() => null))?.result.value ?? '';
  }
  await browser.send('Target.detachFromTarget', { sessionId });
  return path.isAbsolute(named) ? named : '';
}
