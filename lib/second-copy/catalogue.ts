// A browser regards its stores as a cache and may drop them. So on the desktop they have a second copy in files: pieces that are named
// by their SHA-256 and never change, and a catalogue that says which pieces make which entry. Replacing the catalogue is the one step
// that changes the copy.

/** One entry of either store, as it was at one moment. */
export interface Generation {
  /** When it was changed in the store. */
  at: number;
  /** A short text of the key-value store stands here instead of in a piece. */
  text?: string;
  /** The pieces of the value's JSON (`value`), of each picture beside it (`picture:` and its name) and of each Blob (`file:0`, …). */
  parts: Record<string, string[]>;
}

export interface CopiedEntry extends Generation {
  /** Serves when a piece of the present generation is damaged. */
  before?: Generation;
}

export interface Catalogue {
  /** Also stands in both stores, as long as they are the ones that this is the copy of. */
  id: string;
  /** Larger with each change. */
  round: number;
  /** When it was written. */
  at: number;
  /** By `textName` and `valueName`. */
  entries: Record<string, CopiedEntry>;
}

/** What one round changes; null removes an entry. */
export interface CatalogueChange {
  id: string;
  round: number;
  entries: [name: string, entry: CopiedEntry | null][];
}

/** Keeps the files. It knows nothing of what is in them. */
export interface CopyKeeper {
  /** The folder in which the copy lies beside the stores themselves, as the author would look for it. */
  dataFolder(): Promise<string>;
  /** The newest sound catalogue; null when there is no copy yet. Rejects when the files can't be read right now. */
  open(): Promise<Catalogue | null>;
  /** Where the files were moved to at the opening, because no catalogue of theirs could be read; null when there was no need. */
  unreadable(): Promise<string | null>;
  /** Those of the pieces that it does not have. */
  lacks(pieces: string[]): Promise<string[]>;
  putPiece(piece: string, bytes: Uint8Array): Promise<void>;
  /** Null for a piece that is missing or damaged. Rejects when it can't be read right now. */
  getPiece(piece: string): Promise<Uint8Array | null>;
  /** Whether the piece still is what its name says. One that is not counts as missing from now on. */
  isSound(piece: string): Promise<boolean>;
  /** Changes the catalogue in one step. Answers the names of all entries that lack a piece; a change to such a one is not made. */
  commit(change: CatalogueChange): Promise<string[]>;
  /** Keeps the present catalogue with its pieces, whatever is written later. */
  keepAside(): Promise<void>;
}

export const pieceSize = 4 * 1024 * 1024;

export const textName = (key: string) => `text:${key}`;
export const valueName = (key: string) => `value:${key}`;

/** The entries of one store, by their keys. */
export function entriesOf(catalogue: Catalogue, nameOf: (key: string) => string): Map<string, CopiedEntry> {
  const start = nameOf('');
  const own = Object.entries(catalogue.entries).filter(([name]) => name.startsWith(start));
  return new Map(own.map(([name, entry]) => [name.slice(start.length), entry]));
}

export const piecesOf = (generation: Generation | undefined) => Object.values(generation?.parts ?? {}).flat();

/** The entry for a new generation. The earlier one stays beside it, unless it holds files: they may be huge. */
export function succeed(earlier: CopiedEntry | undefined, next: Generation): CopiedEntry {
  if (!earlier) return next;
  const { before, ...present } = earlier;
  if (isSame(present, next)) return { ...next, before };
  return 'file:0' in present.parts ? next : { ...next, before: present };
}

export const isSame = (one: Generation, other: Generation) => one.text === other.text && piecesOf(one).join() === piecesOf(other).join();

/** The catalogue after a change, but for the entries that were refused. */
export function changed(earlier: Catalogue | null, { id, round, entries }: CatalogueChange, refused: readonly string[]): Catalogue {
  const next = { ...earlier?.entries };
  for (const [name, entry] of entries) {
    if (!entry) delete next[name];
    else if (!refused.includes(name)) next[name] = entry;
  }
  return { id, round, at: Date.now(), entries: next };
}
