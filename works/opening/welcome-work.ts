import { hasLastChanges, type ManuscriptBlock, type ManuscriptModel, sameContent } from '../../core/model/published';
import { dbSet, readStrict } from '../../lib/store/indexed-store';
import { readText, writeJson } from '../../lib/store/key-value';
import { allWorkKeys, projectRecords, workKeys } from '../../lib/store/stored-keys';
import { storeSettingsOf } from '../book-settings';
import { findWork, isWelcomeTitle, loadAllWorks, setActiveWorkId, storeWorks } from '../library/library';
import { removeRecords } from '../library/records';
import { asPages, writeLegacyPages, writeOpenPages } from '../page-copies';
import type { LockHolder, SessionLock, WorkDataRecord, WorkRecord } from '../published';
import { session } from '../session';
import { loads } from './load';
import { hadManuscript } from './lost-manuscript';
import { readStartContent, type StartContent } from './start-content';

const besideText = allWorkKeys.filter(line => line.project);
const { checkpoint, dismissedCheckpoint, lastChanges, smallCopy } = workKeys;
/** Text that was never saved. Left where it is, it would be offered as the newer state of the fresh work. */
const unsavedText = [checkpoint, dismissedCheckpoint, lastChanges, smallCopy];

/** The parts of a project that lie beside its text, and the names of their entries. */
const areasOf = ({ work, data }: StartContent) =>
  [...projectRecords, workKeys.versions]
    .map(({ key, project }) => ({ key: key(work.id), value: data[project as keyof typeof data] }))
    .filter(({ value }) => value !== undefined);

/** Whether the program has made this entry by itself. Only such entries may ever be renewed or taken away. */
const isAutomatic = (work: WorkRecord, welcomeId: string) =>
  isWelcomeTitle(work.title) && (work.id === welcomeId || work.id === 'default' || (work.genre === 'Anleitung' && work.status === 'done'));

/** Whether a work still says what it said when it came, so that nothing of the author is in it. Rejects when that can't be read. */
async function isUntouched(work: WorkRecord): Promise<boolean> {
  const model = (await readStrict(workKeys.manuscript.key(work.id))) as ManuscriptModel | null;
  if (!model) return !hadManuscript(work.id);
  if (hasLastChanges(work.id)) return false;
  const record = (await readStrict(workKeys.firstText.key(work.id))) as Partial<WorkDataRecord> | null;
  if (record?.isRestored) return false;
  const pages = asPages(record?.pages) ?? asPages(work.pages);
  return !!pages && sameText(model.blocks, await window.ManuscriptCore!.modelFromPagesAsync(pages));
}

const sameText = (one: readonly ManuscriptBlock[], other: readonly ManuscriptBlock[]) =>
  one.length === other.length && one.every((block, index) => sameContent(block, other[index]!));

/** Whether the planning that came with the welcome work is still what the file says. */
const arePlansUntouched = (content: StartContent) =>
  areasOf(content).every(({ key, value }) => {
    const stored = readText(key);
    return stored.state === 'missing' || (stored.state === 'found' && stored.value === JSON.stringify(value));
  });

/** Whether opening the welcome work anew would take nothing from the author. */
export async function mayRenew(work: WorkRecord): Promise<boolean> {
  try {
    if (!isWelcomeTitle(work.title)) return false;
    const content = await readStartContent();
    return isAutomatic(work, content.work.id) && (await isUntouched(work)) && arePlansUntouched(content);
  } catch (error) {
    console.warn('[Startseite] bleibt, wie sie ist:', error);
    return false;
  }
}

/** The library without the welcome work and without its forgotten doubles; everything the author has made stays. */
async function otherWorks(welcome: WorkRecord): Promise<WorkRecord[]> {
  const others: WorkRecord[] = [];
  for (const work of loadAllWorks()) {
    if (String(work.id) === welcome.id) continue;
    if (isAutomatic(work, welcome.id) && (await isUntouched(work)))
      console.info('[Startseite] Altes Willkommen-Duplikat entfernt:', work.id);
    else others.push(work);
  }
  return others;
}

