// For Node.js: finding the files of the program folder that a page asks for.
import { realpathSync, statSync } from 'node:fs';
import path from 'node:path';

const types: Record<string, string> = {
  '.html': 'text/html; charset=utf-8',
  '.js': 'text/javascript; charset=utf-8',
  '.mjs': 'text/javascript; charset=utf-8',
  '.css': 'text/css; charset=utf-8',
  '.png': 'image/png',
  '.webp': 'image/webp',
  '.jpg': 'image/jpeg',
  '.jpeg': 'image/jpeg',
  '.svg': 'image/svg+xml',
};

export type ProgramFile = { status: 200; file: string; type: string; size: number } | { status: 403 } | { status: 404 };

/** Where in the program folder the browser service keeps the author's keys. */
export const SERVICE_SETTINGS = 'local-service/settings.json';

const isInside = (root: string, file: string) => file === root || file.startsWith(root + path.sep);

/** The name under which the file system itself knows a file, past links and other spellings; null when there is none. */
function realName(file: string): string | null {
  try {
    return realpathSync.native(file);
  } catch {
    return null;
  }
}

function isSameFile(one: string, other: string): boolean {
  const [a, b] = [one, other].map(file => statSync(file, { bigint: true, throwIfNoEntry: false }));
  // Some file systems number nothing.
  return !!a?.ino && a.ino === b?.ino && a.dev === b.dev;
}

/** The settings, and the files beside them that begin like them: a save under way, a damaged copy. */
function holdsKeys(file: string, settingsFile: string): boolean {
  const name = path.join(realName(path.dirname(settingsFile)) ?? path.dirname(settingsFile), path.basename(settingsFile));
  return file.toLowerCase().startsWith(name.toLowerCase());
}

/**
 * The file of the program folder that a request path means. Nothing outside the folder is ever found, and nothing that holds keys.
 * Throws on a malformed path.
 */
export function programFile(folder: string, requestPath: string, settingsFile = path.join(folder, SERVICE_SETTINGS)): ProgramFile {
  const wanted = decodeURIComponent(requestPath.replace(/[?#].*$/s, ''));
  if (wanted.includes('\0')) return { status: 403 };
  const root = realName(folder) ?? path.resolve(folder);
  const named = path.resolve(root, `.${path.sep}${wanted === '/' ? 'index.html' : wanted}`);
  if (!isInside(root, named) || holdsKeys(named, settingsFile)) return { status: 403 };
  const file = realName(named);
  if (!file) return { status: 404 };
  if (!isInside(root, file) || holdsKeys(file, settingsFile) || isSameFile(file, settingsFile)) return { status: 403 };
  const stat = statSync(file);
  if (!stat.isFile()) return { status: 404 };
  return { status: 200, file, type: types[path.extname(named).toLowerCase()] ?? 'application/octet-stream', size: stat.size };
}
