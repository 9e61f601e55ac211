import { reasonOf } from '../../lib/text';
import { exportPdf, showBookType } from './pdf-export';
import { cleanupPrintRoot, preparePrintRoot, printPage, printRootReady, withPrintRoot } from './print-root';

/** Prints the book and writes it as PDF: exactly the pages of the page view. */
export function installPrinting() {
  window.prepareTintenkatePrintRoot = preparePrintRoot;
  window.cleanupTintenkatePrintRoot = cleanupPrintRoot;
  window.printBook = () => withPrintRoot(printBook);
  window.exportPdf = options => withPrintRoot(() => exportPdf(options));
  window.addEventListener('tintenkate:work-changed', () => showBookType());
}

async function printBook() {
  const before = window.__tkOnPreviewBuildProgress;
  window.showImportProgress?.('Drucken vorbereiten', 'Buchseiten werden berechnet …');
  window.updateImportProgress?.(10, 'Layout …');
  window.__tkOnPreviewBuildProgress = ({ percent, pages }) =>
    window.updateImportProgress?.(percent || 20, pages ? `Seite ${pages} …` : 'Layout …');
  try {
    await window.prepareTintenkatePagesForExport?.();
    await printRootReady(preparePrintRoot());
    window.hideImportProgress?.();
    await printPage();
  } catch (error) {
    console.error('[Drucken]', error);
    window.hideImportProgress?.();
    window.customAlert?.('Drucken', reasonOf(error), '❌');
  } finally {
    window.__tkOnPreviewBuildProgress = before;
    cleanupPrintRoot();
  }
}
