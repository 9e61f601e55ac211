import { whenIdle, yieldToBrowser } from '../../lib/async/pause';
import { activeWorkId, jsonOr } from '../../lib/store/key-value';
import { germanNumber } from '../../lib/text';
import { byId, el, fill } from '../../lib/ui/dom';
import { showViewSettings } from '../book-settings';
import { findWork, untitled } from '../library/library';
import { mountSheet } from '../mount';
import { asPages, hasManuscript, legacyPagesKey, readOpenPages, smallCopyKey, writeOpenPages } from '../page-copies';
import type { RecoveryMirror } from '../published';
import { resolveRecovery } from '../recovery/recovery';
import { showSaveError } from '../saving/banner';
import { saves } from '../saving/save';
import { session } from '../session';
import { LoadQueue } from './load-queue';
import { noteManuscript } from './lost-manuscript';

/** Above this many words the first look for repetitions and misspellings would disturb more than it helps. */
const checkedWords = 25000;

const model = () => {
  if (!window.ManuscriptCore) throw new Error('Das Manuskriptmodell fehlt.');
  return window.ManuscriptCore;
};

/** What the book that is left has where the sheet's section is. */
let left: string | null = null;

export const loads = new LoadQueue({
  repaired: () => window.TintenkateRepairReady ?? Promise.resolve(),
  activeWork: activeWorkId,
  beginLoad() {
    const section = saves.hasNewText() ? null : window.TintenkateChapterMode?.activeKey();
    left = section ? model().getEditingSectionHtml(section) : null;
    return session.beginLoad();
  },
  seedPages,
  model: () => window.ManuscriptCore?.getState() ?? null,
  loadModel: (workId, pages) => model().loadForWork(workId, pages),
  resolveRecovery,
  async chooseSection(workId) {
    const html = window.TintenkateChapterMode?.prepareStartup(workId) ?? null;
    // Counting a long book and building its sheet are two pieces of work; together they would hold the window.
    await yieldToBrowser();
    return html;
  },
  wholeBook: () => model().toContinuousHtml(),
  writePages: writeOpenPages,
  mount(html, workId, isOther) {
    // The window still stands where the book before was read. Once the new sheet is there, this would have to lay it out.
    if (isOther) scrollTo({ top: 0, behavior: 'instant' });
    showViewSettings();
    window.resetContinuousPageGuideCache?.();
    mountSheet(html, workId, () => window.TintenkateChapterMode?.commitStartup(workId), left);
  },
  mounted: followUp,
  tellDamage,
  showError: showSaveError,
});

function tellDamage(workId: string, count: number) {
  const [paragraphs, were] = count === 1 ? ['ein Absatz', 'war'] : [`${germanNumber(count)} Absätze`, 'waren'];
  const message =
    `In „${findWork(workId)?.title || untitled}“ ${were} ${paragraphs} im Speicher beschädigt. Geöffnet ist alles, was noch lesbar ist; ` +
    'auch der beschädigte Stand bleibt als Sicherung erhalten. Den vollständigen Text einer früheren Sicherung findest du über ' +
    '„Datei → Backup & Synchronisations-Zentrale“.';
  void window.customAlert?.('Manuskript beschädigt', message, '⚠️', 'SPEICHER');
}

/** The best copy of the open book from which its manuscript is built when none is stored. Rejects when it is there and can't be read. */
async function seedPages(workId: string): Promise<string[] | null> {
  // Reading the copy of a book with many photos takes as long as reading the book.
  if (await hasManuscript(workId).catch(() => false)) return null;
  const pages = (await readOpenPages()) ?? asPages(jsonOr(legacyPagesKey, null));
  if (pages) return pages;
  const copy = asPages(jsonOr<Partial<RecoveryMirror> | null>(smallCopyKey(workId), null)?.pages);
  if (copy) console.info('[Tintenkate] Manuskript aus Recovery-Spiegel geladen.');
  return copy;
}

/** Brings everything up to date that shows something of the text. Nothing here can undo the load any more. */
function followUp(workId: string) {
  const steps = [
    () => noteManuscript(workId),
    () => window.showTintenkateWritingView?.({ focus: false }),
    () => window.scanChapters?.(),
    // Opening the navigator draws it anyway.
    () => document.body.classList.contains('chapter-nav-open') && window.scanAllChaptersForNav?.(),
    () => window.TintenkateChapterMode?.refresh(),
    () => window.applySize?.(false),
    () => window.updateContinuousWritingSheetLayout?.(),
    () => window.stats?.(),
    () => window.updateUndoRedoButtons?.(),
  ];
  for (const step of steps) {
    try {
      step();
    } catch (error) {
      console.error('[Tintenkate] Ein Schritt nach dem Laden ist fehlgeschlagen:', error);
    }
  }
  window.dispatchEvent(new CustomEvent('tintenkate:work-changed', { detail: { workId } }));
  setTimeout(() => {
    if (activeWorkId() === workId) window.captureHistorySnapshot?.();
  }, 100);
  const words = window.ManuscriptCore?.getMetrics().words ?? 0;
  if (!window.TintenkateChapterMode?.isActive() || words <= checkedWords) whenIdle(() => firstCheck(workId), 2500);
}

function firstCheck(workId: string) {
  if (activeWorkId() !== workId || window.__tintenkateBulkImportReflow || !window.runAllWatchers) return;
  for (const [list, hint] of [
    ['repetitionBadgesList', 'rep-empty-hint'],
    ['spellBadgesList', 'spell-empty-hint'],
  ] as const) {
    const element = byId(list);
    if (element) fill(element, el('span', { class: hint }, 'Prüfe Text…'));
  }
  window.runAllWatchers();
}

export function installLoad() {
  window.loadLocal = options => loads.load(options);
}
