import type { ManuscriptBlock } from '../../core/model/published';
import { yieldToBrowser } from '../../lib/async/pause';
import { keysStrict, readStrict } from '../../lib/store/indexed-store';
import { activeWorkId, jsonOr, textKeys, textOr } from '../../lib/store/key-value';
import { studioKeys, type WorkKey, workKeys } from '../../lib/store/stored-keys';
import { readLibrary } from '../library/library';
import { type DuplicateAnalysis, findDuplicateRuns } from './duplicates';
import { identifyKey, type KnownKey } from './keys';
import { type LoadedWorkBlocks, loadBlocks, nicknameOf, readFirstText, type WorkEntry, withDb } from './stored-work';

/** All sizes are estimates in characters. */
export interface StoredWorkRow extends WorkEntry {
  /** Stored, but neither in the library nor open. */
  orphan: boolean;
  /** To tell a work without a library entry by: its former title, or its first words. */
  nickname?: string;
  active: boolean;
  source: LoadedWorkBlocks['source'];
  snapCount: number;
  snapBytes: number;
  pagesBytes: number;
  modelBytes: number;
  /** Its share of the key-value store. */
  keyValueChars: number;
  /** What else it has in the indexed store, largest first: vault, research files, pictures. */
  further: { holds: string; bytes: number }[];
  dup: Omit<DuplicateAnalysis, 'keptBlocks' | 'keptWords'> | null;
}

/** An entry that nothing in the studio will read again. */
export interface Leftover {
  key: string;
  store: 'key-value' | 'indexed';
  holds: string;
}

export interface StorageReport {
  rows: StoredWorkRow[];
  repairBackups: number;
  keyValueStore: { totalChars: number; top: { key: string; chars: number }[] };
  leftovers: Leftover[];
}

export const repairBackupKeys = () => keysStrict(`${studioKeys.repairBackup.name}.`);

/** The works of the library in its order, then those of which only the text is stored. */
function listWorks(indexedKeys: readonly string[]): Map<string, WorkEntry> {
  const works = new Map<string, WorkEntry>();
  for (const meta of readLibrary() ?? []) works.set(String(meta.id), { id: String(meta.id), title: String(meta.title || meta.id), meta });
  for (const key of indexedKeys) {
    const line = [workKeys.manuscript, workKeys.firstText].find(({ name }) => key.startsWith(name));
    const id = line && key.slice(line.name.length);
    if (!id || works.has(id)) continue;
    const known = identifyKey(key, [id]);
    if (known?.line !== line || known?.isSetAside) continue;
    works.set(id, { id, title: id === activeWorkId() ? 'Aktuelles Werk' : `Nicht in der Bibliothek (${id})`, meta: null });
  }
  return works;
}

/**
 * What belongs to works of which not even the text is left, and the copies of unreadable entries. A key that the table does not
 * know is never among them, and none is while the library can't say which works exist.
 */
export async function findLeftovers(): Promise<Leftover[]> {
  const indexedKeys = await keysStrict();
  const library = readLibrary();
  if (!library) return [];
  const works = listWorks(indexedKeys);
  const ids = [...works.keys(), activeWorkId()];
  const covers = new Set(library.map(work => work.coverImage));
  const hasOrphans = [...works.values()].some(work => !work.meta);
  const among = (keys: string[], store: Leftover['store']) =>
    keys.flatMap(key => {
      const known = identifyKey(key, ids);
      // A library that was put aside knows the titles of the works that are still to be brought back.
      if (!known || covers.has(key) || (hasOrphans && key.startsWith(studioKeys.works.name))) return [];
      if (known.isSetAside) return [{ key, store, holds: `${known.holds} (unlesbar, beiseitegelegt)` }];
      return known.workId === undefined || ids.includes(known.workId) ? [] : [{ key, store, holds: known.holds }];
    });
  return [...among(textKeys(), 'key-value'), ...among(indexedKeys, 'indexed')];
}

const sum = <T>(list: readonly T[] | null | undefined, size: (item: T) => number) =>
  Array.isArray(list) ? list.reduce<number>((total, item) => total + size(item), 0) : 0;

/** The texts and files in a value. */
function sizeOfValue(value: unknown): number {
  if (typeof value === 'string') return value.length;
  if (value instanceof Blob) return value.size;
  return typeof value === 'object' && value !== null ? sum(Object.values(value), sizeOfValue) : 0;
}

