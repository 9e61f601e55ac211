import { fill, setText } from '../../lib/ui/dom';
import { applyStateSnapshot, requireCover } from '../active-cover';
import { control, onDeed } from '../controls';
import { showBarcode } from '../drawing/preview';
import { blockError, tell } from '../notices';
import { digitForm, isbnCheck12, validISBN13 } from '../print/barcode';
import { runPrintCheck, showPrintReport } from '../print/check';
import { applySeries, deleteSeries, loadSeries, saveSeries } from './series';
import { loadVariants, saveVariant } from './variants';

const isbnField = control('coverIsbn');

function complaintAbout(digits: string): string {
  if (!digits) return 'Noch keine ISBN eingetragen.';
  if (/^\d{12}$/.test(digits)) return '12 Stellen – die Prüfziffer lässt sich ergänzen.';
  return 'ISBN-13 ungültig: 13 Ziffern, Präfix 978/979 und gültige Prüfziffer erforderlich.';
}

export function updateIsbnPanel() {
  const digits = digitForm(isbnField.value);
  const isValid = showBarcode(control('cpBarcodeDisplay'), digits);
  setText('cpIsbnState', isValid ? `✓ Gültige ISBN-13: ${digits}` : complaintAbout(digits));
  control('cpIsbnState').classList.toggle('cp-error', !isValid && !!digits);
}

async function addCheckDigit() {
  const digits = digitForm(isbnField.value);
  if (!/^97[89]\d{9}$/.test(digits)) {
    return tell('ISBN', 'Bitte zuerst die 12 Ziffern einer ISBN-13 ohne Prüfziffer eingeben (beginnend mit 978 oder 979).');
  }
  isbnField.value = digits + isbnCheck12(digits);
  isbnField.dispatchEvent(new Event('input', { bubbles: true }));
}

async function placeBarcode() {
  const cover = await requireCover();
  if (!validISBN13(cover.isbn)) return tell('Barcode', 'Bitte zuerst eine gültige ISBN-13 eintragen.');
  Object.assign(cover.elements.isbn, { zone: 'back', x: 76, y: 81, visible: true, width: 32, rotate: 0, barcodeBg: true });
  await applyStateSnapshot(cover);
  await runPrintCheck();
}

const deeds = {
  cpVariantSave: saveVariant,
  cpCheckDigit: addCheckDigit,
  cpPlaceBarcode: placeBarcode,
  cpRunCheck: runPrintCheck,
  cpSeriesSave: saveSeries,
  cpSeriesApply: applySeries,
  cpSeriesDelete: deleteSeries,
};

export function installProTab() {
  for (const [id, deed] of Object.entries(deeds)) onDeed(id, deed, blockError);
}

export async function refreshPro() {
  updateIsbnPanel();
  await Promise.all([loadVariants(), loadSeries()]);
}

/** Takes away what was about the work before. */
export function forgetProTab() {
  fill(control('cpVariantGrid'));
  control('cpSeriesName').value = '';
  showPrintReport();
}
