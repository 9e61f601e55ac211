import { whyRefused } from '../../lib/store/indexed-store';
import { watchJournal } from '../../lib/store/key-journal';
import { activeWorkId, readText, writeText } from '../../lib/store/key-value';
import { LongText } from '../../lib/store/long-text';
import { studioKeys } from '../../lib/store/stored-keys';
import { nativeAlert } from '../../lib/ui/native-box';
import { keepViewSettings } from '../book-settings';
import { keepSmallCopy, writeOpenPages } from '../page-copies';
import type { SaveOptions } from '../published';
import { session } from '../session';
import { clearSaveError, showSaveError } from './banner';
import { keepInBrowser } from './ordinary-browser';
import { type Capture, SaveQueue } from './queue';
import { Stability } from './stability';

const stability = new Stability();

export const saves = new SaveQueue(
  {
    repairing: () => !!window.TintenkateRepairBusy,
    mayCapture: lock => session.mayCapture(lock),
    isForeign: () => session.isForeign(),
    activeWork: activeWorkId,
    model: () => window.ManuscriptCore?.getState() ?? null,
    document: () => window.EditorBridge?.getEditor()?.state.doc ?? null,
    capture,
    keepViewSettings,
    keepSmallCopy,
    writeModel: () => window.ManuscriptCore?.persistNow() ?? Promise.resolve(false),
    writePages: writeOpenPages,
    async bringModelBack(workId) {
      try {
        await window.ManuscriptCore?.loadForWork(workId, []);
        return true;
      } catch (error) {
        console.error('[Tintenkate] Das Manuskript des offenen Werks ist weiterhin nicht lesbar:', error);
        return false;
      }
    },
    cancelAutosave: () => window.cancelScheduledAutosave?.(),
    showError: message => showSaveError(`${message} ${whyRefused()}`.trim()),
    clearError: () => clearSaveError(),
    warn: message =>
      void nativeAlert(
        `Speichern wurde aus Sicherheitsgründen abgebrochen: ${message}\nBitte Text sichern und zur Gesamtansicht wechseln.`,
      ),
  },
  stability,
);

function capture(wholeBook: boolean): Capture {
  const model = window.ManuscriptCore;
  const chapterMode = window.TintenkateChapterMode;
  if (!model) throw new Error('Das Manuskriptmodell fehlt.');
  if (chapterMode?.isActive()) {
    chapterMode.flush();
    return { pages: wholeBook ? [model.toLongText()] : null, intoModel() {} };
  }
  const reason = 'continuous-editor-save';
  const editor = window.EditorBridge?.getEditor();
  if (editor) {
    const blocks = editor.getBlocks();
    return { pages: [new LongText(blocks)], intoModel: () => void model.updateFromBlocks(blocks, reason) };
  }
  const pages = window.serializePages?.();
  if (!pages) throw new Error('Der Text des Schreibblatts ist nicht erreichbar.');
  return { pages, intoModel: () => void model.updateFromHtml(pages.join(''), reason) };
}

/**
 * Whoever deletes the website's data under the open page still has the book there. It goes on as the work that it was, and is stored anew.
 * True where that has succeeded, or nothing was deleted.
 */
async function reclaimWork(): Promise<boolean> {
  if (!session.isForeign() || readText(studioKeys.activeWork.name).state !== 'missing') return true;
  writeText(studioKeys.activeWork.name, session.workId!);
  const core = window.ManuscriptCore;
  return !!core && core.storeInstead(core.getState()?.blocks ?? [], 'stores-deleted');
}

async function saveLocal(options?: SaveOptions): Promise<boolean> {
  try {
    const reclaimed = reclaimWork();
    return (await saves.save(options)) && (await reclaimed);
  } catch (error) {
    console.error('[Tintenkate] Speichern unerwartet abgebrochen:', error);
    showSaveError('Der Text steht weiterhin im Schreibblatt.');
    return false;
  }
}

export function installSaveQueue() {
  window.saveLocal = saveLocal;
  window.saveJobsOutstanding = () => saves.outstanding;
  window.saveErrorNotice = message => showSaveError(message);
  window.clearSaveErrorNotice = () => clearSaveError();
  window.TintenkateStabilitaet = {
    status: () => stability.status(saves.outstanding),
    lastStall: () => stability.lastStall(),
    save: () => saveLocal(),
  };
  watchJournal(why => {
    if (why === null) clearSaveError('planning');
    else
      showSaveError(`Figuren, Zeitleiste, Kommentare, geparkte Texte und Cover liegen noch nicht auf dem Datenträger. ${why}`, 'planning');
  });
  saves.onConfirmed(() => window.dispatchEvent(new Event('tintenkate:saved')));
  session.finishBeforeLock(() => saves.settled());
  keepInBrowser(saves);
  stability.watch(
    () => document.visibilityState === 'visible',
    () => saves.outstanding,
  );
  document.addEventListener('visibilitychange', () => {
    if (document.visibilityState === 'hidden') void saveLocal();
  });
}
