import type { CopiedEntry, CopyKeeper, Generation } from './catalogue';
import { fromJson } from './value-json';

/** A grey field: what stands in a book where a picture is lost. */
const lostPicture =
  'data:image/png;base64,iVBORw0KGgoAAAANSUhEUgAAADAAAAAgAQMAAABuGmlfAAAABlBMVEXo5NqooJBCrju3AAAAFUlEQVR42mP4DwYMDQxAwDicKIjHAP6aGxN0r1QaAAAAAElFTkSuQmCC';

export interface Unpacked {
  value: unknown;
  /** The pictures that stand beside it, by their names. */
  pictures: Map<string, string>;
  /** The generation that it was read from. */
  from: Generation;
  /** Which pictures and files of it are damaged. Something empty stands in their places. */
  spoilt: string[];
}

/** Reads an entry from the files, from its earlier generation if need be. Null when both are damaged; rejects when the keeper does. */
export async function unpack(keeper: CopyKeeper, entry: CopiedEntry): Promise<Unpacked | null> {
  return (await unpackOne(keeper, entry)) ?? (entry.before ? unpackOne(keeper, entry.before) : null);
}

/** Its text is what counts: a damaged picture or file takes nothing else with it. */
async function unpackOne(keeper: CopyKeeper, from: Generation): Promise<Unpacked | null> {
  const pictures = new Map<string, string>();
  const spoilt: string[] = [];
  if (from.text !== undefined) return { value: from.text, pictures, from, spoilt };
  const { value: pieces = [], ...others } = from.parts;
  const json = await (await join(keeper, pieces))?.text();
  if (!json) return null;
  const files: Blob[] = [];
  const emptied = new Set<Blob>();
  for (const [part, pieces] of Object.entries(others)) {
    const whole = await join(keeper, pieces);
    const name = part.slice(part.indexOf(':') + 1);
    if (part.startsWith('file:')) {
      files[Number(name)] = whole ?? new Blob();
      if (!whole) emptied.add(files[Number(name)]!);
    } else {
      pictures.set(name, whole ? JSON.parse(await whole.text()) : lostPicture);
      if (!whole) spoilt.push(`Bild ${placeOf(name, json)}`);
    }
  }
  const value = await fromJson(json, files);
  for (const [index, file] of files.entries()) if (emptied.has(file)) spoilt.push(nameOfFile(index, json));
  return { value, pictures, from, spoilt };
}

/** The picture's number among the large ones of its entry. */
const placeOf = (name: string, json: string) =>
  [...new Set(Array.from(json.matchAll(/\\u0001([\w-]+)\\u0001/g), ([, each]) => each))].indexOf(name) + 1;

/** A file is called as it was, or as what holds it is. */
function nameOfFile(index: number, json: string): string {
  let name = '';
  JSON.parse(json, function (this: Record<string, unknown>, _, part) {
    const content = part?.['\u0001'];
    if (Array.isArray(content) && content[1] === index && /^(File|Blob)$/.test(content[0]))
      name = String(content[3] ?? this.name ?? this.title ?? '');
    return part;
  });
  return name ? `Datei „${name}“` : 'eine Datei';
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
