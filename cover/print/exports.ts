import { activeWorkId } from '../../lib/store/key-value';
import { el } from '../../lib/ui/dom';
import { downloadFile } from '../../lib/ui/download';
import { nativeAlert } from '../../lib/ui/native-box';
import { live } from '../active-cover';
import { copyOf } from '../design/record';
import { encode, renderCoverCanvas } from '../drawing/canvas';
import { fileNamesOf } from './file-names';
import { makeRasterPdf } from './pdf';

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
  if (drawn) await downloadFile(drawn.names.png, await encode(drawn.canvas, 'image/png'));
}

export async function exportPdf() {
  const drawn = await checkAndDraw();
  if (!drawn) return;
  const { canvas, sheet, names } = drawn;
  await downloadFile(names.pdf, makeRasterPdf(await encode(canvas, 'image/jpeg', 0.97), sheet, sheet.metrics));
}

/** Opens the sheet in a window of its own, which asks the system for a printer. */
export async function printCover() {
  const drawn = await checkAndDraw();
  if (!drawn) return;
  const picture = await encode(drawn.canvas, 'image/png');
  const page = window.open('', '_blank', 'width=1100,height=800');
  if (!page) return nativeAlert('Druckfenster konnte nicht geöffnet werden. Bitte Pop-ups für die Tintenkate erlauben.');
  const { totalW, totalH } = drawn.sheet.metrics;
  const styles = `
    @page { size: ${totalW}mm ${totalH}mm; margin: 0; }
    html, body, img { display: block; width: ${totalW}mm; height: ${totalH}mm; margin: 0; padding: 0; background: #fff; overflow: hidden; }`;
  const address = URL.createObjectURL(picture);
  const image = page.document.createElement('img');
  image.alt = 'Gesamter Umschlag';
  image.onload = () => page.setTimeout(() => page.print(), 250);
  image.src = address;
  page.addEventListener('pagehide', () => URL.revokeObjectURL(address));
  page.document.title = 'Buchcover drucken';
  page.document.head.append(el('style', {}, styles));
  page.document.body.append(image);
}
