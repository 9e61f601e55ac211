import { spawn } from 'node:child_process';
import { createHash } from 'node:crypto';
import { copyFile, mkdir, readdir, readFile, rm, writeFile } from 'node:fs/promises';
import path from 'node:path';
import { move } from '../../lib/node/move';
import { germanMessage } from '../german-errors';

const STAMP = 'installed';
const packageFiles = ['package.json', 'package-lock.json'];

/** What runs the speech models. It is too large to ship with the program, so it is installed at its first use. */
export interface SpeechRuntime {
  readonly folder: string;
  /** Resolves when the runtime lies in its folder; calls `installing` first when that will take a while. Rejects with a sentence for the author. */
  provide(installing?: () => void): Promise<void>;
}

/** `source` holds the runtime's package and lock file. Another lock file, after an update, installs anew. */
export function speechRuntime(source: string, folder: string): SpeechRuntime {
  let provided: Promise<void> | null = null;

  async function installIfNeeded(installing?: () => void) {
    if (process.platform === 'darwin' && process.arch === 'x64') throw new Error('Für Macs mit Intel-Prozessor gibt es sie nicht.');
    const lock = await readFile(path.join(source, 'package-lock.json'));
    const stamp = `${process.platform} ${process.arch} ${createHash('sha256').update(lock).digest('hex')}`;
    if ((await readFile(path.join(folder, STAMP), 'utf8').catch(() => null)) === stamp) return;
    installing?.();
    await install(source, folder, stamp);
  }

  return {
    folder,
    provide: installing =>
      (provided ??= installIfNeeded(installing).catch(error => {
        provided = null;
        throw new Error(`Die Sprachengine konnte nicht eingerichtet werden. ${germanMessage(error)}`);
      })),
  };
}

/** Installs beside the folder and renames at the end, so that half a runtime never counts as one. */
async function install(source: string, folder: string, stamp: string) {
  const draft = `${folder}.tmp`;
  const remove = (what: string) => rm(what, { recursive: true, force: true, maxRetries: 3 });
  try {
    await remove(draft);
    await mkdir(draft, { recursive: true });
    for (const name of packageFiles) await copyFile(path.join(source, name), path.join(draft, name));
    await npmCi(draft);
    for (const ballast of await forOtherMachines(path.join(draft, 'node_modules'))) await remove(ballast);
    await writeFile(path.join(draft, STAMP), stamp);
    await remove(folder);
    await move(draft, folder);
  } finally {
    await remove(draft).catch(() => {});
  }
}

/** npm checks every package against the hash in the lock file, and runs none of their scripts. */
function npmCi(cwd: string): Promise<void> {
  const args = ['ci', '--ignore-scripts', '--no-audit', '--no-fund', '--fetch-retries=1', '--fetch-retry-mintimeout=2000'];
  const script = process.env.npm_execpath;
  const [program, ...first] = script?.endsWith('.js') ? [process.execPath, script] : ['npm'];
  const shell = program === 'npm' && process.platform === 'win32';
  return new Promise((resolve, reject) => {
    const child = spawn(program!, [...first, ...args], { cwd, shell, stdio: ['ignore', 'ignore', 'pipe'], windowsHide: true });
    const end = () => child.kill();
    process.once('exit', end);
    let complaints = '';
    child.stderr.on('data', text => (complaints += text));
    child.once('error', () => reject(new Error('Dafür wird das Programm „npm“ gebraucht, das zu Node.js gehört.')));
    child.once('close', code => {
      process.off('exit', end);
      // npm only warns of a file that found no room, and may still end with 0.
      const full = /\b(ENOSPC|EDQUOT)\b/.exec(complaints)?.[1];
      if (code === 0 && !full) return resolve();
      console.error('[Tintenkate] npm:', complaints.slice(-1500));
      reject(npmFailure(full ?? /\bcode (\w+)/.exec(complaints)?.[1] ?? `Code ${code}`));
    });
  });
}

function npmFailure(code: string): Error {
  if (/^(ENOSPC|EDQUOT|EACCES|EPERM|EROFS)$/.test(code)) return Object.assign(new Error(code), { code });
  if (code === 'EINTEGRITY') return new Error('Ein Teil des Downloads ist beschädigt angekommen. Bitte versuche es noch einmal.');
  return new Error(`Für den einmaligen Download wird Internet benötigt. Bitte prüfe die Verbindung und versuche es noch einmal. (${code})`);
}

/** Four fifths of the packages are for browsers and for other systems. */
async function forOtherMachines(packages: string): Promise<string[]> {
  const others = async (folder: string, own: string) =>
    (await readdir(folder).catch(() => [])).filter(name => name !== own).map(name => path.join(folder, name));
  const binaries = path.join(packages, 'onnxruntime-node/bin/napi-v6');
  return [
    path.join(packages, 'onnxruntime-web'),
    ...(await others(binaries, process.platform)),
    ...(await others(path.join(binaries, process.platform), process.arch)),
  ];
}
