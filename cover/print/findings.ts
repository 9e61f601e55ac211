import { layerNames } from '../design/defaults';
import type { Cover } from '../design/record';
import { showsSample } from '../design/texts';
import type { Size } from '../drawing/geometry';
import type { CoverLayerName, PrintCheckItem } from '../published';
import { barcodeSize, validISBN13 } from './barcode';

/** What loading the cover's picture has shown; null for a cover without one. */
export type ImageInfo = Size | { error: string } | null;

const safeDistance = 5;
const labels: Partial<Record<CoverLayerName, string>> = {
  isbn: 'ISBN-Barcode',
  title: 'Titel',
  subtitle: 'Untertitel',
  blurb: 'Klappentext',
  price: 'Preis',
  imprint: 'Verlag',
  series: 'Reihe',
};

const ok = (text: string): PrintCheckItem => ({ severity: 'ok', text });
const warning = (text: string): PrintCheckItem => ({ severity: 'warning', text });
const error = (text: string): PrintCheckItem => ({ severity: 'error', text });

/** The measures as typed. The renderer's are brought into range and would hide what is wrong. */
function printMetrics({ trimWidth: w, trimHeight: h, bleed, dpi, manualSpine, spineWidth, pageCount, paperThickness }: Cover) {
  const spine = manualSpine ? spineWidth : (pageCount * paperThickness) / 2;
  return { w, h, bleed, spine, dpi, totalW: 2 * w + spine + 2 * bleed, totalH: h + 2 * bleed };
}

function isbnFinding({ isbn, elements }: Cover): PrintCheckItem | false {
  if (!isbn) return warning('ISBN fehlt – vor Veröffentlichung ggf. ergänzen.');
  if (!validISBN13(isbn)) return error('ISBN-13 ist ungültig. Es wird kein Barcode gezeichnet.');
  if (elements.isbn.visible) return false;
  return warning(
    'Die ISBN ist gültig, aber die Barcode-Ebene ist ausgeblendet. Im Profi-Reiter mit „Barcode sicher platzieren“ aktivieren.',
  );
}

/** An empty field shows its sample text, in the file as on the stage. Title and author have findings of their own. */
function sampleTextFinding(cover: Cover): PrintCheckItem | false {
  const empty = (['subtitle', 'blurb', 'imprint'] as const).filter(name => cover.elements[name].visible && showsSample(cover, name));
  const names = empty.map(name => labels[name]).join(', ');
  return empty.length > 0 && warning(`${names}: Der Beispieltext wird mitgedruckt. Bitte ausfüllen oder die Ebene ausblenden.`);
}

/** An estimate, in percent of the face; the height of a text is guessed from its type size. */
function isNearEdge(cover: Cover, name: CoverLayerName): boolean {
  const { visible, zone, x, y, width, size } = cover.elements[name];
  if (name === 'spineTitle' || name === 'spineAuthor' || !visible || zone === 'spine') return false;
  if (!cover[name] && !(name === 'series' && cover.volume)) return false;
  const { trimWidth: w, trimHeight: h } = cover;
  const isBarcode = name === 'isbn' && validISBN13(cover.isbn);
  const halfWidth = isBarcode ? (barcodeSize.width / 2 / w) * 100 : (width || 70) / 2;
  const halfHeight = isBarcode ? (barcodeSize.height / 2 / h) * 100 : Math.max(0.8, ((size || 12) / 400) * (w / h) * 100);
  const sticksOut = (centre: number, half: number, length: number) => Math.min(centre, 100 - centre) - half < (safeDistance / length) * 100;
  return sticksOut(x, halfWidth, w) || sticksOut(y, halfHeight, h);
}

function pictureFinding(cover: Cover, picture: ImageInfo) {
  if (!picture) return warning('Kein Covermotiv vorhanden – nur Farbflächen und Texte.');
  if ('error' in picture) return error(picture.error);
  const { totalW, totalH } = printMetrics(cover);
  const enlarged = Math.max(1, cover.imageCrop) * Math.max(1, cover.imageZoom / 100);
  const ppi = Math.floor(Math.min(picture.width / (totalW / 25.4), picture.height / (totalH / 25.4)) / enlarged);
  const estimate = `Motiv: geschätzte effektive Auflösung ${ppi} ppi`;
  return ppi < 300 ? warning(`${estimate} (unter 300 ppi; Bild möglicherweise unscharf).`) : ok(`${estimate}.`);
}

/** What a printer would say about this cover, always in the same order. */
export function printFindings(cover: Cover, picture: ImageInfo): PrintCheckItem[] {
  const { w, h, bleed, spine, dpi } = printMetrics(cover);
  const { isbn, spineTitle, spineAuthor } = cover.elements;
  const hasBarcode = isbn.visible && validISBN13(cover.isbn);
  const findings = [
    !cover.title.trim() && error('Buchtitel fehlt.'),
    !cover.author.trim() && warning('Autorname ist nicht ausgefüllt.'),
    sampleTextFinding(cover),
    (w < 80 || h < 100) && error('Ungültiges Buchformat.'),
    (!Number.isFinite(spine) || spine < 0) && error('Rückenbreite ist ungültig.'),
    bleed < 3 && warning(`Beschnitt nur ${bleed} mm (häufig werden mindestens 3 mm verlangt).`),
    dpi < 300 && warning(`Export mit ${dpi} dpi (für viele Druckereien sind 300 dpi erforderlich).`),
    isbnFinding(cover),
    ...layerNames.map(
      name => isNearEdge(cover, name) && warning(`${labels[name] ?? name}: Abstand zur Schnittkante möglicherweise unter 5 mm.`),
    ),
    hasBarcode && !!isbn.rotate && warning('Barcode sollte nicht gedreht werden.'),
    hasBarcode && (w < 50 || h < 55) && error('Coverformat ist für einen EAN-13-Barcode zu klein.'),
    spine < 5 &&
      (spineTitle.visible || spineAuthor.visible) &&
      warning('Buchrücken ist schmaler als 5 mm; Rückentext könnte unlesbar werden.'),
    pictureFinding(cover, picture),
  ].filter(finding => finding !== false);
  if (findings.some(({ severity }) => severity !== 'ok')) return findings;
  return [...findings, ok('Alle geprüften Werte sind unauffällig. Druckerei-Vorgaben zusätzlich prüfen.')];
}

/** The question before an export; null when there is nothing to ask about. */
export function preflightQuestion(findings: PrintCheckItem[]): string | null {
  const lines = findings.filter(({ severity }) => severity !== 'ok').map(({ text }) => `• ${text}`);
  if (!lines.length) return null;
  return `Die Druckprüfung hat ${lines.length} Hinweis(e) gefunden:\n\n${lines.slice(0, 7).join('\n')}\n\nTrotzdem exportieren?`;
}