/** Deleting a work removes its first text, which a library that was lost leaves behind. */
const wasDeletedBefore = async (id: string) => !findWork(id) && (await readStrict(workKeys.firstText.key(id))) === null;

/**
 * Opens the welcome work as it ships with the program. False when that failed; never rejects. What is left of a deleted work does
 * not come back with it.
 */
async function openWelcomeWork(deletedId?: string): Promise<boolean> {
  try {
    const content = await readStartContent();
    const { pages } = content;
    // Format, goal, status and cover of an entry that is there already may be the author's choice.
    const work = { ...content.work, ...findWork(content.work.id), wordCount: undefined, pages };
    const isDeleted = work.id === deletedId || (deletedId !== undefined && (await wasDeletedBefore(work.id)));
    // A library can be lost while the manuscripts are not; what the author wrote into this one stays.
    const isOwn = !isDeleted && !(await isUntouched(work));
    storeWorks([work, ...(await otherWorks(work))]);
    await makeActive(work, pages);
    if (isDeleted) await removeRecords(work.id, [...besideText, ...unsavedText]);
    if (!isOwn) await renew(content);
    await loads.load({ pages });
    return true;
  } catch (error) {
    console.error('[Startseite V31] konnte nicht geladen werden:', error);
    return false;
  }
}

/** Gives the work the file's text, and those of the file's examples in whose place it has nothing of its own. */
async function renew(content: StartContent) {
  const { work, pages, data } = content;
  await dbSet(workKeys.firstText.key(work.id), work);
  const research = workKeys.research.key(work.id);
  if (data.research && (await readStrict(research)) === null) await dbSet(research, data.research);
  for (const { key, value } of areasOf(content)) if (readText(key).state === 'missing') writeJson(key, value);
  await renewManuscript(work.id, pages);
}

async function makeActive(work: WorkRecord, pages: string[]) {
  setActiveWorkId(work.id);
  storeSettingsOf(work);
  writeLegacyPages(pages);
  await writeOpenPages(pages);
}

/** A newer program may ship a newer text; an equal one keeps its blocks, and with them everything that points at them. */
async function renewManuscript(workId: string, pages: string[]) {
  const core = window.ManuscriptCore!;
  const { state } = await core.loadForWork(workId, pages);
  if (sameText(state.blocks, await core.modelFromPagesAsync(pages))) return;
  core.updateFromPages(pages, 'startup-json-v31');
  if (!(await core.persistNow())) throw new Error('Das Manuskript der Startseite wurde nicht gespeichert.');
}

/** The first work of a program whose own one can't be read. */
async function openPlainFirstWork() {
  const now = Date.now();
  const pages = ['<h2>--- Willkommen in der Tintenkate! 👋 ---</h2><p>Schön, dass du da bist.</p>'];
  const work: WorkRecord = {
    id: `work_${now}`,
    title: 'Willkommen',
    genre: 'Anleitung',
    goal: 50000,
    createdAt: now,
    updatedAt: now,
    pages,
    pageSize: 'a5',
    orientation: 'portrait',
    status: 'done',
  };
  storeWorks([work]);
  await makeActive(work, pages);
  await loads.load({ pages });
}

async function underLock<T>(holder: LockHolder, lock: SessionLock | undefined, work: () => Promise<T>): Promise<T> {
  const own = lock ? null : await session.acquire(holder);
  try {
    return await work();
  } finally {
    own?.release();
  }
}

/** Renews the welcome work and opens it. Only after `mayRenew`. */
export const renewWelcomeWork = () => underLock('welcome', undefined, () => openWelcomeWork());

/** Gives an empty library a first work and opens it. Whoever holds the session's lock passes it on. */
export function initFirstWorkIfEmpty(lock?: SessionLock, deletedId?: string): Promise<void> {
  return underLock('first-work', lock, async () => {
    if (loadAllWorks().length) return;
    if (!(await openWelcomeWork(deletedId)) && !loadAllWorks().length) await openPlainFirstWork();
  });
}
