import { unicodeWordCount } from '../../core/model/published';
import { Debounce } from '../../lib/async/clock';
import { activeWorkId } from '../../lib/store/key-value';
import { keepViewSettings, shownSettings } from '../book-settings';
import type { SessionLock, WorkRecord } from '../published';
import { session } from '../session';
import { countWordsInHtml, storedWorks, storeWorks, untitled } from './library';
import { showTotal } from './total';

/** The words of the whole open book, wherever they can be had without reading it anew. */
function countWords(): number {
  const { ManuscriptCore: core, TintenkateChapterMode: chapterMode } = window;
  if (chapterMode?.isActive() || window.isLongManuscript?.()) return core?.getMetrics().words ?? 0;
  const editor = window.EditorBridge?.getEditor();
  return editor ? unicodeWordCount(editor.getText()) : countWordsInHtml(window.serializePages?.());
}

/**
 * Brings the open work's library entry up to date. Without the text of that work in the sheet nothing is known about it, and the
 * entry, which may hold the work's only text, stays as it is.
 */
export function syncEntry(lock?: SessionLock) {
  if (window.TintenkateRepairBusy || !session.mayCapture(lock)) return;
  // A new goal alone is no reason for a save, and the next start goes by what is stored here.
  keepViewSettings();
  const id = activeWorkId();
  const works = storedWorks();
  let work = works.find(each => String(each.id) === id);
  if (!work) {
    work = newEntry(id);
    works.unshift(work);
  }
  Object.assign(work, { updatedAt: Date.now(), wordCount: countWords() }, shownSettings());
  work.goal ||= 80000;
  delete work.pages;
  try {
    storeWorks(works);
    showTotal(works);
  } catch (error) {
    console.error('[Tintenkate] Bibliotheks-Metadaten konnten nicht gespeichert werden:', error);
  }
}

const newEntry = (id: string): WorkRecord => ({
  id,
  title: id === 'default' ? 'Willkommen' : untitled,
  genre: 'Belletristik',
  goal: 50000,
  createdAt: Date.now(),
  updatedAt: Date.now(),
  pageSize: 'a5',
  orientation: 'portrait',
  status: 'draft',
});

let waitingFor = '';
const soon = new Debounce(() => {
  if (activeWorkId() === waitingFor) syncEntry();
});

function onInput({ target }: Event) {
  if (!(target instanceof Element) || !(target.id === 'goal' || target.closest('.page-editor'))) return;
  waitingFor = activeWorkId();
  soon.start(2000);
}

function syncNow() {
  soon.cancel();
  syncEntry();
}

function onVisibilityChange() {
  if (document.visibilityState === 'hidden') syncNow();
}

/** Keeps the entry up to date while the author writes and when the window goes away. */
export function watchOpenWork() {
  window.syncCurrentEditorToActiveWork = () => syncEntry();
  document.addEventListener('input', onInput);
  document.addEventListener('visibilitychange', onVisibilityChange);
  window.addEventListener('pagehide', syncNow, true);
}
