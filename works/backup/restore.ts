import { countsForBlock, type ManuscriptModel } from '../../core/model/published';
import { yieldToBrowser } from '../../lib/async/pause';
import { questionBeforeRestart } from '../../lib/long-work';
import { pictureFor, withStandIns } from '../../lib/stand-ins';
import { readStrict, writeTogether } from '../../lib/store/indexed-store';
import { keysAreSafe, writeBefore } from '../../lib/store/key-journal';
import { activeWorkId, readJson, readText, removeKey, writeText } from '../../lib/store/key-value';
import { longestText } from '../../lib/store/long-text';
import { projectRecords, studioKeys, workKeys } from '../../lib/store/stored-keys';
import { reasonOf } from '../../lib/text';
import { alertAndReload, nativeAlert, nativeConfirm } from '../../lib/ui/native-box';
import type { ResearchFile, ResearchItem } from '../../planning/published';
import { entriesForVersions, readWholeVersions, type SnapshotRecord } from '../../review/published';
import { isCoverKey, newCoverKey, timeOfCover } from '../covers/covers';
import { findWork, nameOfCopy, storedWorks, titleInBook } from '../library/library';
import { legacyPagesKey, lengthOf, type Pages, smallBook } from '../page-copies';
import type { PackedFile, PackedItem, ProjectBundle, SessionLock, WorkDataRecord, WorkRecord } from '../published';
import { session } from '../session';
import { checkProject, isProject } from './bundle-check';
import { fileOf } from './data-address';
import { furtherEntries, isFixedMember } from './further-records';
import { idForNew } from './id-for-new';
import { keepInVault, restoredReason } from './vault';

/**
 * Writes a project back, as a new work or over the active one, and starts the window anew with it. First everything is checked and the
 * present text is safe; then all of it is stored or none. False when it was refused, by the author too: she knows why, and nothing has
 * changed.
 */
export async function applyRestoreDirect(bundle: ProjectBundle, asNewWork = false): Promise<boolean> {
  if (!isProject(bundle)) return false;
  const lock = await session.acquire('restore');
  try {
    const question = questionBeforeRestart();
    if (question && !(await nativeConfirm(question))) {
      lock.release();
      return false;
    }
    showProgress();
    await yieldToBrowser();
    const { project, lost } = await checkProject(bundle);
    if (lost.length && !(await askWithoutOverlay(`${withoutText(lost)}\n\nAlles andere ist da. Ohne das wiederherstellen?`))) {
      lock.release();
      return false;
    }
    const title = await restore(project, asNewWork, lock);
    window.hideManuscriptLoadingOverlay?.();
    // The lock ends with the page: until then nothing may write down what the sheet still shows.
    const how = lost.length ? `wiederhergestellt. ${withoutText(lost)}` : 'vollständig wiederhergestellt!';
    alertAndReload(`✓ Projekt „${title}“ wurde ${how}`);
    return true;
  } catch (error) {
    console.error('[Tintenkate] Wiederherstellung abgebrochen:', error);
    lock.release();
    window.hideManuscriptLoadingOverlay?.();
    await nativeAlert(`Das Projekt wurde nicht wiederhergestellt, und es wurde nichts verändert. ${reasonOf(error)}`);
    return false;
  }
}

const showProgress = () => window.showManuscriptLoadingOverlay?.('Projekt wird wiederhergestellt …');

/** The overlay would hide the question. */
async function askWithoutOverlay(question: string): Promise<boolean> {
  window.hideManuscriptLoadingOverlay?.();
  const isConfirmed = await nativeConfirm(question);
  if (isConfirmed) showProgress();
  return isConfirmed;
}

const withoutText = (lost: readonly string[]) => `Nicht lesbar in dieser Projektdatei: ${lost.join(', ')}.`;

