import { publish } from '../lib/publish';
import { byId, hide, setText, show } from '../lib/ui/dom';
import { writesText } from '../lib/ui/keys';
import { closeModal, openModal } from '../lib/ui/modal';
import { writingPause } from '../lib/ui/writing-pause';

/** Puts the three progress displays on the window. They only show what their callers report. */
export function installProgressOverlays() {
  publish({
    showImportProgress,
    updateImportProgress,
    hideImportProgress,
    showPdfExportProgress,
    updatePdfExportProgress,
    hidePdfExportProgress,
    showManuscriptLoadingOverlay,
    updateManuscriptLoadingOverlay,
    hideManuscriptLoadingOverlay,
  });
}

const whole = (percent: number) => Math.min(100, Math.max(0, Math.round(Number(percent) || 0)));

function setBar(id: string, percent: number) {
  const bar = byId(id);
  if (bar) bar.style.width = `${percent}%`;
}

function showImportProgress(title = 'Dokument wird importiert…', detail = '') {
  setText('importProgressTitle', title);
  setText('importProgressDetail', detail);
  updateImportProgress(0, 'Vorbereiten …');
  show(byId('importProgressModal'), 'flex');
}

function updateImportProgress(percent: number, step?: string) {
  setBar('importProgressBar', whole(percent));
  setText('importProgressPercent', `${whole(percent)} %`);
  if (step) setText('importProgressStep', step);
}

function hideImportProgress() {
  hide(byId('importProgressModal'));
}

/** Covers the window and takes the keys, which would change the text behind it. On its button a blank would close it in mid-sentence. */
function showPdfExportProgress(title = 'PDF-Export läuft', detail?: string) {
  const overlay = byId('tkPdfExportProgress')!;
  const onKey = (event: KeyboardEvent) => {
    if (event.key === 'Escape') hidePdfExportProgress();
    // Or the blank would page the text.
    else if (event.target === overlay && writesText(event)) event.preventDefault();
  };
  setText('tkPdfExportTitle', title);
  setText('tkPdfExportDetail', detail ?? 'Bitte warten …');
  setBar('tkPdfExportBar', 2);
  setText('tkPdfExportStep', 'Vorbereitung …');
  setText('tkPdfExportPct', '0 %');
  hide(byId('tkPdfExportDoneBtn'));
  if (overlay.hidden) openModal(overlay, { focus: overlay, insists: true, onKey, onClose: hideImportProgress });
  showImportProgress(title, detail);
}

function updatePdfExportProgress(percent: number, step?: string, detail?: string) {
  const done = whole(percent);
  setBar('tkPdfExportBar', done);
  setText('tkPdfExportPct', `${done} %`);
  if (step) setText('tkPdfExportStep', step);
  if (detail) setText('tkPdfExportDetail', detail);
  if (done === 100) {
    setText('tkPdfExportTitle', 'PDF-Export fertig');
    show(byId('tkPdfExportDoneBtn'));
    void writingPause().then(() => byId('tkPdfExportDoneBtn')?.focus());
  }
  updateImportProgress(done, step);
}

function hidePdfExportProgress() {
  closeModal(byId('tkPdfExportProgress'));
}

function showManuscriptLoadingOverlay(text = 'Manuskript wird geladen …', cancel?: () => void) {
  const overlay = byId('manuscriptLoadingOverlayV56')!;
  const button = overlay.querySelector('button')!;
  button.hidden = !cancel;
  button.onclick = cancel ?? null;
  show(overlay, 'flex');
  updateManuscriptLoadingOverlay(text, 0);
}

function updateManuscriptLoadingOverlay(text?: string, percent?: number) {
  if (text) setText('manuscriptLoadingOverlayTextV56', text);
  if (Number.isFinite(percent)) setBar('manuscriptLoadingOverlayBarV56', Math.min(100, Math.max(4, percent!)));
}

function hideManuscriptLoadingOverlay() {
  hide(byId('manuscriptLoadingOverlayV56'));
}
