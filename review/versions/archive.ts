import { keysStrict, readStrict } from '../../lib/store/indexed-store';
import { readJson, removeKey } from '../../lib/store/key-value';
import { workKeys } from '../../lib/store/stored-keys';
import { WorkListStore } from '../../lib/store/work-list';
import { isObject } from '../../lib/store/work-record';
import type { SnapshotRecord } from '../published';
import { toFile, toText } from './text-files';

// The list of a work's versions says only what they are. Their texts lie in entries of their own: one value could not hold
// those of a long novel, and every change would write them all again. An older list has them in itself until it is next written.

/** A list of HTML texts and the plain text, each a Blob or, from an older list, whatever that held. */
interface VersionTexts {
  pages?: unknown;
  fullText?: unknown;
}

/** A line of the list. It has either the texts or the name of their entry. */
export type VersionEntry = Omit<SnapshotRecord, keyof VersionTexts> & VersionTexts & { textId?: string };

const isEntry = (value: unknown): value is VersionEntry => isObject(value);
const lists = new WorkListStore({ key: workKeys.versions.key, isItem: isEntry });
const textKey = (workId: string, textId: string) => `${workKeys.versions.key(workId)}.${textId}`;
const holdsText = (entry: VersionEntry) => 'pages' in entry || 'fullText' in entry;

/** The list as the oldest programs kept it, in the key-value store. What can't be read there stays there. */
function oldestList(workId: string): VersionEntry[] {
  const read = readJson(workKeys.versions.key(workId), (value): value is VersionEntry[] => Array.isArray(value) && value.every(isEntry));
  if (read.state === 'failed') console.error('[Tintenkate] Versionen konnten nicht geladen werden:', read.error);
  return read.state === 'found' ? read.value : [];
}

/** The list for texts that have outlived theirs. */
async function listOfTexts(workId: string): Promise<VersionEntry[]> {
  const start = textKey(workId, '');
  const found: VersionEntry[] = [];
  for (const key of await keysStrict(start)) {
    if (key.includes('.unlesbar.')) continue;
    const entry = {
      id: `snap_${found.length + 1}`,
      title: 'Wiedergefundene Fassung',
      chapter: 'Gesamtes Werk',
      timestamp: 0,
      dateStr: '?',
    };
    const version = { ...entry, wordCount: 0, textId: key.slice(start.length) };
    found.push({ ...version, wordCount: (await plainTextOf(workId, version)).match(/\S+/g)?.length ?? 0 });
  }
  return found;
}

/** The list where the store has none, or none that can be read. */
async function otherList(workId: string): Promise<VersionEntry[]> {
  const oldest = oldestList(workId);
  return oldest.length ? oldest : listOfTexts(workId);
}

/** Versions are chosen and deleted by id, and a project file may give two the same, or none. */
function withOwnIds(list: readonly VersionEntry[]): VersionEntry[] {
  const taken = new Set<string>();
  return list.map(entry => {
    let id = String(entry.id ?? 'snap');
    while (taken.has(id)) id += '_';
    taken.add(id);
    return { ...entry, id };
  });
}

const pagesIn = ({ pages }: VersionTexts): unknown[] => (Array.isArray(pages) ? pages : []);

async function withFiles(version: SnapshotRecord): Promise<VersionEntry> {
  const pages: Blob[] = [];
  for (const page of version.pages) pages.push(await toFile(page));
  return { ...version, pages, fullText: await toFile(await toText(version.fullText)) };
}

function moveTextsOut(workId: string, list: readonly VersionEntry[], texts: Map<string, unknown>): VersionEntry[] {
  return withOwnIds(list).map(entry => {
    if (!holdsText(entry)) return entry;
    const { pages, fullText, ...rest } = entry;
    const textId = crypto.randomUUID();
    texts.set(textKey(workId, textId), { pages, fullText });
    return { ...rest, textId };
  });
}

/** Stores the changed list together with the texts that come and go. Rejects when that failed, and then nothing has changed. */
async function saveSnapshots(workId: string, change: (list: VersionEntry[]) => VersionEntry[]): Promise<VersionEntry[]> {
  let isMoved = false;
  const other = (await lists.of(workId).read()).length ? [] : await otherList(workId);
  const saved = await lists.of(workId).change((stored, texts) => {
    const before = withOwnIds(stored.length ? stored : other);
    isMoved = before.length > stored.length;
    const after = moveTextsOut(workId, change(before), texts);
    const kept = new Set(after.map(({ textId }) => textId));
    for (const { textId } of before) if (textId && !kept.has(textId)) texts.set(textKey(workId, textId), null);
    return after;
  });
  if (isMoved) removeKey(workKeys.versions.key(workId));
  return saved;
}

/** Puts a version at the front of a work's list and resolves with its line there. Rejects when the store did not confirm it. */
export async function addVersion(workId: string, version: SnapshotRecord): Promise<VersionEntry> {
  const entry = await withFiles(version);
  return (await saveSnapshots(workId, list => [entry, ...list]))[0]!;
}

/** Resolves with the versions that are left; rejects when the store did not confirm it. */
export const removeVersion = (workId: string, id: string) => saveSnapshots(workId, list => list.filter(entry => entry.id !== id));

/** The versions of a work, newest first. An older list is brought into today's form if the store takes it. Rejects when unreadable. */
export async function loadSnapshots(workId: string): Promise<VersionEntry[]> {
  const stored = await lists.of(workId).read();
  const list = withOwnIds(stored.length ? stored : await otherList(workId));
  return list.some(holdsText) ? saveSnapshots(workId, same => same).catch(() => list) : list;
}

async function storedTexts(workId: string, entry: VersionEntry): Promise<VersionTexts> {
  const stored = holdsText(entry) || !entry.textId ? entry : await readStrict(textKey(workId, entry.textId));
  return isObject(stored) ? stored : {};
}

/** The plain text of a version, empty when it has none. Rejects when the store can't be read. */
export const plainTextOf = async (workId: string, entry: VersionEntry) => toText((await storedTexts(workId, entry)).fullText);

/** The same for its HTML. */
export const pagesOf = async (workId: string, entry: VersionEntry) => Promise.all(pagesIn(await storedTexts(workId, entry)).map(toText));

/**
 * The versions of a work with their texts, as a project file has them: those for which `fits` answers true, one after the other.
 * Rejects when the store can't be read.
 */
export async function readWholeVersions(workId: string, fits = (_: SnapshotRecord) => true): Promise<SnapshotRecord[]> {
  const versions: SnapshotRecord[] = [];
  for (const entry of await loadSnapshots(workId)) {
    const { textId: _, ...rest } = entry;
    const version = { ...rest, pages: await pagesOf(workId, entry), fullText: await plainTextOf(workId, entry) };
    if (fits(version)) versions.push(version);
  }
  return versions;
}

/** What the indexed store has to take, in one write, for these to be all the versions of a work; null removes an entry. */
export async function entriesForVersions(workId: string, versions: readonly SnapshotRecord[]): Promise<Map<string, unknown>> {
  const entries = new Map<string, unknown>((await keysStrict(textKey(workId, ''))).map(key => [key, null]));
  for (const key of entries.keys()) if (key.includes('.unlesbar.')) entries.delete(key);
  const list: VersionEntry[] = [];
  for (const version of versions) list.push(await withFiles(version));
  return entries.set(workKeys.versions.key(workId), moveTextsOut(workId, list, entries));
}
