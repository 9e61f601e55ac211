import { type ManuscriptBlock, type ManuscriptModel, sameContent } from '../../core/model/published';
import { dbGet, dbSet } from '../../lib/store/indexed-store';
import { activeWorkId, jsonOr, whenFull, writeJson } from '../../lib/store/key-value';
import { LongText } from '../../lib/store/long-text';
import { studioKeys, workKeys } from '../../lib/store/stored-keys';
import { keepSmallCopy, lengthOf, type Pages, smallBook, smallCopyKey, writeOpenPages } from '../page-copies';
import type { RecoveryCheckpoint, RecoveryMirror } from '../published';
import { saves } from '../saving/save';
import { session } from '../session';
import { copyKey, copyToOffer, type Dismissal, dismissalOf, dismissedKey, dropCopiesOfClosedBooks } from './copy';
import { RecoveryJournal } from './journal';
import { askAboutRecovery } from './question';

const inChapterMode = () => !!window.TintenkateChapterMode?.isActive();

function sheetPages(): Pages {
  const editor = window.EditorBridge?.getEditor();
  const pages = editor ? [new LongText(editor.getBlocks())] : window.serializePages?.();
  if (!pages) throw new Error('Der Text des Schreibblatts ist nicht erreichbar.');
  return pages;
}

const revision = () => window.ManuscriptCore?.getState()?.revision;

const journal = new RecoveryJournal({
  repairing: () => !!window.TintenkateRepairBusy,
  activeWork: activeWorkId,
  chapterMode: inChapterMode,
  mayCapture: () => session.mayCapture(),
  isSaved: () => saves.isSaved(),
  save: () => window.saveLocal?.() ?? Promise.resolve(false),
  revision,
  pages: sheetPages,
  write: copy => dbSet(copyKey(copy.workId), copy),
  writeSmall: copy => writeJson(copyKey(copy.workId), copy),
});

/** The copy of a work that is newer than its manuscript and says something else, or null. */
export async function findCopy(workId: string, model: ManuscriptModel | null): Promise<RecoveryCheckpoint | null> {
  const key = copyKey(workId);
  const copies = [await dbGet(key), jsonOr<unknown>(key, null), lostSave(workId, model)];
  const copy = copyToOffer(workId, copies, model, jsonOr<Partial<Dismissal> | null>(dismissedKey(workId), null));
  return copy && !(await saysTheSame(copy, model)) ? copy : null;
}

/** A store that was set back lacks saves that it had confirmed. The small copy of the last one may be in the other store. */
function lostSave(workId: string, model: ManuscriptModel | null): unknown {
  const confirmed = jsonOr<Partial<ManuscriptModel>>(studioKeys.activeManuscript.name, {});
  if (confirmed.workId !== workId || !model || !(Number(confirmed.revision) > model.revision)) return null;
  const { savedAt, pages } = jsonOr<Partial<RecoveryMirror>>(smallCopyKey(workId), {});
  return { version: 2, workId, capturedAt: savedAt, pages };
}

async function saysTheSame(copy: RecoveryCheckpoint, model: ManuscriptModel | null): Promise<boolean> {
  const blocks: readonly ManuscriptBlock[] | undefined = await window.ManuscriptCore?.modelFromPagesAsync(copy.pages);
  return !!blocks && blocks.length === model?.blocks.length && blocks.every((block, index) => sameContent(block, model.blocks[index]!));
}

/**
 * Before a book is mounted: asks the author about a newer recovery copy, if there is one, and restores it if wanted. Rejects when
 * the restore could not be completed; the copy is then offered again.
 */
export async function resolveRecovery(workId: string, model: ManuscriptModel): Promise<boolean> {
  const copy = await findCopy(workId, model);
  if (!copy) return false;
  const restored = (await askAboutRecovery(copy)) === 'restore';
  if (restored) await restore(copy, model);
  if (!writeJson(dismissedKey(workId), dismissalOf(copy))) console.warn('[Tintenkate] Recovery-Auswahl nicht gespeichert:', workId);
  return restored;
}

async function restore({ workId, pages }: RecoveryCheckpoint, before: ManuscriptModel) {
  if (inChapterMode()) throw new Error('Recovery: erst Kapitelmodus verlassen');
  if (before.blocks.length && !(await dbSet(`${workKeys.beforeRecovery.key(workId)}.${Date.now()}`, before))) {
    throw new Error('Vorheriger Manuskriptstand konnte nicht gesichert werden. Wiederherstellung abgebrochen.');
  }
  window.ManuscriptCore!.updateFromPages(pages, 'crash-recovery-restore');
  if (!(await window.ManuscriptCore!.persistNow())) {
    throw new Error('Notfallstand konnte nicht gespeichert werden.');
  }
  if (!(await writeOpenPages(pages))) throw new Error('Notfallstand: Seitenspiegel konnte nicht gespeichert werden.');
}

/** The page goes away: only what is written in this very turn is sure to arrive. */
function leaveEmergencyCopy() {
  if (window.TintenkateRepairBusy || !session.mayCapture() || saves.isSaved()) return;
  try {
    window.ManuscriptCore?.syncFromEditor();
    window.ManuscriptCore?.keepLastChanges();
    if (inChapterMode() || window.isLongManuscript?.()) return;
    const pages = sheetPages();
    if (lengthOf(pages) > smallBook) return;
    const workId = activeWorkId();
    const capturedAt = Date.now();
    keepSmallCopy(workId, pages, capturedAt);
    const copy: RecoveryCheckpoint = { version: 2, workId, capturedAt, revision: revision(), pages: pages.map(String) };
    writeJson(copyKey(workId), copy);
  } catch (error) {
    console.warn('[Tintenkate] Notfallkopie nicht geschrieben:', error);
  }
}

/**
 * What was typed and taken back again leaves a copy that is newer than the manuscript, because the text that was saved already is not
 * written once more. At the next start it would pass for the newer text.
 */
function dismissWhatWasTakenBack() {
  const { lastCopy } = journal;
  const model = window.ManuscriptCore?.getState();
  if (!lastCopy || lastCopy.workId !== model?.workId || lastCopy.capturedAt <= model.updatedAt || saves.hasNewText()) return;
  const { workId, capturedAt, length } = lastCopy;
  writeJson(dismissedKey(workId), { capturedAt, length } satisfies Dismissal);
}

export function installRecoveryJournal() {
  whenFull(dropCopiesOfClosedBooks);
  saves.onConfirmed(dismissWhatWasTakenBack);
  window.scheduleRecoveryCheckpoint = long => journal.typed(long);
  window.TintenkateRecovery = {
    status: () => ({ ...journal.figures, waitingForCheckpoint: journal.waiting }),
    check: (workId = activeWorkId(), model = window.ManuscriptCore?.getState() ?? null) => findCopy(workId, model),
    snapshot: () => journal.capture(activeWorkId()),
  };
  // The same function again is no second listener. Firefox cancels now and then what runs while a tab goes: two moments are safer.
  for (const end of ['beforeunload', 'pagehide']) window.addEventListener(end, leaveEmergencyCopy, true);
}
