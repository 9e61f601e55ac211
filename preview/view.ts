import { yieldToBrowser } from '../lib/async/pause';
import { activeWorkId, writeText } from '../lib/store/key-value';
import { studioKeys } from '../lib/store/stored-keys';
import { inPages } from '../lib/text';
import { byId, el, hide, isShown, setText, show } from '../lib/ui/dom';
import { isAnythingOpen } from '../lib/ui/layers';
import { requireOpenWork } from '../works/published';
import { type BuildResult, forgetOutdatedPages, layOutBook } from './pages/build';

const isOpen = () => document.body.classList.contains('page-preview-mode');

/** Opens the page view over the writing sheet, which stays mounted behind it and remains the only source of the text. */
export async function showPageView({ signal }: { signal?: AbortSignal } = {}) {
  const { classList } = document.body;
  if (['system-view', 'cover-view', 'works-view'].some(view => classList.contains(view)))
    window.showTintenkateWritingView?.({ focus: false });
  if (!(await leaveZenMode()) || (await window.saveLocal?.()) === false) {
    throw new Error('Manuskript konnte vor der Seitenvorschau nicht gespeichert werden.');
  }
  if (signal?.aborted) return;
  if (!isShown(byId('pagePreviewView'))) forgetOutdatedPages();
  classList.add('page-preview-mode');
  hide(byId('pagesStack'));
  show(byId('pagePreviewView'), 'block');
  setText('pagePreviewInfo', 'Layout wird berechnet …');
  window.updateViewMenuPills?.('pages');
  writeText(studioKeys.view.name, 'pages');
  // The keys that scroll belong to the pages now, unless something lies over them.
  if (!isAnythingOpen()) byId('pagePreviewView')?.focus({ preventScroll: true });
  await layOutView();
}

/** Lays the book out in the open view, and says there how that went. */
async function layOutView() {
  try {
    const { pages, complete } = await layOutBook();
    if (complete) setText('pagePreviewInfo', inPages(pages));
  } catch (error) {
    showFailure(error);
  }
}

/** Zen mode sets the sheet in a type of its own, which is none for the book. False when the text could not be saved. */
async function leaveZenMode(): Promise<boolean> {
  return !document.body.classList.contains('zen-live-mode') || (await window.tintenkateCloseZenMode?.()) !== false;
}

function showFailure(error: unknown) {
  console.error('Seitenansicht konnte nicht aufgebaut werden:', error);
  setText('pagePreviewInfo', 'Seitenansicht: Fehler beim Layout');
  const text = 'Die Seitenansicht konnte nicht berechnet werden. Der Manuskripttext ist unverändert gespeichert.';
  byId('pagePreviewStack')?.replaceChildren(el('p', { class: 'tk-note preview-failure' }, text));
  window.TintenkatePageNavigation?.afterBuild();
}

/** Page format or typesetting have changed. */
export async function refreshOpenPages() {
  if (!isOpen()) return;
  await yieldToBrowser();
  if (isOpen()) await layOutView();
}

/**
 * Lays the pages out for print and export. Something may end a build meanwhile, for example a change of the page format; the pages
 * that are printed are always those of a complete one.
 */
export async function preparePagesForExport(): Promise<true> {
  const workId = activeWorkId();
  if (!(await leaveZenMode())) throw new Error('Das Manuskript konnte nicht gespeichert werden.');
  const before = window.__tkPreviewFastExport;
  window.__tkPreviewFastExport = true;
  try {
    for (let attempt = 0; attempt < 5; attempt++) {
      const { complete } = isOpen() ? await layOutBook() : await outOfSight(layOutBook);
      requireOpenWork(workId);
      if (complete) return true;
    }
    throw new Error(
      'Die Buchseiten konnten nicht fertig gesetzt werden, weil sich das Buch währenddessen geändert hat. Bitte noch einmal versuchen.',
    );
  } finally {
    window.__tkPreviewFastExport = before;
  }
}

/** Lets the page view be measured without being seen. */
async function outOfSight(build: () => Promise<BuildResult>): Promise<BuildResult> {
  const view = byId('pagePreviewView');
  if (!view) throw new Error('Die Seitenansicht fehlt.');
  view.classList.add('out-of-sight');
  show(view, 'block');
  view.inert = true;
  try {
    return await build();
  } finally {
    view.classList.remove('out-of-sight');
    view.inert = false;
    if (!isOpen()) hide(view);
  }
}