async function restore({ work, data, exportedAt }: ProjectBundle, isForNewWork: boolean, lock: SessionLock): Promise<string> {
  if (readJson(studioKeys.works.name, Array.isArray).state === 'failed') throw new Error('Die Liste deiner Werke ist gerade nicht lesbar.');
  if (isForNewWork) await secureOpenWork(lock);
  const asNewWork = isForNewWork || !(await keepPresent(lock));
  const now = Date.now();
  const id = asNewWork ? await idForNew(work.id, now) : activeWorkId();

  const earlier = asNewWork ? undefined : findWork(id);
  const hasSameTitle = !!earlier && titleInBook(earlier) === work.title;
  const pages = data.pages.length ? data.pages : ['<h2>--- Kapitel 1 ---</h2><p><br></p>'];
  const model = await modelOf(id, pages);
  // The store takes a text in parts, too, and gives it back as one, unless it is too long for that.
  const firstText = lengthOf(pages) > longestText ? [] : (pages as string[]);
  const { coverImage, ...described } = work;
  const entry: WorkRecord = {
    ...earlier,
    ...described,
    wordCount: model.blocks.reduce((sum, block) => sum + countsForBlock(block).textWords, 0),
    id,
    ...(asNewWork ? { title: nameOfCopy(work.title), copyOf: work.title } : { title: hasSameTitle ? earlier.title : work.title }),
    createdAt: earlier?.createdAt ?? now,
    updatedAt: now,
    status: earlier?.status ?? 'draft',
  };
  delete entry.pages;

  const further = await furtherEntries(id, data);
  const cover = coverFor(earlier, work, exportedAt);
  if (cover !== undefined) {
    if (isCoverKey(entry.coverImage)) further.bulky.set(entry.coverImage, null);
    // It is as old as its file: a later text of the work that stood here brings its own back.
    entry.coverImage = cover && newCoverKey(id, Math.min(now, Date.parse(exportedAt) || now));
    if (entry.coverImage) further.bulky.set(entry.coverImage, cover);
  }
  const isSameBook = hasSameTitle || earlier?.id === work.id;
  const bulky = new Map<string, unknown>([
    ...further.bulky,
    [workKeys.manuscript.key(id), model],
    [workKeys.firstText.key(id), { ...entry, pages: firstText, isRestored: true } satisfies WorkDataRecord],
    [studioKeys.currentPages.name, pages],
    [workKeys.research.key(id), await unpackFiles(data.research, asNewWork ? work.id : id)],
    ...(await entriesForVersions(id, isSameBook ? await withOwnVersions(id, data.snapshots) : data.snapshots)),
  ]);
  const small = new Map<string, string | null>([
    // An older file doesn't know where the author was in this text.
    [workKeys.lastPosition.key(id), null],
    ...further.small,
    ...projectRecords
      .filter(line => isFixedMember(line.project))
      .map(({ key, project }) => [key(id), JSON.stringify(data[project])] as const),
    [workKeys.versions.key(id), null],
    [workKeys.smallCopy.key(id), null],
    // The book may not have the section that was open.
    [workKeys.chapterMode.key(id), null],
    [legacyPagesKey, lengthOf(pages) <= smallBook ? JSON.stringify(pages) : null],
    [studioKeys.goal.name, String(entry.goal)],
    [studioKeys.pageSize.name, entry.pageSize],
    [studioKeys.orientation.name, entry.orientation],
    [studioKeys.works.name, JSON.stringify([entry, ...storedWorks().filter(each => String(each.id) !== id)])],
    [studioKeys.activeWork.name, id],
  ]);
  await storeAll(bulky, small);
  await keysAreSafe();
  return entry.title;
}

/** The picture that the library shows of a restored work, null for none; undefined leaves the one that is there. */
function coverFor(earlier: WorkRecord | undefined, { id, title, coverImage }: ProjectBundle['work'], exportedAt: string) {
  const hasSameTitle = titleInBook(earlier) === title;
  // Another book never stands under this one's.
  if (!earlier || !(hasSameTitle || id === earlier.id)) return coverImage ?? null;
  // One that was chosen since stays, also where the book had another title before.
  if (isCoverKey(earlier.coverImage) && !(timeOfCover(earlier.coverImage) < Date.parse(exportedAt))) return undefined;
  return hasSameTitle ? (coverImage ?? undefined) : coverImage;
}

/** What is replaced can be had back from the vault. False when it does not fit in there, and a new work shall stand beside it. */
async function keepPresent(lock: SessionLock): Promise<boolean> {
  let missing: string;
  try {
    missing = await keepInVault(lock);
  } catch (error) {
    console.error('[Tintenkate] Sicherung vor dem Überschreiben:', error);
    throw new Error(
      'Der jetzige Stand des Werks konnte vorher nicht im Tresor gesichert werden. Als neues Projekt lässt sich die Datei trotzdem importieren.',
    );
  }
  if (!missing) return true;
  const question =
    'Das Werk ist zu groß, um seinen jetzigen Stand vorher ganz im Tresor zu sichern. Soll stattdessen ein neues Werk entstehen?';
  if (await askWithoutOverlay(question)) return false;
  throw new Error('Der jetzige Stand bleibt.');
}

