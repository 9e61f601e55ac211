import { publish } from '../lib/publish';
import { byId, el, hide, setText, show } from '../lib/ui/dom';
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

function pdfOverlay(): HTMLElement {
  const existing = byId('tkPdfExportProgress');
  if (existing) return existing;
  const close = (event: Event) => {
    event.stopPropagation();
    hidePdfExportProgress();
  };
  const overlay = el(
    'div',
    {
      id: 'tkPdfExportProgress',
      class: 'tk-pdf-progress',
      role: 'dialog',
      'aria-modal': 'true',
      'aria-labelledby': 'tkPdfExportTitle',
      'aria-live': 'polite',
      tabindex: -1,
      hidden: true,
    },
    el(
      'div',
      { class: 'char-modal-card tk-progress' },
      el(
        'button',
        { type: 'button', id: 'tkPdfExportCloseBtn', class: 'tk-icon', title: 'Schließen', 'aria-label': 'Schließen', onclick: close },
        '✕',
      ),
      el('div', { class: 'tk-sign', 'aria-hidden': 'true' }, '📄'),
      el('h2', { id: 'tkPdfExportTitle', class: 'tk-pdf-progress-title' }),
      el('p', { class: 'tk-message tk-pdf-progress-detail' }),
      el('div', { class: 'tk-bar' }, el('span', { id: 'tkPdfExportBar' })),
      el('footer', {}, el('span', { id: 'tkPdfExportStep' }), el('span', { id: 'tkPdfExportPct' })),
      el('button', { type: 'button', id: 'tkPdfExportDoneBtn', class: 'tk-primary', onclick: close, hidden: true }, 'Schließen'),
    ),
  );
  document.body.append(overlay);
  return overlay;
}

const pdfText = (part: string, text: string) => {
  pdfOverlay().querySelector(`.tk-pdf-progress-${part}`)!.textContent = text;
};

/** Takes the keys, which would change the text behind it. On its button a blank would close it in mid-sentence. */
function coverWindow(overlay: HTMLElement) {
  if (!overlay.hidden) return;
  const onKey = (event: KeyboardEvent) => {
    if (event.key === 'Escape') hidePdfExportProgress();
    // Or the blank would page the text.
    else if (event.target === overlay && writesText(event)) event.preventDefault();
  };
  openModal(overlay, { focus: overlay, insists: true, onKey });
}

function showPdfExportProgress(title = 'PDF-Export läuft', detail?: string) {
  pdfText('title', title);
  pdfText('detail', detail ?? 'Bitte warten …');
  setBar('tkPdfExportBar', 2);
  setText('tkPdfExportStep', 'Vorbereitung …');
  setText('tkPdfExportPct', '0 %');
  hide(byId('tkPdfExportDoneBtn'));
  coverWindow(pdfOverlay());
  mirror(() => showImportProgress(title, detail ?? ''));
}

function updatePdfExportProgress(percent: number, step?: string, detail?: string) {
  const done = whole(percent);
  setBar('tkPdfExportBar', done);
  setText('tkPdfExportPct', `${done} %`);
  if (step) setText('tkPdfExportStep', step);
  if (detail) pdfText('detail', detail);
  if (done === 100) {
    pdfText('title', 'PDF-Export fertig');
    show(byId('tkPdfExportDoneBtn'));
    void writingPause().then(() => byId('tkPdfExportDoneBtn')?.focus());
  }
  mirror(() => updateImportProgress(done, step));
}

function hidePdfExportProgress() {
  hide(byId('tkPdfExportDoneBtn'));
  closeModal(byId('tkPdfExportProgress'));
  mirror(hideImportProgress);
}

/** The import dialog behind the PDF overlay shows the same figures; its troubles are not the export's. */
function mirror(action: () => void) {
  try {
    action();
  } catch {}
}

const LOADING = 'manuscriptLoadingOverlayV56';

function showManuscriptLoadingOverlay(text = 'Manuskript wird geladen …', cancel?: () => void) {
  if (!byId(LOADING)) {
    document.body.append(
      el(
        'div',
        { id: LOADING, role: 'status' },
        el('div', { class: 'tk-spin' }),
        el('div', { id: `manuscriptLoadingOverlayTextV56` }),
        el('div', { class: 'tk-bar' }, el('span', { id: 'manuscriptLoadingOverlayBarV56' })),
        el('button', { type: 'button', class: 'tk-quiet' }, 'Abbrechen'),
      ),
    );
  }
  const button = byId(LOADING)!.querySelector('button')!;
  button.hidden = !cancel;
  button.onclick = cancel ?? null;
  byId(LOADING)!.style.display = 'flex';
  updateManuscriptLoadingOverlay(text, 0);
}

function updateManuscriptLoadingOverlay(text?: string, percent?: number) {
  if (!byId(LOADING)) return;
  if (text) setText('manuscriptLoadingOverlayTextV56', text);
  if (Number.isFinite(percent)) setBar('manuscriptLoadingOverlayBarV56', Math.min(100, Math.max(4, percent!)));
}

function hideManuscriptLoadingOverlay() {
  const overlay = byId(LOADING);
  if (overlay) overlay.style.display = 'none';
}
