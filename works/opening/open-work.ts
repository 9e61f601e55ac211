import { yieldToBrowser } from '../../lib/async/pause';
import { dbDelete } from '../../lib/store/indexed-store';
import { activeWorkId, readText, removeKey, writeText } from '../../lib/store/key-value';
import { studioKeys } from '../../lib/store/stored-keys';
import { escapeXml } from '../../lib/text';
import { nativeAlert } from '../../lib/ui/native-box';
import { fillMissingSettings, storeSettingsOf } from '../book-settings';
import { changeWork, findWork, setActiveWorkId } from '../library/library';
import { syncEntry } from '../library/open-entry';
import { hasManuscript, legacyPagesKey, readOpenPages, writeLegacyPages, writeOpenPages } from '../page-copies';
import type { SessionLock, WorkRecord } from '../published';
import { saves } from '../saving/save';
import { session } from '../session';
import { bookStands, expectBook } from './early-keys';
import { loads } from './load';
import { dropUnreadable, findLoss, readFirstText } from './lost-manuscript';
import { WorkSwitch } from './work-switch';

const openedListeners = new Set<(workId: string) => void>();

/**
 * Calls back shortly after a work was opened, when its sheet stands and is free. Not when whoever opened it goes to a place of its
 * own.
 */
export function onWorkOpened(listener: (workId: string) => void) {
  openedListeners.add(listener);
}

const workSwitch = new WorkSwitch({
  lock: () => session.acquire('switch'),
  activeWork: activeWorkId,
  findWork,
  sheetHoldsText: () => session.holdsText(),
  save: saveAll,
  syncEntry,
  firstPages,
  findLoss,
  dropUnreadable,
  alarm: message => void window.customAlert?.('Manuskript fehlt', message, '⚠️', 'SPEICHER'),
  rememberOpenBook,
  writePages: writeOpenPages,
  activate(work, pages) {
    setActiveWorkId(work.id);
    storeSettingsOf(work);
    writeLegacyPages(pages);
  },
  load: pages => loadAndDraw({ pages }),
  reload(work, pages) {
    fillMissingSettings(work);
    return loadAndDraw({ lastPages: pages });
  },
  touchEntry(id) {
    try {
      changeWork(id, work => {
        work.updatedAt = Date.now();
      });
    } catch (error) {
      console.error('[Tintenkate] Bibliotheks-Metadaten konnten nicht gespeichert werden:', error);
    }
  },
  warn: message => void nativeAlert(message),
  opened(id, onOpened) {
    try {
      window.reflowAll?.();
      window.scanChapters?.();
      void window.renderResearchPanel?.();
      if (onOpened) onOpened();
      else for (const listener of openedListeners) listener(id);
    } finally {
      // The sheet gets no key before that.
      bookStands();
    }
  },
});

/** The new sheet is laid out in a frame of its own; the focus that it gets next would otherwise hold the window for that. */
async function loadAndDraw(options: Parameters<typeof loads.load>[0]) {
  await loads.load(options);
  await yieldToBrowser();
}

/** Some rooms write into the sheet without being asked to wait; what arrived during the save needs one more. */
async function saveAll(lock: SessionLock): Promise<boolean> {
  for (let attempt = 0; attempt < 3; attempt++) {
    if (!(await saves.save({ lock }))) return false;
    if (!saves.hasNewText()) return true;
  }
  return false;
}

async function firstPages(work: WorkRecord): Promise<readonly string[]> {
  return (await readFirstText(work)) ?? [`<h2>--- ${escapeXml(work.title)} ---</h2><p><br></p>`];
}

const openBookKeys = [
  studioKeys.activeWork.name,
  legacyPagesKey,
  studioKeys.goal.name,
  studioKeys.pageSize.name,
  studioKeys.orientation.name,
];

async function rememberOpenBook(next: string): Promise<() => Promise<void>> {
  const workId = activeWorkId();
  const texts = openBookKeys.map(key => [key, readText(key)] as const);
  const isStored = await hasManuscript(workId);
  const pages = isStored ? null : await readOpenPages();
  return async () => {
    for (const [key, text] of texts) {
      if (text.state === 'found') writeText(key, text.value);
      else if (text.state === 'missing') removeKey(key);
    }
    // Opening the open book anew writes over no copy, and that may hold its newest text.
    if (next === workId) return;
    const core = window.ManuscriptCore;
    const earlier = isStored && core?.getState()?.workId === workId ? [core.toLongText()] : pages;
    const isBack = earlier ? await writeOpenPages(earlier) : await dbDelete(studioKeys.currentPages.name);
    if (!isBack) console.error('[Tintenkate] Ruecksetzen des vorherigen Seitenstands fehlgeschlagen.');
  };
}

export function publishSwitch() {
  window.openWorkById = async (id, skipSave, onOpened) => {
    expectBook();
    let isOpen = false;
    try {
      isOpen = await workSwitch.open(id, skipSave, onOpened);
    } finally {
      if (!isOpen) bookStands();
    }
    return isOpen;
  };
  window.TintenkateWerkwechselDiagnose = () => workSwitch.status();
}
