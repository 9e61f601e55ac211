import {
  dropLastChanges,
  type ManuscriptBlock,
  type ManuscriptModel,
  renderBlocksInSlices,
  renderBook,
  unicodeWordCount,
} from '../../core/model/published';
import { readDataUrl } from '../../lib/data-url';
import { readStrict, writeTogether } from '../../lib/store/indexed-store';
import { activeWorkId, readJson, readText, removeKey, writeJson } from '../../lib/store/key-value';
import { allWorkKeys, studioKeys, type WorkKey, workKeys } from '../../lib/store/stored-keys';
import { isObject } from '../../lib/store/work-record';
import { projectOf } from '../backup/bundle';
import { loadAllWorks, readLibrary, saveAllWorks } from '../library/library';
import { indexedKeysOf } from '../library/records';
import { keepSmallCopy, smallCopyKey } from '../page-copies';
import type { ProjectBundle, WorkRecord } from '../published';
import { type Leftover, repairBackupKeys } from './analysis';
import { blockText, type DuplicateAnalysis } from './duplicates';
import { type LoadedWorkBlocks, nicknameOf, readFirstText, type WorkEntry } from './stored-work';

// What the doctor can do to the stores. None of it asks or saves first: that is the actions' part.

/**
 * The project file of a stored work, with the cleaned blocks in place of its own when they are given. It saves nothing first: the work
 * may be closed or damaged, and the store full.
 */
export async function buildBundle(
  id: string,
  { title, meta }: WorkEntry,
  loaded: LoadedWorkBlocks,
  cleaned?: readonly ManuscriptBlock[] | null,
): Promise<ProjectBundle> {
  const blocks = cleaned ?? loaded.model?.blocks;
  const text = blocks ? [await renderBook(blocks)] : (loaded.pages ?? []);
  const { work, data, ...head } = await projectOf(id, { ...meta, title: title || id }, text);
  const { pages, ...libraryEntry } = meta ?? ({} as WorkRecord);
  const note = cleaned ? 'Von Speicher-Doktor bereinigt (exakte Dubletten entfernt)' : 'Von Speicher-Doktor gesichert (unverändert)';
  return { ...head, note, work, libraryEntry, data };
}

/** The sheet's next save would undo whatever is done to the open work. */
export function refuseOpenWork(id: string) {
  if (id === activeWorkId()) throw new Error('Dieses Werk ist gerade geöffnet. Öffne zuerst ein anderes Werk und versuche es dann erneut.');
}

/** One transaction: all or nothing. Null removes a key. */
async function write(values: (readonly [string, unknown])[]) {
  if (!values.length) return;
  try {
    await writeTogether(values);
  } catch (error) {
    const reason = error instanceof Error ? error.message : '';
    const isAborted = (error as Error | null)?.name === 'QuotaExceededError' || reason.includes('aborted');
    throw new Error(isAborted ? 'Vorgang abgebrochen (Speicher voll?)' : reason || 'Schreibfehler', { cause: error });
  }
}

const remove = (keys: readonly string[]) => write(keys.map(key => [key, null]));

function changeLibrary(change: (works: WorkRecord[]) => WorkRecord[]) {
  const works = readLibrary();
  if (works) writeJson(studioKeys.works.name, change(works));
  window.renderWorksList?.();
}

/** Makes the kept blocks the work's manuscript, and brings its copies in line. */
export async function applyClean(id: string, { model }: LoadedWorkBlocks, { keptBlocks, keptWords }: DuplicateAnalysis) {
  refuseOpenWork(id);
  const now = Date.now();
  const revision = (typeof model?.revision === 'number' ? model.revision : 0) + 1;
  const cleaned: ManuscriptModel = { version: 1, workId: id, revision, updatedAt: now, reason: 'duplicate-cleanup', blocks: keptBlocks };
  const page = await renderBlocksInSlices(keptBlocks);
  const first = await readFirstText(id);
  refuseOpenWork(id);
  await write([
    [workKeys.manuscript.key(id), cleaned],
    ...(first ? [[workKeys.firstText.key(id), { ...first, pages: [page] }] as const] : []),
  ]);

  dropLastChanges(id);
  changeLibrary(works => works.map(work => (String(work.id) === id ? { ...work, pages: undefined, wordCount: keptWords } : work)));
  // When the cleaned text gets no copy, the earlier one must not stay.
  removeKey(smallCopyKey(id));
  keepSmallCopy(id, [page], now);
}

