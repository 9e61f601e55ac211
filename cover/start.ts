/*
 * Switches the page between the cover studio and the other views, and publishes the studio's
 * functions for other code. installCoverStudio binds the navigation once: the cover button runs
 * open(), the other buttons run leave(), and the back button runs close(), which is leave() plus
 * the return of the right panel. The class cover-view on the body is the shared sign that the
 * studio is open. The published functions that work on the current cover import their modules when
 * called, so they return promises.
 */
import { publish } from '../lib/publish';
import type { Starts } from '../lib/starts';
import { byId, hide, show } from '../lib/ui/dom';
import { Drawer } from '../lib/ui/drawer';
import { focusHome } from '../lib/ui/focus';
import { barcodeSvg, bitPattern, drawBarcodeCanvas, validISBN13 } from './print/barcode';
import { validateCoverProject } from './print/project-format';

// Only what has to answer at once is here from the start. The rest comes when the studio is opened or asked.
const activeCover = () => import('./active-cover');
/**
 * Once loaded, a further call gives the same module instance, so what the studio holds in its
 * variables lasts from one visit to the next.
 */
const studio = () => import('./studio/studio');

const rightPanel = () => document.querySelector<HTMLElement>('.right-panel');

function open() {
  Drawer.closeOpen();
  document.body.classList.remove('system-view');
  document.body.classList.add('cover-view');
  hide(byId('systemPanel'));
  hide(byId('coachPanelCard'));
  rightPanel()?.setAttribute('data-cover-hidden', '1');
  rightPanel()?.style.setProperty('display', 'none');
  show(byId('coverStudioPanel'));
  for (const button of document.querySelectorAll('.side-nav button')) button.classList.toggle('active', button.id === 'coverNavBtn');
  void studio().then(({ showCover }) => showCover());
}

function leave() {
  if (!document.body.classList.contains('cover-view')) return;
  document.body.classList.remove('cover-view');
  hide(byId('coverStudioPanel'));
  rightPanel()?.removeAttribute('data-cover-hidden');
}

function close() {
  leave();
  // leave() does not touch the inline display that open() set to none, so it has to be taken off
  // here.
  rightPanel()?.style.removeProperty('display');
  window.setRightSidebarView?.('coach');
  focusHome();
}

let installed = false;

function installCoverStudio() {
  const panel = byId('coverStudioPanel');
  // While the panel or the button is missing nothing is marked as installed, so a later call can
  // still succeed.
  if (installed || !panel || !byId('coverNavBtn')) return;
  installed = true;
  for (const button of document.querySelectorAll('.side-nav button'))
    button.addEventListener('click', button.id === 'coverNavBtn' ? open : leave);
  byId('coverBackBtn')?.addEventListener('click', close);
  // Opening a work or the page view closes the studio too, and leaves no tool chosen beside the sheet.
  const finishClosing = () => panel.hidden && byId('coverNavBtn')!.classList.contains('active') && close();
  // The observer reports after the running handler has finished: when open() has shown the panel,
  // hidden is already false and nothing is closed.
  new MutationObserver(finishClosing).observe(panel, { attributeFilter: ['hidden'] });
  publish({
    TintenkateCoverStudio: {
      ...window.TintenkateCoverStudio,
      getFrontCoverDataUrl: async () => (await activeCover()).getFrontCoverDataUrl(),
      getStateSnapshot: async () => (await activeCover()).getStateSnapshot(),
      applyStateSnapshot: async design => (await activeCover()).applyStateSnapshot(design),
      renderThumbnail: async () => (await activeCover()).renderThumbnail(),
      getMetadata: async () => (await activeCover()).getMetadata(),
      validateCoverProject,
    },
    TintenkateCoverExtras: {
      validISBN13,
      barcodeSvg,
      drawBarcodeCanvas,
      bitPattern,
      printCheck: async () => (await import('./print/check')).printCheck(),
      preflightBeforeExport: async () => (await import('./print/check')).preflightBeforeExport(),
      refreshPro: async () => (await import('./variants/pro-tab')).refreshPro(),
    },
  });
}

export const starts: Starts = { 'cover studio': installCoverStudio };
