import { transactUnguarded } from '../store/indexed-store';
import { pictureKey, picturesOf } from '../store/stored-pictures';
import { reasonOf } from '../text';
import { type Generation, pieceSize } from './catalogue';
import { type Mark, markKey, stampKey } from './stamp';
import { toJson } from './value-json';

// Reading, writing as JSON and hashing a book takes longer than the window may stand still, so all of this runs in a worker.

export interface PackJob {
  /** Entries of the key-value store. */
  texts: [key: string, text: string][];
  /** Keys of the indexed store, each with the parts that the copy has of it: a picture that is among them is not read again. */
  values: [key: string, known: Generation['parts']][];
  /** A value with more bytes in files than this is left for later. */
  mostFileBytes: number;
}

export interface Packed {
  texts: [key: string, generation: Generation][];
  /** With the time of the change that was read; null for a key that was deleted, nothing for one that is only missing. */
  values: [key: string, at: number, generation?: Generation | null][];
  pieces: Map<string, Blob>;
  heavy: string[];
  failed: [key: string, reason: string][];
}

const longestInline = 200;

/** Makes pieces of entries. A value that has no mark, or whose store has lost its stamp, is passed over. */
export async function pack({ texts, values, mostFileBytes }: PackJob): Promise<Packed> {
  const packed: Packed = { texts: [], values: [], pieces: new Map(), heavy: [], failed: [] };
  const cutText = (json: string) => cut(new Blob([json]), packed.pieces);
  for (const [key, text] of texts) {
    const content = text.length > longestInline ? { parts: { value: await cutText(JSON.stringify(text)) } } : { text, parts: {} };
    packed.texts.push([key, { at: Date.now(), ...content } as Generation]);
  }
  for (const [key, known] of values) {
    try {
      const { mark, value, pictures } = await read(key, known);
      if (!mark) continue;
      const { at } = mark;
      // Null is what the browser makes of a value that it can't decode.
      if (value === undefined || value === null) {
        packed.values.push([key, at, mark.isRemoval ? null : undefined]);
        continue;
      }
      if ([...pictures.values()].some(picture => picture?.result === null)) throw new Error('Ein Bild im Speicher ist beschädigt.');
      const { json, files } = toJson(value);
      if (files.reduce((sum, file) => sum + file.size, 0) > mostFileBytes) {
        packed.heavy.push(key);
        continue;
      }
      const parts: Generation['parts'] = { value: await cutText(json) };
      for (const [part, picture] of pictures) parts[part] = picture ? await cutText(JSON.stringify(picture.result)) : known[part]!;
      for (const [index, file] of files.entries()) parts[`file:${index}`] = await cut(file, packed.pieces);
      packed.values.push([key, at, { at, parts }]);
    } catch (error) {
      packed.failed.push([key, reasonOf(error)]);
    }
  }
  return packed;
}

/** One short transaction for each key: a save has to wait for it. */
async function read(key: string, known: Generation['parts']) {
  const pictures = new Map<string, IDBRequest<string> | null>();
  let stamp!: IDBRequest;
  let mark!: IDBRequest<Mark | undefined>;
  const value = await transactUnguarded<unknown>('readonly', 'IndexedDB read aborted', store => {
    stamp = store.getKey(stampKey);
    mark = store.get(markKey(key));
    const names = store.getAllKeys(picturesOf(key)) as IDBRequest<string[]>;
    names.onsuccess = () => {
      for (const name of names.result) {
        const part = `picture:${name.slice(pictureKey(key, '').length)}`;
        pictures.set(part, part in known ? null : store.get(name));
      }
    };
    return store.get(key);
  });
  return { mark: stamp.result ? mark.result : undefined, value, pictures };
}

/** The names of the pieces that this JSON would make. */
export async function piecesOfJson(json: string): Promise<string[]> {
  const bytes = new TextEncoder().encode(json);
  const names: string[] = [];
  for (let start = 0; start < bytes.length; start += pieceSize) names.push(await nameOf(bytes.subarray(start, start + pieceSize)));
  return names;
}

async function cut(whole: Blob, pieces: Map<string, Blob>): Promise<string[]> {
  const names: string[] = [];
  for (let start = 0; start < whole.size; start += pieceSize) {
    const piece = whole.slice(start, start + pieceSize);
    const name = await nameOf(await piece.arrayBuffer());
    pieces.set(name, piece);
    names.push(name);
  }
  return names;
}

async function nameOf(piece: BufferSource): Promise<string> {
  const digest = new Uint8Array(await crypto.subtle.digest('SHA-256', piece));
  return Array.from(digest, byte => byte.toString(16).padStart(2, '0')).join('');
}