async function secureOpenWork(lock: SessionLock) {
  if (session.holdsText() && (await window.saveLocal?.({ lock })) !== true) {
    throw new Error('Das offene Buch konnte vorher nicht gespeichert werden.');
  }
}

async function modelOf(workId: string, pages: Pages): Promise<ManuscriptModel> {
  const core = window.ManuscriptCore;
  if (!core) throw new Error('Das Manuskriptmodell fehlt.');
  const stored = (await readStrict(workKeys.manuscript.key(workId))) as Partial<ManuscriptModel> | null;
  const pictures: string[] = [];
  const light = pages.map(page => (typeof page === 'string' ? page : withStandIns(page, pictures).html));
  const read = await core.modelFromPagesAsync(light);
  const blocks = pictures.length ? read.map(block => (block.src ? { ...block, src: pictureFor(block.src, pictures) } : block)) : read;
  return { version: 1, workId, revision: (Number(stored?.revision) || 0) + 1, updatedAt: Date.now(), reason: restoredReason, blocks };
}

/** What was saved as a version stays, also when the project comes from a computer that never had it. */
async function withOwnVersions(workId: string, versions: readonly SnapshotRecord[]): Promise<SnapshotRecord[]> {
  const ids = new Set(versions.map(({ id }) => String(id)));
  const texts = new Set(versions.map(({ fullText }) => fullText));
  // Those that have outlived their list have new ids, and no time.
  const isKnown = ({ id, timestamp, fullText }: SnapshotRecord) => (timestamp ? ids.has(String(id)) : texts.has(fullText));
  const own = (await readWholeVersions(workId)).filter(version => !isKnown(version));
  return [...versions, ...own].sort((one, other) => Number(other.timestamp) - Number(one.timestamp) || 0);
}

const isFile = (item: PackedItem): item is PackedFile => item.type === 'file' || item.type === 'image';

/** Makes files of their data addresses again. An older project has none; then the file that this machine still has is kept. */
async function unpackFiles(items: readonly PackedItem[], earlierId: string): Promise<ResearchItem[]> {
  const stored = await readStrict(workKeys.research.key(earlierId));
  const earlier: ResearchItem[] = Array.isArray(stored) ? stored : [];
  return Promise.all(
    items.map(async (item): Promise<ResearchItem> => {
      if (!isFile(item)) return item;
      const { content, ...rest } = item;
      const same = earlier.find(each => each.id === item.id);
      const blob = (await fileOf(content, String(item.mime ?? ''))) ?? (same && 'blob' in same ? same.blob : null);
      // Without its content it stays in the list, which says so.
      return { ...rest, ...(blob && { blob }) } as ResearchFile;
    }),
  );
}

/** Stores everything or, when anything is refused, nothing. */
async function storeAll(bulky: ReadonlyMap<string, unknown>, small: ReadonlyMap<string, string | null>) {
  // Small entries can be taken back in the same turn. So whether they fit is known before anything else changes.
  writeEntries(small)();
  const earlier = new Map<string, unknown>();
  for (const key of bulky.keys()) earlier.set(key, await readStrict(key));
  // What the trial has left for the journal must not come after the new notes.
  await keysAreSafe();
  await writeBefore(small, bulky);
  try {
    writeEntries(small);
  } catch (error) {
    await writeTogether(earlier);
    throw error;
  }
}

/** Writes entries of the key-value store (null removes one). The result puts back what was there; a refusal does so by itself. */
function writeEntries(entries: ReadonlyMap<string, string | null>): () => void {
  const earlier = [...entries.keys()].map(key => [key, readText(key)] as const);
  if (earlier.some(([, text]) => text.state === 'failed')) throw new Error('Der Speicher ist gerade nicht lesbar.');
  const putBack = () => {
    // First all room that was taken is given back.
    for (const [key] of earlier) removeKey(key);
    for (const [key, text] of earlier) if (text.state === 'found') writeText(key, text.value);
  };
  for (const [key, value] of entries) {
    if (value === null) removeKey(key);
    else if (!writeText(key, value)) {
      putBack();
      throw new Error('Der Speicher ist voll: Das Projekt hat keinen Platz. Der Speicher-Doktor zeigt, was Platz braucht.');
    }
  }
  return putBack;
}
