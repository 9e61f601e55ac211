// For Node.js: finding the files of the program folder that a page asks for.
import { statSync } from 'node:fs';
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

/** The file of the program folder that a request path means. Nothing outside the folder is ever found. Throws on a malformed path. */
export function programFile(folder: string, requestPath: string): ProgramFile {
  const wanted = decodeURIComponent(requestPath.replace(/[?#].*$/s, ''));
  if (wanted.includes('\0')) return { status: 403 };
  const root = path.resolve(folder);
  const file = path.resolve(root, `.${path.sep}${wanted === '/' ? 'index.html' : wanted}`);
  if (file !== root && !file.startsWith(root + path.sep)) return { status: 403 };
  const stat = statSync(file, { throwIfNoEntry: false });
  if (!stat?.isFile()) return { status: 404 };
  return { status: 200, file, type: types[path.extname(file).toLowerCase()] ?? 'application/octet-stream', size: stat.size };
}
