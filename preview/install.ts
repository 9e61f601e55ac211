import { buildLog, layOutBook } from './build';
import { drawHeads } from './pages';
import { preparePagesForExport, refreshOpenPages, showPageView } from './view';

/** Offers the page view, and laid-out pages for print and export. */
export function installPagePreview() {
  Object.assign(window, {
    showTintenkatePagePreview: showPageView,
    refreshPagePreviewAfterLayoutChange: refreshOpenPages,
    buildTintenkatePagePreview: async () => (await layOutBook()).pages,
    prepareTintenkatePagesForExport: preparePagesForExport,
    applyPreviewHeaderFooterSettings: drawHeads,
    TintenkateVorschauLeistung: buildLog,
  } satisfies Partial<Window>);
}
