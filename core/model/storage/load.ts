/*
 * Opens one work as the manuscript in memory. The work held before is saved first, then the stored
 * value decides the path: nothing stored leads to a build from page HTML, a sound model is taken
 * over together with its noted last changes, and a damaged one is copied aside and reduced to its
 * readable blocks. Old blank-page paragraphs are converted on the way, but only once a backup is
 * stored. Steps that can throw come before the manuscript is touched, or are rolled back as in the
 * migration.
 */
import { nextTask } from '../../../lib/async/pause';
import { dbSet } from '../../../lib/store/indexed-store';
import { activeWorkId } from '../../../lib/store/key-value';
import { workKeys } from '../../../lib/store/stored-keys';
import { uniqueIds } from '../blocks/read-blocks';
import { blocksFromPages, blocksFromPagesAsync } from '../pages/read-pages';
import type { LoadResult } from '../published';
import { type ManuscriptBlock, type ManuscriptModel, runsText } from '../records';
import { withLastChanges } from './last-changes';
import type { Manuscript } from './manuscript';
import { damagedManuscript } from './persistence';
import { soundBlocks } from './sound-blocks';

/** Characters of page HTML above which a manuscript is built in slices, under an overlay. */
const longPages = 250000;

/**
 * Makes a work's stored manuscript the current one, or builds it from page HTML when none is stored. Whatever fails, the
 * manuscript in memory is afterwards what it was.
 */
export async function loadForWork(manuscript: Manuscript, id?: string | null, pages?: readonly string[] | null): Promise<LoadResult> {
  const workId = id || activeWorkId();
  manuscript.cancelScheduled();
  // `persistNow` answers false instead of rejecting, so the result has to be checked; going on
  // would replace the only copy of the unsaved text.
  if (manuscript.state && manuscript.state.workId !== workId && !(await manuscript.persistNow())) {
    throw new Error('Vorheriges Manuskript konnte nicht sicher gespeichert werden.');
  }
  const stored = await manuscript.store.read(workId);
  // Taking a book out of the store and looking through it are two pieces of work; together they would hold the window.
  await nextTask();
  // Only a missing value may be built from pages. Anything else that is no model throws, so that a
  // migration doesn't write over it.
  if (stored === null || stored === undefined) return migrate(manuscript, workId, pages ?? []);
  if (!isModel(stored)) throw new Error(damagedManuscript);
  return takeStored(manuscript, workId, stored);
}

/**
 * Checks the outer shape only; the blocks themselves are judged by `soundBlocks`. An empty block
 * list counts as damaged.
 */
function isModel(value: unknown): value is ManuscriptModel {
  const model = value as ManuscriptModel | null;
  return model?.version === 1 && Array.isArray(model.blocks) && model.blocks.length > 0;
}

async function takeStored(manuscript: Manuscript, workId: string, stored: ManuscriptModel): Promise<LoadResult> {
  const revision = typeof stored.revision === 'number' ? stored.revision : 0;
  if (soundBlocks(stored.blocks).damaged) return takeReadable(manuscript, { ...stored, workId, revision });
  const held = { ...stored, workId, revision, blocks: uniqueIds(stored.blocks) };
  const model = withLastChanges(held);
  const count = model.blocks.filter(isLegacyBlank).length;
  const backup = { savedAt: Date.now(), count, model: stored };
  // With a count of 0 no backup is written at all.
  const isSafe = count > 0 && (await dbSet(workKeys.legacyBlankBackup.key(workId), backup));
  // The store is told of `held`, not `model`: noted changes are not in it yet. Later notes compare
  // blocks by object identity, so these very objects must be the baseline.
  manuscript.store.holds(held);
  Object.assign(manuscript, { state: model, workId, revision: model.revision });
  // `withLastChanges` returns the same object when nothing was noted, so a different one means
  // text that still has to be written.
  if (model !== held) manuscript.schedulePersist();
  if (!isSafe) {
    if (count) console.warn('[Tintenkate] Alte Leerseiten nicht umgewandelt: Sicherung nicht moeglich.');
    return { migrated: false, state: model, legacyBlankConverted: 0 };
  }
  const blocks = model.blocks.map(block =>
    isLegacyBlank(block) ? ({ id: block.id, type: 'blank-page', runs: [] } satisfies ManuscriptBlock) : block,
  );
  const state = manuscript.revise(blocks, 'legacy-blank-page-repair');
  await manuscript.persistNow();
  console.info('[Tintenkate] Alte Leerseiten umgewandelt:', count);
  window.dispatchEvent(new CustomEvent('tintenkate:legacy-blank-pages-converted', { detail: { count, workId } }));
  return { migrated: false, state, legacyBlankConverted: count };
}

/** Opens what can still be read of a damaged manuscript, once that has been put aside as it is. */
async function takeReadable(manuscript: Manuscript, stored: ManuscriptModel): Promise<LoadResult> {
  const { workId } = stored;
  // This has to come before the mending: the notes refer to stored blocks by index and count, and
  // dropping a block would shift them.
  const model = withLastChanges(stored);
  const { blocks, damaged } = soundBlocks(model.blocks);
  const copy = { workId, savedAt: Date.now(), model: stored };
  if (!blocks.length || !(await dbSet(`${workKeys.beforeRecovery.key(workId)}.${copy.savedAt}`, copy))) throw new Error(damagedManuscript);
  // `revise` numbers upwards from these two, so they must be set first for the repaired text to
  // outrank the damaged revision.
  Object.assign(manuscript, { workId, revision: model.revision });
  const state = manuscript.revise(uniqueIds(blocks), 'damaged-blocks-repair');
  await manuscript.persistNow();
  return { migrated: false, state, damagedBlocks: damaged };
}

/** Blank pages were once paragraphs that held nothing but their label. */
function isLegacyBlank(block: ManuscriptBlock): boolean {
  return block.type === 'paragraph' && /^\s*▱?\s*absichtlich\s+eingefügte\s+leerseite\s*$/i.test(runsText(block.runs));
}

async function migrate(manuscript: Manuscript, workId: string, pages: readonly string[]): Promise<LoadResult> {
  const length = pages.reduce((sum, page) => sum + (page?.length ?? 0), 0);
  const blocks = length > longPages ? await readUnderOverlay(pages) : blocksFromPages(pages);
  const { state: before, workId: idBefore, revision } = manuscript;
  manuscript.workId = workId;
  const state = manuscript.revise(blocks, 'migration-from-pages');
  if (!(await manuscript.persistNow())) {
    // The store still remembers the number given out, so a later attempt gets a higher one.
    Object.assign(manuscript, { state: before, workId: idBefore, revision });
    throw new Error('Das aktualisierte Manuskript konnte nicht sicher gespeichert werden.');
  }
  return { migrated: true, state };
}

async function readUnderOverlay(pages: readonly string[]): Promise<ManuscriptBlock[]> {
  const text = 'Werk wird einmalig aktualisiert …';
  window.showManuscriptLoadingOverlay?.(text);
  try {
    return await blocksFromPagesAsync(pages, (page, count, done, all) => {
      // For page 2 of 4 with 5 of 10 parts done, the share is 2.5 / 4 and shows as 63%. Zero parts
      // or zero pages don't divide by zero.
      const share = (page + (all ? done / all : 0)) / Math.max(1, count);
      const percent = Math.min(100, Math.round(share * 100));
      window.updateManuscriptLoadingOverlay?.(`${text} ${percent}%`, percent);
    });
  } finally {
    window.hideManuscriptLoadingOverlay?.();
  }
}
