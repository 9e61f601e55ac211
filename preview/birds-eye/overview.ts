import { byId, isShown } from '../../lib/ui/dom';
import { focusHome } from '../../lib/ui/focus';
import { closeModal, openModal } from '../../lib/ui/modal';
import { previewPages } from '../pages/pages';
import type { PreviewBuildProgress } from '../published';
import { birdEyePerf, since } from './counters';
import { group, Stage } from './stage';

const computing = 'Seiten werden berechnet …';
const failure =
  'Die Druckseiten konnten nicht in Originalgröße berechnet werden. Bitte öffne zuerst die Buch-Seitenansicht und versuche es dann noch einmal.';

const stage = new Stage();

/** Shows the book six pages at a time. Pages that are missing are laid out by the page view beneath, and shown as they come. */
export async function openOverview() {
  const start = performance.now();
  closeModal(stage.overlay);
  // Each opening has its own end, so that one that was closed never touches a later one.
  const opening = new AbortController();
  const opensPageView = !hasMeasuredPages();
  const needsPages = opensPageView || !!window.TintenkatePageNavigation?.getState().building;
  stage.say(computing);
  document.documentElement.style.overflow = 'hidden';
  openModal(stage.overlay, {
    focus: stage.overlay,
    onKey: event => event.key === 'Escape' && stage.leavePage() && event.preventDefault(),
    onClose() {
      opening.abort();
      document.documentElement.style.overflow = '';
      stage.say('');
      // This also ends a build that is still running.
      if (!opensPageView) return;
      window.showTintenkateWritingView?.({ focus: false });
      focusHome();
    },
  });
  const isReady = !needsPages || (await followBuild(opening.signal));
  if (opening.signal.aborted) return;
  if (!isReady) return stage.say(failure);
  stage.render();
  birdEyePerf.lastOpenMs = since(start);
}

function hasMeasuredPages(): boolean {
  const isOpen = document.body.classList.contains('page-preview-mode') && isShown(byId('pagePreviewView'));
  return isOpen && (previewPages()[0]?.querySelector('.preview-page-editor')?.getBoundingClientRect().height ?? 0) > 1;
}

/** Opens the page view and shows its pages while they are being laid out. True when they can be copied. */
async function followBuild(signal: AbortSignal): Promise<boolean> {
  if (!window.showTintenkatePagePreview) {
    console.warn('[Tintenkate 6 Seiten] Seitenansicht ist nicht verfuegbar.');
    return false;
  }
  const stopListening = listenToBuild();
  signal.addEventListener('abort', stopListening);
  try {
    await window.showTintenkatePagePreview({ signal });
  } catch (error) {
    console.error('[Tintenkate 6 Seiten] Seitenberechnung fehlgeschlagen:', error);
    return false;
  } finally {
    signal.removeEventListener('abort', stopListening);
    if (!signal.aborted) stopListening();
  }
  if (signal.aborted || hasMeasuredPages()) return !signal.aborted;
  console.warn('[Tintenkate 6 Seiten] Vorschauseiten haben keine messbare Hoehe.');
  return false;
}

/** The result puts everything back. */
function listenToBuild(): () => void {
  const before = window.__tkOnPreviewBuildProgress;
  stage.isLive = true;
  window.__tkOnPreviewBuildProgress = (progress: PreviewBuildProgress) => {
    if (!stage.hasPages) stage.say(`${computing} ${progress.percent} % (Seite ${progress.pages})`);
    before?.(progress);
  };
  window.__tkBirdEyeOnPage = page => {
    if (stage.hasPages) stage.refreshBar();
    else if (page > group) stage.render();
  };
  return () => {
    stage.isLive = false;
    window.__tkOnPreviewBuildProgress = before;
    window.__tkBirdEyeOnPage = null;
  };
}