/** What can't be read is in no project file, so it stays. */
function removeIfReadable({ key, isShape = () => true }: WorkKey, id: string) {
  if (readJson(key(id), isShape as (stored: unknown) => stored is unknown).state !== 'failed') removeKey(key(id));
}

/** Without what was put aside as unreadable. */
const readableKeysOf = async (line: WorkKey, id: string) => (await indexedKeysOf(line, id)).filter(key => !key.includes('.unlesbar.'));

/** Takes a work out of the stores: its text, and what deleting it would take. Covers, the vault and uploaded files stay. */
export async function removeWorkFromStorage(id: string) {
  refuseOpenWork(id);
  const research = await readStrict(workKeys.research.key(id));
  const keepsResearch = !Array.isArray(research) || research.some(item => item?.blob);
  const deleted = allWorkKeys.filter(line => line.deleted);
  const bulky = [workKeys.manuscript, ...(keepsResearch ? [] : [workKeys.research]), ...deleted.filter(line => line.store !== 'key-value')];
  const keys = await Promise.all(bulky.map(line => readableKeysOf(line, id)));
  refuseOpenWork(id);
  await remove(keys.flat());

  for (const line of deleted) {
    if (line.project) removeIfReadable(line, id);
    else removeKey(line.key(id));
  }
  dropLastChanges(id);
  changeLibrary(works => works.filter(work => String(work.id) !== id));
}

export async function removeSnapshots(id: string) {
  refuseOpenWork(id);
  await remove(await readableKeysOf(workKeys.versions, id));
  removeIfReadable(workKeys.versions, id);
}

/** Answers how many there were. */
export async function removeRepairBackups(): Promise<number> {
  const keys = await repairBackupKeys();
  await remove(keys);
  return keys.length;
}

/** Gives a stored work that the library has lost an entry again, and answers its title. Throws when the library refuses. */
export async function returnToLibrary(id: string, { model, blocks }: LoadedWorkBlocks): Promise<string> {
  const { pages, coverImage, isRestored, ...first }: Partial<WorkRecord> & { isRestored?: true } = (await readFirstText(id)) ?? {};
  const title = nicknameOf(id, first, blocks);
  const updatedAt = model?.updatedAt || Date.now();
  const wordCount = blocks?.reduce((sum, block) => sum + unicodeWordCount(blockText(block)), 0);
  const plain = { genre: 'Belletristik', goal: 80000, pageSize: 'a5', orientation: 'portrait', createdAt: updatedAt } as const;
  const cover = (await readableKeysOf(workKeys.libraryCover, id)).slice(1).at(-1);
  const others = loadAllWorks().filter(work => String(work.id) !== id);
  saveAllWorks([...others, { ...plain, ...first, id, title, updatedAt, wordCount, coverImage: cover }]);
  return title;
}

/** A JSON file in pieces that holds these entries as they are stored. Rejects when one can't be read. */
export async function leftoverParts(leftovers: readonly Leftover[]): Promise<string[]> {
  const parts = [`{"app":"Die Tintenkate","exportedAt":"${new Date().toISOString()}","entries":[`];
  for (const [index, leftover] of leftovers.entries()) {
    const value = leftover.store === 'indexed' ? await spellFiles(await readStrict(leftover.key)) : storedText(leftover.key);
    parts.push(index ? ',\n' : '\n', JSON.stringify({ ...leftover, value }));
  }
  return [...parts, '\n]}'];
}

function storedText(key: string): string | null {
  const read = readText(key);
  if (read.state === 'failed') throw read.error;
  return read.state === 'found' ? read.value : null;
}

/** JSON makes nothing of a Blob. A vault's copy is text and stays readable; any other file becomes a data URL. */
async function spellFiles(value: unknown): Promise<unknown> {
  if (value instanceof Blob) return value.type.includes('json') ? value.text() : readDataUrl(value, 'Eine Datei ist nicht lesbar.');
  if (Array.isArray(value)) return Promise.all(value.map(spellFiles));
  if (!isObject(value) || value instanceof Date) return value;
  return Object.fromEntries(await Promise.all(Object.entries(value).map(async ([name, member]) => [name, await spellFiles(member)])));
}

export async function removeLeftovers(leftovers: readonly Leftover[]) {
  await remove(leftovers.filter(({ store }) => store === 'indexed').map(({ key }) => key));
  for (const { key, store } of leftovers) if (store === 'key-value') removeKey(key);
}
