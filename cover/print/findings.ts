import { counted, inPages } from '../../lib/text';
import { layerNames } from '../design/defaults';
import type { Cover } from '../design/record';
import { showsSample } from '../design/texts';
import { type Box, formatMetrics, mmText, overlap, type Sheet, type Size, sheetOf } from '../drawing/geometry';
import { boxOf, type Measuring, safeDistance, setLayer } from '../drawing/lettering';
import type { CoverLayerName, PrintCheckItem } from '../published';
import { validISBN13 } from './barcode';

/** What loading the cover's picture has shown; null for a cover without one. */
export type ImageInfo = Size | { error: string } | null;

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

interface PlacedText {
  name: CoverLayerName;
  box: Box;
}

/** The texts that are printed, each with the room that its lines take on their face. */
function placedTexts(context: Measuring, cover: Cover, sheet: Sheet): PlacedText[] {
  return layerNames.flatMap(name => {
    const { visible, zone } = cover.elements[name];
    const box = visible && zone !== 'spine' && name !== 'spineTitle' && name !== 'spineAuthor' && boxOf(context, cover, name, sheet);
    return box ? { name, box } : [];
  });
}

/** What is wrong with the texts as they are set: too near an edge, over one another, or longer than their layer. */
function textFindings(context: Measuring, cover: Cover): PrintCheckItem[] {
  const sheet = sheetOf(formatMetrics(cover, 72));
  const { w, h } = sheet.metrics;
  const texts = placedTexts(context, cover, sheet);
  const labelOf = (name: CoverLayerName) => labels[name] ?? cover.elements[name].label;
  const sticksOut = ({ x, y, width, height }: Box) => Math.min(x, y, w - x - width, h - y - height) < safeDistance - 0.01;
  const cutOff = texts.flatMap(({ name }) => {
    const { lines, lineCount } = setLayer(context, cover, name, sheet);
    const missing = name === 'isbn' ? 0 : lineCount - lines.length;
    return missing > 0
      ? error(`${labelOf(name)}: Der Text ist zu lang, ${counted(missing, 'Zeile fehlt', 'Zeilen fehlen')} im Druck.`)
      : [];
  });
  const nearEdge = texts
    .filter(({ box }) => sticksOut(box))
    .map(({ name }) => warning(`${labelOf(name)}: Abstand zur Schnittkante möglicherweise unter 5 mm.`));
  const overprinted = texts.flatMap((text, index) =>
    texts
      .slice(index + 1)
      .filter(({ name, box }) => cover.elements[name].zone === cover.elements[text.name].zone && overlap(box, text.box))
      .map(other => warning(`${labelOf(text.name)} und ${labelOf(other.name)} liegen übereinander.`)),
  );
  const [title, author] = (['spineTitle', 'spineAuthor'] as const).map(name => {
    const { visible, zone } = cover.elements[name];
    return visible && zone === 'spine' && boxOf(context, cover, name, sheet);
  });
  if (title && author && overlap(title, author)) overprinted.push(warning('Titel und Name liegen auf dem Buchrücken übereinander.'));
  return [...cutOff, ...nearEdge, ...overprinted];
}

/** The book that the cover is for: its page in millimetres, and how many of them it has, null when nobody knows. */
export interface Book {
  width: number;
  height: number;
  pages: number | null;
}

function spineFinding({ paperThickness }: Cover, spine: number, pages: number | null): PrintCheckItem | false {
  if (pages === null)
    return warning('Die Seiten deines Buches ließen sich nicht zählen. Bitte prüfe selbst, ob der Buchrücken breit genug ist.');
  const needed = (pages * paperThickness) / 2;
  // Printers add a few pages.
  if (Math.abs(spine - needed) <= Math.max(1, 0.06 * needed)) return false;
  return warning(`Der Buchrücken ist ${mmText(spine)} mm breit, dein Buch braucht mit ${inPages(pages)} etwa ${mmText(needed)} mm.`);
}

function bookFindings(cover: Cover, { width, height, pages }: Book): PrintCheckItem[] {
  const { w, h, spine } = printMetrics(cover);
  if (!(w > 0 && h > 0 && spine >= 0)) return [];
  const isOtherFormat = Math.abs(w - width) > 1 || Math.abs(h - height) > 1;
  return [
    isOtherFormat &&
      warning(`Das Cover ist für ${mmText(w)} × ${mmText(h)} mm gemacht, dein Buch hat ${mmText(width)} × ${mmText(height)} mm.`),
    spineFinding(cover, spine, pages),
  ].filter(finding => finding !== false);
}

/** The standard picture has the program's name on it, and a picture of the author's own may hold anything. */
function frontFinding({ elements }: Cover): PrintCheckItem | false {
  const isShown = (name: CoverLayerName) => elements[name].visible && elements[name].zone === 'front';
  if (isShown('title') || isShown('author')) return false;
  return warning('Auf der Vorderseite steht weder dein Buchtitel noch dein Name, es sei denn, sie sind Teil des Bildes.');
}

function pictureFinding(cover: Cover, picture: ImageInfo) {
  if (!picture) return ok('Kein Covermotiv vorhanden – nur Farbflächen und Texte.');
  if ('error' in picture) return error(picture.error);
  const { totalW, totalH } = printMetrics(cover);
  const enlarged = Math.max(1, cover.imageCrop) * Math.max(1, cover.imageZoom / 100);
  const ppi = Math.floor(Math.min(picture.width / (totalW / 25.4), picture.height / (totalH / 25.4)) / enlarged);
  const estimate = `Motiv: geschätzte effektive Auflösung ${ppi} ppi`;
  return ppi < 300 ? warning(`${estimate} (unter 300 ppi; Bild möglicherweise unscharf).`) : ok(`${estimate}.`);
}

/** What a printer would say about this cover, and whether it fits the book; always in the same order. */
export function printFindings(context: Measuring, cover: Cover, picture: ImageInfo, book: Book): PrintCheckItem[] {
  const { w, h, bleed, spine, dpi } = printMetrics(cover);
  const { isbn, spineTitle, spineAuthor } = cover.elements;
  const hasBarcode = isbn.visible && validISBN13(cover.isbn);
  const findings = [
    !cover.title.trim() && error('Buchtitel fehlt.'),
    !cover.author.trim() && warning('Autorname ist nicht ausgefüllt.'),
    sampleTextFinding(cover),
    frontFinding(cover),
    (w < 80 || h < 100) && error('Ungültiges Buchformat.'),
    (!Number.isFinite(spine) || spine < 0) && error('Rückenbreite ist ungültig.'),
    bleed < 3 && warning(`Beschnitt nur ${bleed} mm (häufig werden mindestens 3 mm verlangt).`),
    dpi < 300 && warning(`Export mit ${dpi} dpi (für viele Druckereien sind 300 dpi erforderlich).`),
    isbnFinding(cover),
    ...bookFindings(cover, book),
    ...textFindings(context, cover),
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
  return `Die Druckprüfung hat ${counted(lines.length, 'Hinweis', 'Hinweise')} gefunden:\n\n${lines.slice(0, 7).join('\n')}\n\nTrotzdem exportieren?`;
}
