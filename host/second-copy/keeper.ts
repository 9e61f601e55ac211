import { createHash } from 'node:crypto';
import { mkdir, open, readdir, readFile, rm, stat } from 'node:fs/promises';
import path from 'node:path';
import { Queue } from '../../lib/async/queue';
import { move } from '../../lib/node/move';
import { type Catalogue, type CatalogueChange, type CopyKeeper, changed, pieceSize, piecesOf } from '../../lib/second-copy/catalogue';
import { replaceFile } from '../files';

/** Written in turns, so the one before the newest is always there as well. */
const slots = ['verzeichnis-a.json', 'verzeichnis-b.json'] as const;
const asideName = /^verzeichnis-\d+\.json$/;
const mostAside = 5;
/** A piece that no catalogue names may belong to a round that the next run completes. */
const orphanAge = 7 * 24 * 3600_000;

const digest = (content: string | Uint8Array) => createHash('sha256').update(content).digest('hex');
const isPiece = (name: unknown): name is string => typeof name === 'string' && /^[0-9a-f]{64}$/.test(name);

const allPieces = (catalogue: Catalogue | null) =>
  Object.values(catalogue?.entries ?? {}).flatMap(entry => [...piecesOf(entry), ...piecesOf(entry.before)]);

/** Null for a file that is not there; any other failure is none of "missing". */
const orMissing = <T>(read: Promise<T>) =>
  read.catch((error: NodeJS.ErrnoException) => {
    if (error.code === 'ENOENT') return null;
    throw error;
  });

