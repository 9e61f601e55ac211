/** The service's settings file, which holds the author's keys. Nothing here waits, so two saves can't lose each other's keys. */
import { randomUUID } from 'node:crypto';
import { readFileSync, renameSync, rmSync, writeFileSync } from 'node:fs';
import defaults from './default-settings.json' with { type: 'json' };

export type Fields = Record<string, unknown>;

export const isRecord = (value: unknown): value is Fields => typeof value === 'object' && value !== null && !Array.isArray(value);

const keyNames = ['gemini', 'cloudflareToken', 'cloudflareAccountId', 'openai', 'claude', 'deepseek'];

/** Null when there is no file. One that can't be read is an error: it may hold keys. */
function readIfThere(file: string): Buffer | null {
  try {
    return readFileSync(file);
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code === 'ENOENT') return null;
    throw error;
  }
}

function parsed(content: Buffer | null): Fields | null {
  try {
    // The decoder drops the byte order mark that some editors write.
    const settings = content && JSON.parse(new TextDecoder().decode(content));
    return isRecord(settings) ? settings : null;
  } catch {
    return null;
  }
}

/** The stored settings as they are, or the default record when there are none that parse. */
export const readSettings = (file: string): Fields => parsed(readIfThere(file)) ?? defaults;

export const keysOf = ({ keys }: Fields): Fields => (isRecord(keys) ? keys : {});

/** The key that is stored under this name, or the empty text. */
export function storedKey(settings: Fields, name: string): string {
  const keys = keysOf(settings);
  return Object.hasOwn(keys, name) ? String(keys[name] ?? '') : '';
}

/** The temporary file begins with the name of the settings, like the ones that are put aside, so no request is given it. */
function writePrivately(file: string, content: string | Buffer) {
  const temporary = `${file}.${randomUUID()}.tmp`;
  try {
    writeFileSync(temporary, content, { mode: 0o600, flush: true });
    renameSync(temporary, file);
  } finally {
    rmSync(temporary, { force: true });
  }
}

/** Stores the keys and choices that `changes` names; an empty key is removed. A file that doesn't parse is put aside first. */
export function saveKeys(file: string, changes: Fields) {
  const content = readIfThere(file);
  const stored = parsed(content);
  if (content && !stored) writePrivately(`${file}.unlesbar-${Date.now()}`, content);
  const keys = { ...keysOf(stored ?? {}) };
  for (const name of keyNames) {
    if (changes[name] === '') delete keys[name];
    else if (changes[name] !== undefined) keys[name] = changes[name];
  }
  const settings: Fields = { ...(stored ?? defaults), keys };
  for (const name of ['activeProvider', 'activeModel']) if (changes[name]) settings[name] = changes[name];
  writePrivately(file, JSON.stringify(settings, null, 2));
}
