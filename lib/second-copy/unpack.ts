import type { CopiedEntry, CopyKeeper, Generation } from './catalogue';
import { fromJson } from './value-json';

export interface Unpacked {
  value: unknown;
  /** The pictures that stand beside it, by their names. */
  pictures: Map<string, string>;
  /** The generation that it was read from. */
  from: Generation;
}

/** Reads an entry from the files, from its earlier generation if need be. Null when both are damaged; rejects when the keeper does. */
export async function unpack(keeper: CopyKeeper, entry: CopiedEntry): Promise<Unpacked | null> {
  return (await unpackOne(keeper, entry)) ?? (entry.before ? unpackOne(keeper, entry.before) : null);
}

async function unpackOne(keeper: CopyKeeper, from: Generation): Promise<Unpacked | null> {
  const pictures = new Map<string, string>();
  if (from.text !== undefined) return { value: from.text, pictures, from };
  const files: Blob[] = [];
  let json = '';
  for (const [part, pieces] of Object.entries(from.parts)) {
    const whole = await join(keeper, pieces);
    if (!whole) return null;
    const name = part.slice(part.indexOf(':') + 1);
    if (part === 'value') json = await whole.text();
    else if (part.startsWith('file:')) files[Number(name)] = whole;
    else pictures.set(name, JSON.parse(await whole.text()));
  }
  return { value: await fromJson(json, files), pictures, from };
}

async function join(keeper: CopyKeeper, pieces: readonly string[]): Promise<Blob | null> {
  const parts: Blob[] = [];
  for (const piece of pieces) {
    const bytes = await keeper.getPiece(piece);
    if (!bytes) return null;
    parts.push(new Blob([bytes as BlobPart]));
  }
  return new Blob(parts);
}