/** Keeps the second copy of the page's stores in a folder. What the page hands over is checked, since it names files. */
export function copyKeeper(folder: string): { [Member in keyof CopyKeeper]: (...args: unknown[]) => ReturnType<CopyKeeper[Member]> } {
  const piecesFolder = path.join(folder, 'teile');
  const turns = new Queue();
  /** The catalogues in the two slots, the newest first; null before the copy is open. */
  let held: { slot: string; catalogue: Catalogue | null }[] | null = null;
  let unreadable: string | null = null;

  function pieceFile(name: unknown): string {
    if (!isPiece(name)) throw new Error('Ungültiger Teil der zweiten Kopie');
    return path.join(piecesFolder, name);
  }

  const makeFolders = () => mkdir(piecesFolder, { recursive: true, mode: 0o700 });
  const namesIn = async (where: string) => (await orMissing(readdir(where))) ?? [];

  async function readCatalogue(name: string): Promise<Catalogue | 'damaged' | null> {
    const text = await orMissing(readFile(path.join(folder, name), 'utf8'));
    if (text === null) return null;
    try {
      const { sum, catalogue } = JSON.parse(text);
      return sum === digest(JSON.stringify(catalogue)) ? catalogue : 'damaged';
    } catch {
      return 'damaged';
    }
  }

  async function writeCatalogue(name: string, catalogue: Catalogue) {
    const json = JSON.stringify(catalogue);
    await makeFolders();
    await syncFolder(piecesFolder);
    await replaceFile(path.join(folder, name), `{"sum":"${digest(json)}","catalogue":${json}}`);
    await syncFolder(folder);
  }

  const cataloguesAside = async () => (await namesIn(folder)).filter(name => asideName.test(name)).sort();

  /** Removes those of the pieces that no catalogue names. */
  async function removeUnused(pieces: readonly string[]) {
    const catalogues = [...held!.map(each => each.catalogue), ...(await Promise.all((await cataloguesAside()).map(readCatalogue)))];
    const used = new Set(catalogues.flatMap(each => (each === 'damaged' ? [] : allPieces(each))));
    for (const piece of pieces) if (!used.has(piece)) await rm(path.join(piecesFolder, piece), { force: true });
  }

  async function removeOrphans() {
    const used = new Set(held!.flatMap(each => allPieces(each.catalogue)));
    const old: string[] = [];
    for (const name of await namesIn(piecesFolder)) {
      if (!used.has(name) && Date.now() - (await stat(path.join(piecesFolder, name))).mtimeMs > orphanAge) old.push(name);
    }
    await removeUnused(old);
  }

  async function openCopy(): Promise<Catalogue | null> {
    const read = await Promise.all(slots.map(readCatalogue));
    held = slots.map((slot, index) => ({ slot, catalogue: read[index] === 'damaged' ? null : (read[index] as Catalogue | null) }));
    held.sort((a, b) => (b.catalogue?.round ?? 0) - (a.catalogue?.round ?? 0));
    const { catalogue } = held[0]!;
    // Without a catalogue nobody knows which pieces are needed, but they still hold the texts.
    if (!catalogue && read.includes('damaged')) {
      const aside = `${folder}-unlesbar-${Date.now()}`;
      await move(folder, aside);
      unreadable = aside;
    }
    if (catalogue) turns.add(removeOrphans).catch(tidyingFailed);
    return catalogue;
  }

  async function commit(change: CatalogueChange): Promise<string[]> {
    if (!held) throw new Error('Die zweite Kopie ist nicht geöffnet.');
    const [newest, oldest] = held as [(typeof held)[0], (typeof held)[0]];
    const earlier = newest.catalogue;
    if (earlier && (change.id !== earlier.id || !(change.round > earlier.round)))
      throw new Error('Die zweite Kopie gehört zu einem anderen Stand des Speichers.');
    const wanted = changed(earlier, change, []);
    if (!allPieces(wanted).every(isPiece)) throw new Error('Ungültiger Teil der zweiten Kopie');
    const present = new Set(await namesIn(piecesFolder));
    const incomplete = Object.keys(wanted.entries).filter(name => piecesOf(wanted.entries[name]).some(piece => !present.has(piece)));
    const catalogue = changed(earlier, change, incomplete);
    await writeCatalogue(oldest.slot, catalogue);
    // From the beginning there are both: a folder that is copied over another one must leave none of that one's.
    if (!earlier) await writeCatalogue(newest.slot, catalogue);
    held = [{ slot: oldest.slot, catalogue }, newest];
    await removeUnused(allPieces(oldest.catalogue)).catch(tidyingFailed);
    return incomplete;
  }

  async function keepAside() {
    const catalogue = held?.[0]?.catalogue;
    if (!catalogue) return;
    await writeCatalogue(`verzeichnis-${catalogue.at}.json`, catalogue);
    for (const name of (await cataloguesAside()).slice(0, -mostAside)) await rm(path.join(folder, name), { force: true });
  }

  async function getPiece(name: unknown): Promise<Uint8Array | null> {
    const bytes = await orMissing(readFile(pieceFile(name)));
    if (!bytes) return null;
    if (digest(bytes) === name) return new Uint8Array(bytes);
    // Under its own name it would pass for the piece, and never be written again.
    await move(pieceFile(name), path.join(folder, `${name}.unlesbar`)).catch(tidyingFailed);
    return null;
  }

  return {
    dataFolder: async () => path.dirname(folder),
    open: () => turns.add(openCopy),
    unreadable: async () => unreadable,
    commit: change => turns.add(() => commit(change as CatalogueChange)),
    keepAside: () => turns.add(keepAside),
    async lacks(pieces) {
      const present = new Set(await namesIn(piecesFolder));
      return (pieces as string[]).filter(piece => !present.has(piece));
    },
    async putPiece(name, bytes) {
      if (!(bytes instanceof Uint8Array) || bytes.length > pieceSize || digest(bytes) !== name)
        throw new Error('Ein Teil der zweiten Kopie ist beschädigt angekommen.');
      await makeFolders();
      await replaceFile(pieceFile(name), bytes);
    },
    getPiece,
    isSound: async name => !!(await getPiece(name)),
  };
}

/** A new name survives a power cut only when its folder has reached the disk too. Not every system can be asked for that. */
async function syncFolder(folder: string) {
  const handle = await open(folder, 'r').catch(() => null);
  await handle?.sync().catch(() => {});
  await handle?.close();
}

function tidyingFailed(error: unknown) {
  console.warn('[Tintenkate] Zweite Kopie nicht aufgeräumt:', error);
}
