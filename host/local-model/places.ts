/** Where Ollama's executable may lie on each system, and what it needs around it. */
import path from 'node:path';
import type { Machine } from './machine';

type System = Pick<Machine, 'platform' | 'home' | 'env' | 'exists'>;

const pathsOf = ({ platform }: System) => (platform === 'win32' ? path.win32 : path.posix);

/** The first file of this name in a folder of the search path, or null. */
export function findExecutableInPath(system: System, name: string): string | null {
  const { join, delimiter } = pathsOf(system);
  const folders = (system.env.PATH || system.env.Path || system.env.path || '').split(delimiter).filter(Boolean);
  return folders.map(folder => join(folder.replace(/^"|"$/g, ''), name)).find(system.exists) ?? null;
}

/** Where the studio installs Ollama on Linux. */
export const ownFolder = ({ home }: System) => path.posix.join(home, '.local/share/tintenkate/ollama');
/** A file that says that the studio's own Ollama was installed because the others are too old. */
export const newerThanOthers = (system: System) => path.posix.join(ownFolder(system), 'neuer');
export const ownExecutable = (system: System) => path.posix.join(ownFolder(system), 'bin/ollama');

function usualPlaces(system: System): (string | null)[] {
  const { env, home, platform } = system;
  const { join } = pathsOf(system);
  if (platform === 'win32') {
    const local = env.LOCALAPPDATA || join(home, 'AppData\\Local');
    const folders = [
      join(local, 'Programs'),
      local,
      env.ProgramFiles || 'C:\\Program Files',
      env['ProgramFiles(x86)'] || 'C:\\Program Files (x86)',
    ];
    return [...folders.map(folder => join(folder, 'Ollama\\ollama.exe')), findExecutableInPath(system, 'ollama.exe')];
  }
  const onPath = findExecutableInPath(system, 'ollama');
  if (platform === 'darwin') {
    const app = 'Applications/Ollama.app/Contents/Resources/ollama';
    return [`/${app}`, join(home, app), '/opt/homebrew/bin/ollama', '/usr/local/bin/ollama', onPath];
  }
  const others = ['/usr/bin/ollama', '/usr/local/bin/ollama', join(home, '.local/bin/ollama'), onPath];
  // The studio's own comes last, and also when there is another: that one may be broken. It comes first where the other is too old.
  return system.exists(newerThanOthers(system)) ? [ownExecutable(system), ...others] : [...others, ownExecutable(system)];
}

/** Every place to look at, in order. */
export const searchedPaths = (system: System) => [...new Set(usualPlaces(system))].filter(place => place !== null);

/** The environment in which this executable finds its libraries. */
export function environmentFor(system: System, binary: string): NodeJS.ProcessEnv {
  const { dirname, join, delimiter } = pathsOf(system);
  const inFront = (folder: string, before?: string) => (before ? folder + delimiter + before : folder);
  if (system.platform === 'win32') {
    const { PATH, Path, ...others } = system.env;
    const before = PATH || Path || '';
    const isListed = before.toLowerCase().includes(dirname(binary).toLowerCase());
    return { ...others, PATH: isListed ? before : inFront(dirname(binary), before) };
  }
  if (binary !== ownExecutable(system)) return system.env;
  return {
    ...system.env,
    PATH: inFront(dirname(binary), system.env.PATH),
    LD_LIBRARY_PATH: inFront(join(ownFolder(system), 'lib/ollama'), system.env.LD_LIBRARY_PATH),
  };
}
