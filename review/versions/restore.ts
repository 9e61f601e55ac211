import { forgetUndoSteps } from '../../core/editor/published';
import { yieldToBrowser } from '../../lib/async/pause';
import { activeWorkId } from '../../lib/store/key-value';
import { reasonOf } from '../../lib/text';
import { byId } from '../../lib/ui/dom';
import { nativeAlert, nativeConfirm } from '../../lib/ui/native-box';
import type { SessionLock, TintenkateSession } from '../../works/published';
import { pagesOf, type VersionEntry } from './archive';
import { takeSafetyVersion } from './take';

const restoring = 'Fassung wird wiederhergestellt …';
const withoutSafety =
  '⚠ Der Sicherheits-Schnappschuss des jetzigen Stands konnte NICHT gespeichert werden.\n\n' +
  'Wenn du fortfährst, geht dein aktueller Text unwiderruflich verloren.\n\nTrotzdem wiederherstellen?';

/** Asks, and makes a version the work's manuscript. True once that is stored; whatever else happened, the author has been told. */
export async function restoreVersion(workId: string, version: VersionEntry): Promise<boolean> {
  const question =
    `Möchtest du dein Manuskript wirklich auf den Stand „${version.title}“ (${version.dateStr}) zurücksetzen?\n\n` +
    '(Der jetzige Stand wird vorher automatisch als Sicherheits-Schnappschuss gesichert!)';
  try {
    const pages = await pagesOf(workId, version);
    if (!pages.some(page => page.trim())) throw new Error('Sie enthält keinen Text. Dein Manuskript ist unverändert.');
    if (!(await nativeConfirm(question)) || !(await replaceBook(workId, pages))) return false;
  } catch (error) {
    console.error('[Tintenkate] Fassung nicht wiederhergestellt:', error);
    await nativeAlert(`❌ Die Fassung konnte nicht wiederhergestellt werden.\n\n${reasonOf(error)}`);
    return false;
  }
  await nativeAlert(`✓ Manuskript erfolgreich auf den Stand „${version.title}“ zurückgesetzt!`);
  return true;
}

/**
 * The stored manuscript changes in one write. Until then the lock keeps every other save away, so whenever this ends, the store has the
 * old book or the restored one. False when the author stopped it.
 */
async function replaceBook(workId: string, pages: readonly string[]): Promise<boolean> {
  const session = window.TintenkateSession;
  if (!session || activeWorkId() !== workId) throw new Error('Inzwischen wurde ein anderes Werk geöffnet.');
  const lock = await session.acquire('restore');
  let isSecured = false;
  try {
    isSecured = await securePresent(workId, lock);
    if (isSecured) await exchange(session, pages, lock);
    return isSecured;
  } finally {
    window.hideManuscriptLoadingOverlay?.();
    lock.release();
    if (isSecured) window.syncCurrentEditorToActiveWork?.();
  }
}

async function securePresent(workId: string, lock: SessionLock): Promise<boolean> {
  window.showManuscriptLoadingOverlay?.(restoring);
  const model = (await window.saveLocal?.({ lock })) && window.ManuscriptCore?.getState();
  if (!model || model.workId !== workId) throw new Error('Der jetzige Stand ließ sich vorher nicht speichern. Dein Text ist unverändert.');
  if (await takeSafetyVersion(model)) return true;
  window.hideManuscriptLoadingOverlay?.();
  return nativeConfirm(withoutSafety);
}

async function exchange(session: TintenkateSession, pages: readonly string[], lock: SessionLock) {
  window.showManuscriptLoadingOverlay?.(restoring);
  await yieldToBrowser();
  let isStored = false;
  try {
    const store = window.TintenkateChapterMode?.isActive() ? storeBesideSheet : storeFromSheet;
    isStored = await store(session, pages, lock);
  } catch (error) {
    console.error('[Tintenkate] Das Schreibblatt ließ sich nicht aus der Fassung aufbauen:', error);
  }
  // Brings the editor back, with whatever the store holds. A load that fails shows its own banner.
  const isLoaded = await window.loadLocal?.().then(
    () => true,
    () => false,
  );
  // The new sheet has its caret at the start, where the author's next words would end up.
  if (isLoaded) window.returnToPosition?.(activeWorkId());
  if (isStored) return;
  throw new Error(
    isLoaded
      ? 'Das Schreibblatt zeigt wieder dein gespeichertes Manuskript.'
      : 'Bitte starte die Tintenkate neu: Sie öffnet dann dein gespeichertes Manuskript.',
  );
}

function emptySheet() {
  forgetUndoSteps(activeWorkId());
  window.EditorBridge?.destroy();
  byId('pagesStack')!.replaceChildren();
}

/** Saves a completely built sheet. */
async function storeFromSheet(session: TintenkateSession, pages: readonly string[], lock: SessionLock): Promise<boolean> {
  const html = pages.join('');
  emptySheet();
  if (html.length > (window.HUGE_MANUSCRIPT_CHAR_THRESHOLD ?? 250_000)) await window.buildContinuousEditorChunked!(html);
  else for (const page of pages) window.pageTemplate!(page);
  window.reattachContinuousPageChrome?.();
  session.rebuilt();
  return (await window.saveLocal?.({ lock })) === true;
}

/** In chapter mode the whole book is never mounted: a novel would hold the window for seconds. */
async function storeBesideSheet(session: TintenkateSession, pages: readonly string[]): Promise<boolean> {
  const core = window.ManuscriptCore!;
  const blocks = await core.modelFromHtmlAsync(pages.join(''));
  // Should the load fail, the section of the old book must not be saved into the restored one.
  emptySheet();
  session.rebuilt();
  return core.storeInstead(blocks, 'version-restore');
}
