import { yieldToBrowser } from '../../lib/async/pause';
import { endsWithWindow } from '../../lib/long-work';
import { activeWorkId, jsonOr, writeJson } from '../../lib/store/key-value';
import { workKeys } from '../../lib/store/stored-keys';
import { germanNumber, inPages, reasonOf } from '../../lib/text';
import { busy } from '../../lib/ui/busy';
import { byId } from '../../lib/ui/dom';
import type { PreviewBuildProgress } from '../../preview/published';
import { layOutWithGutter } from '../../typesetting/published';
import { openTitle, requireOpenWork, untitled } from '../../works/published';
import { namesInFile } from '../export/names';
import type { PdfExportOptions } from '../published';
import { askPdfExportSettings, type PdfExportSettings } from './pdf-export-settings';
import { cleanupPrintRoot, preparePrintRoot, printPage, printRootReady } from './print-root';

/** Asks for the layout, lays the book out behind the progress display and has it written as PDF. */
export async function exportPdf({ gutterFollowsPages = false }: PdfExportOptions = {}) {
  window.closeAllMenus?.();
  const workId = activeWorkId();
  const proposed = window.getPageMargins?.().left;
  const settings = await askPdfExportSettings();
  if (!settings) return;
  // An inner margin that the author has typed herself stays.
  const layOut = gutterFollowsPages && settings.margins.left === proposed ? layOutWithGutter : window.prepareTintenkatePagesForExport;
  await busy(byId<HTMLButtonElement>('menuExportPdf'), '⏳ PDF-Export läuft…', () => write(workId, settings, layOut));
}

async function write(workId: string, settings: PdfExportSettings, layOut: (() => Promise<unknown>) | undefined) {
  const before = window.__tkOnPreviewBuildProgress;
  const hasEnded = endsWithWindow(() => 'PDF-Export');
  window.showPdfExportProgress?.(
    'PDF-Export läuft',
    'Große Manuskripte brauchen Zeit. Der Balken und der Seitenzähler zeigen den Fortschritt.',
  );
  window.updatePdfExportProgress?.(3, 'Einstellungen werden übernommen …', 'Gleich beginnt die Seitenberechnung.');
  try {
    await yieldToBrowser();
    requireOpenWork(workId);
    await applySettings(settings);
    requireOpenWork(workId);
    window.updatePdfExportProgress?.(
      8,
      'Buchlayout wird vorbereitet …',
      'Die Seiten werden im Hintergrund berechnet – bitte Fenster nicht schließen.',
    );
    window.__tkOnPreviewBuildProgress = showProgress;
    await layOut?.();

    const root = preparePrintRoot();
    const title = openTitle();
    const pages = root?.children.length ?? 0;
    if (!pages) throw new Error('Es gibt keine Buchseiten, die geschrieben werden könnten.');
    const detail =
      pages > 150
        ? `Schreibe ${germanNumber(pages)} Seiten in die PDF-Datei. Das kann noch einen Moment dauern.`
        : 'Die PDF-Datei wird jetzt erzeugt.';
    window.updatePdfExportProgress?.(92, `${inPages(pages)} – PDF wird geschrieben …`, detail);
    await yieldToBrowser();
    const names = namesInFile({ title }, (await window.TintenkateCoverStudio?.getMetadata().catch(() => null)) ?? {});
    await printRootReady(root);
    if (!window.desktopAPI?.exportPdf) {
      window.hidePdfExportProgress?.();
      await printPage();
      return;
    }
    const file = await window.desktopAPI.exportPdf({ defaultPath: `${pdfName(title)}.pdf` });
    window.hidePdfExportProgress?.();
    if (!file) return;
    window.customAlert?.('PDF-Export erfolgreich', `Dein PDF (${inPages(pages)}) wurde gespeichert unter:\n\n${file}\n\n${names}`, '📑');
  } catch (error) {
    console.error('[PDF-Export]', error);
    window.hidePdfExportProgress?.();
    window.customAlert?.('Fehler beim Export', reasonOf(error), '❌');
  } finally {
    hasEnded();
    window.__tkOnPreviewBuildProgress = before;
    window.hidePdfExportProgress?.();
    cleanupPrintRoot();
  }
}

/** Makes the chosen layout the book's own. */
async function applySettings({ pageSize, fontFamily, fontSize, margins }: PdfExportSettings) {
  try {
    window.applyPageMargins?.(margins);
  } catch (error) {
    // They hold until the next start. A full store must not keep a book from being taken away.
    console.warn('[PDF-Export] Seitenränder nicht gespeichert:', error);
  }
  const type = { fontFamily: fontFamily ?? bookType().fontFamily, fontSize };
  writeJson(workKeys.bookType.key(activeWorkId()), type);
  showBookType(type);
  // The size that the view menu gave the sheet would win over the chosen one.
  delete document.documentElement.dataset.sheetFont;
  // Saves the new format and lays open pages out in it, which has to end before the export begins.
  await window.changePageFormat?.(pageSize);
}

type BookType = Partial<Pick<PdfExportSettings, 'fontFamily' | 'fontSize'>>;

/** The type that the open book got with its PDF. The next one has as many pages, and fits the cover that was made for it. */
const bookType = () => jsonOr<BookType>(workKeys.bookType.key(activeWorkId()), {});

/** Sets the open book in the type that was chosen for it, and none in that of another. */
export function showBookType({ fontFamily, fontSize } = bookType()) {
  const { style } = document.documentElement;
  style.setProperty('--book-family', typeof fontFamily === 'string' ? `${JSON.stringify(fontFamily)}, var(--tk-font-book)` : '');
  style.setProperty('--book-size', typeof fontSize === 'number' ? `${fontSize}pt` : '');
}

let shown = 0;

function showProgress({ pages, percent, phase }: PreviewBuildProgress) {
  const now = performance.now();
  if (phase === 'layout' && now - shown < 180) return;
  shown = now;
  const detail =
    pages > 80
      ? `Bereits ${germanNumber(pages)} Seiten fertig. Bei 300+ Seiten kann das mehrere Minuten dauern – die App arbeitet.`
      : 'Buchseiten werden im Hintergrund berechnet. Die Schreibansicht bleibt geöffnet.';
  window.updatePdfExportProgress?.(percent, pages ? `Seite ${pages} wird gesetzt …` : 'Buchlayout wird berechnet …', detail);
}

/** The title as a file name; signs that a file system might refuse become "_". */
export function pdfName(title: string): string {
  return title.replace(/[^\p{L}\p{M}\p{N}\-_ ]/gu, '_').trim() || untitled;
}
