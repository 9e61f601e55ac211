import { printWhenLoaded, proofOpens } from '../../lib/print-when-loaded';
import { activeWorkId } from '../../lib/store/key-value';
import { downloadFile } from '../../lib/ui/download';
import { nativeAlert } from '../../lib/ui/native-box';
import { live } from '../active-cover';
import { copyOf } from '../design/record';
import { encode, renderCoverCanvas } from '../drawing/canvas';
import { fileNamesOf } from './file-names';
import { makeRasterPdf } from './pdf';
import { withResolution } from './png-resolution';

// Each export ends silently when the author declines after the print check, and rejects with a message to show when it fails.

async function checkAndDraw() {
  const workId = activeWorkId();
  if ((await window.TintenkateCoverExtras?.preflightBeforeExport()) === false) return null;
  if (!live.belongsTo(workId)) throw new Error('Aktives Werk wurde gewechselt.');
  const cover = copyOf(live.record);
  return { names: fileNamesOf(cover), ...(await renderCoverCanvas(cover)) };
}

export async function exportPng() {
  const drawn = await checkAndDraw();
  if (!drawn) return;
  const png = await encode(drawn.canvas, 'image/png');
  await downloadFile(drawn.names.png, await withResolution(png, drawn.sheet.metrics.dpi));
}

export async function exportPdf() {
  const drawn = await checkAndDraw();
  if (!drawn) return;
  const { canvas, sheet, names } = drawn;
  await downloadFile(names.pdf, makeRasterPdf(await encode(canvas, 'image/jpeg', 0.97), sheet, sheet.metrics));
}

/**
 * Opens the sheet in a window of its own, which asks the system for a printer. It knows nothing of the studio, and therefore has a
 * process of its own: the studio goes on while the dialog stands.
 */
export async function printCover() {
  const drawn = await checkAndDraw();
  if (!drawn) return;
  const { totalW, totalH } = drawn.sheet.metrics;
  const styles = `
    @page { size: ${totalW}mm ${totalH}mm; margin: 0; }
    html, body, img { display: block; width: ${totalW}mm; height: ${totalH}mm; margin: 0; padding: 0; background: #fff; overflow: hidden; }`;
  const picture = URL.createObjectURL(await encode(drawn.canvas, 'image/png'));
  const page = `<!doctype html><html lang="de"><meta charset="utf-8"><title>Buchcover drucken</title><style>${styles}</style>
    <script>${printWhenLoaded}</script><img alt="Gesamter Umschlag" src="${picture}">`;
  const address = URL.createObjectURL(new Blob([page], { type: 'text/html' }));
  const opened = proofOpens();
  window.open(address, '_blank', 'noopener,width=1100,height=800');
  if (!(await opened)) await nativeAlert('Druckfenster konnte nicht geöffnet werden. Bitte Pop-ups für die Tintenkate erlauben.');
  // The picture is loaded by then, or never will be.
  setTimeout(() => [picture, address].forEach(URL.revokeObjectURL), 60_000);
}
