import { Debounce } from '../lib/async/clock';
import { publish } from '../lib/publish';
import { byId, isShown } from '../lib/ui/dom';
import { bookPageCount } from './navigation/page-count';
import { buildLog, forgetPages, layOutBook } from './pages/build';
import { drawHeads } from './pages/pages';
import { preparePagesForExport, refreshOpenPages, showPageView } from './view';

/** Closed pages wait a while for the next look at them, then give their memory back. */
function forgetWhenClosed() {
  const view = byId('pagePreviewView');
  if (!view) return;
  const forget = new Debounce(forgetPages);
  new ResizeObserver(() => {
    if (isShown(view)) forget.cancel();
    else forget.start(120_000);
  }).observe(view);
}

/** Offers the page view, and laid-out pages for print and export. */
export function installPagePreview() {
  publish({
    bookPageCount,
    showTintenkatePagePreview: showPageView,
    refreshPagePreviewAfterLayoutChange: refreshOpenPages,
    buildTintenkatePagePreview: async () => (await layOutBook()).pages,
    prepareTintenkatePagesForExport: preparePagesForExport,
    applyPreviewHeaderFooterSettings: drawHeads,
    TintenkateVorschauLeistung: buildLog,
  });
  window.addEventListener('tintenkate:work-changed', forgetPages);
  forgetWhenClosed();
}