const sizeOfBlock = ({ type, src, runs }: ManuscriptBlock) =>
  120 + (type === 'image' ? (src?.length ?? 0) : sum(runs, run => run.text.length + 40));

type VersionText = { fullText?: unknown; pages?: unknown } | null;
const sizeOfVersion = (version: VersionText) => sizeOfValue([version?.fullText, version?.pages]);

/** The texts of versions lie in entries of their own; only an older list has them in itself. */
async function measureVersions(id: string) {
  const key = workKeys.versions.key(id);
  const list =
    [await readStrict(key), jsonOr(key, null)].find((list): list is VersionText[] => Array.isArray(list) && list.length > 0) ?? [];
  let snapBytes = sum(list, sizeOfVersion);
  for (const text of await keysStrict(`${key}.`)) snapBytes += sizeOfVersion((await readStrict(text)) as VersionText);
  return { snapCount: list.length, snapBytes };
}

const measuredApart: readonly WorkKey[] = [workKeys.manuscript, workKeys.firstText, workKeys.versions];

/** An entry that can't be read counts nothing. */
async function measureFurther(entries: readonly (KnownKey & { key: string })[]): Promise<StoredWorkRow['further']> {
  const sizes = new Map<string, number>();
  for (const { key, line, holds } of entries) {
    if (!measuredApart.includes(line!)) sizes.set(holds, (sizes.get(holds) ?? 0) + (await readStrict(key).then(sizeOfValue, () => 0)));
  }
  return [...sizes].map(([holds, bytes]) => ({ holds, bytes })).sort((a, b) => b.bytes - a.bytes);
}

async function examine(work: WorkEntry, shares: Pick<StoredWorkRow, 'keyValueChars' | 'further'>): Promise<StoredWorkRow> {
  const { source, blocks } = await loadBlocks(work.id);
  const first = await readFirstText(work.id);
  const active = work.id === activeWorkId();
  const orphan = !work.meta && !active;
  return {
    ...work,
    orphan,
    nickname: work.meta ? undefined : nicknameOf(work.id, first, blocks),
    active,
    source,
    ...(await measureVersions(work.id)),
    pagesBytes: sizeOfValue(first?.pages),
    modelBytes: sum(blocks, sizeOfBlock),
    ...shares,
    dup: blocks && summary(findDuplicateRuns(blocks)),
  };
}

/** Without the blocks, so that the report does not keep every book in memory. */
const summary = ({ keptBlocks, keptWords, ...figures }: DuplicateAnalysis) => figures;

function measureKeyValueStore(): { key: string; chars: number }[] {
  try {
    return textKeys()
      .map(key => ({ key, chars: key.length + textOr(key, '').length }))
      .sort((a, b) => b.chars - a.chars);
  } catch {
    return [];
  }
}

/** Looks at every stored work and changes nothing. Rejects with the error that stopped it. */
export function analyzeAll(): Promise<StorageReport> {
  return withDb(async () => {
    const indexedKeys = await keysStrict();
    const works = listWorks(indexedKeys);
    const ids = [...works.keys()];
    const entries = indexedKeys.flatMap(key => {
      const known = identifyKey(key, ids);
      return known ? [{ ...known, key }] : [];
    });
    const sizes = measureKeyValueStore();
    const owners = sizes.map(({ key, chars }) => ({ chars, id: identifyKey(key, ids)?.workId }));
    const rows: StoredWorkRow[] = [];
    for (const work of works.values()) {
      await yieldToBrowser();
      const share = sum(owners, ({ id, chars }) => (id === work.id ? chars : 0)) + (work.meta ? JSON.stringify(work.meta).length : 0);
      const further = await measureFurther(entries.filter(({ workId }) => workId === work.id));
      rows.push(await examine(work, { keyValueChars: share, further }));
    }
    return {
      rows: rows.sort((a, b) => b.modelBytes + b.snapBytes - (a.modelBytes + a.snapBytes)),
      repairBackups: (await repairBackupKeys()).length,
      keyValueStore: { totalChars: sum(sizes, ({ chars }) => chars), top: sizes.slice(0, 4) },
      leftovers: await findLeftovers(),
    };
  });
}
