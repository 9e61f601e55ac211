import { randomUUID } from 'node:crypto';
import { open, readFile, realpath, rm, stat, writeFile } from 'node:fs/promises';
import path from 'node:path';
import { move } from '../lib/node/move';
import type { DialogOptions } from './published';

const mebibyte = 1024 * 1024;

/** Lets through what a native dialog may be told, and nothing else that the page has sent. */
export function validDialogOptions(options: unknown): DialogOptions {
  if (!options || typeof options !== 'object' || Array.isArray(options)) return {};
  const { title, defaultPath, filters } = options as Record<string, unknown>;
  return {
    ...(typeof title === 'string' && { title: title.slice(0, 150) }),
    ...(typeof defaultPath === 'string' && defaultPath.length < 3000 && !defaultPath.includes('\0') && { defaultPath }),
    ...(Array.isArray(filters) && {
      filters: filters.slice(0, 20).map(filter => ({
        name: String(filter?.name || 'Dateien').slice(0, 60),
        extensions: Array.isArray(filter?.extensions) ? filter.extensions.filter(isExtension).slice(0, 20) : [],
      })),
    }),
  };
}

function isExtension(value: unknown): value is string {
  return typeof value === 'string' && /^[a-z0-9*]{1,15}$/i.test(value);
}

/** The bytes that a page wants written; throws for anything but text or bytes, and above 300 MiB. */
export function writable(data: unknown): Uint8Array | string {
  if (typeof data !== 'string' && !(data instanceof Uint8Array)) throw new Error('Ungültiger Dateidatentyp');
  if (Buffer.byteLength(data) > 300 * mebibyte) throw new Error('Datei übersteigt Sicherheitslimit von 300 MB');
  return data;
}

/** A file that is being written beside its target. */
export interface Draft {
  append(data: string | Uint8Array | AsyncIterable<Uint8Array>): Promise<void>;
  /** Replaces the target in one step, after everything has safely reached the disk. */
  finish(): Promise<void>;
  /** Leaves nothing behind; harmless after `finish`. Never rejects. */
  discard(): Promise<void>;
}

/** Begins the next version of a file. A link goes on leading to its file, which is the one that is replaced. */
export async function beginDraft(chosen: string): Promise<Draft> {
  const target = await realpath(chosen).catch(() => chosen);
  const earlier = await stat(target).catch(() => null);
  const temporary = path.join(path.dirname(target), `.tintenkate-${randomUUID()}.tmp`);
  const file = await open(temporary, 'wx');
  if (earlier?.isFile()) await file.chmod(earlier.mode & 0o777).catch(() => {}); // not every file system has permissions
  return {
    append: data => writeFile(file, data),
    async finish() {
      await file.sync();
      await file.close();
      await move(temporary, target);
    },
    async discard() {
      await file.close().catch(() => {});
      await rm(temporary, { force: true }).catch(() => {});
    },
  };
}

/** Replaces a file as a whole. Whatever goes wrong, the earlier file stays as it was and nothing half-written remains. */
export async function replaceFile(chosen: string, data: string | Uint8Array | AsyncIterable<Uint8Array>) {
  const draft = await beginDraft(chosen);
  try {
    await draft.append(data);
    await draft.finish();
  } finally {
    await draft.discard();
  }
}

export async function readText(file: string): Promise<string> {
  if ((await stat(file)).size > 100 * mebibyte) throw new Error('Datei zu groß für direkte Leseoperation');
  return readFile(file, 'utf8');
}
