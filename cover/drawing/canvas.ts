import { germanNumber } from '../../lib/text';
import { el } from '../../lib/ui/dom';
import { layerNames } from '../design/defaults';
import { glyphOf, kindOf } from '../design/ornaments';
import type { Cover } from '../design/record';
import { drawBarcodeCanvas } from '../print/barcode';
import type { CoverLayer, CoverOrnament } from '../published';
import { loadCoverFonts } from './fonts';
import { type Box, formatMetrics, pictureAlpha, placePicture, type Sheet, type Size, sheetOf } from './geometry';
import { fontOf, type Lettering, lineHeight, setLayer, setOrnament } from './lettering';
import { loadPicture } from './pictures';

type Context = CanvasRenderingContext2D;

const tooLarge = ({ width, height }: Size) =>
  new Error(
    `Ein Umschlag von ${germanNumber(width)} × ${germanNumber(height)} px lässt sich auf diesem Rechner nicht zeichnen. ` +
      'Bitte wähle im Reiter „Format“ eine kleinere Auflösung oder prüfe die Maße.',
  );

/** A browser doesn't refuse a canvas beyond its limits; it draws nothing on it. */
function newCanvas(size: Size): Context {
  const { width, height } = size;
  const isPossible = width * height <= 16_384 ** 2 && Math.max(width, height) <= 65_500;
  const context = isPossible && el('canvas', { width, height }).getContext('2d');
  if (!context) throw tooLarge(size);
  return context;
}

function pointOf({ zone, x, y }: CoverLayer | CoverOrnament, { zones }: Sheet): [number, number] {
  return [zones[zone].x + (zones[zone].width * x) / 100, zones[zone].y + (zones[zone].height * y) / 100];
}

function drawLettering(context: Context, item: CoverLayer | CoverOrnament, lettering: Lettering, sheet: Sheet) {
  const { lines, lineCount, width, size, align } = lettering;
  const zone = sheet.zones[item.zone];
  context.save();
  context.beginPath();
  context.rect(zone.x, zone.y, zone.width, zone.height);
  context.clip();
  context.translate(...pointOf(item, sheet));
  if (item.rotate) context.rotate((item.rotate * Math.PI) / 180);
  Object.assign(context, { fillStyle: item.color, font: fontOf(lettering), textAlign: align, textBaseline: 'middle' });
  if ('readable' in item && item.readable) {
    Object.assign(context, {
      shadowColor: 'rgba(0,0,0,.85)',
      shadowBlur: Math.max(2, 0.18 * size),
      shadowOffsetY: Math.max(1, 0.06 * size),
    });
  }
  const x = { left: -width / 2, center: 0, right: width / 2 }[align];
  for (const [index, line] of lines.entries()) context.fillText(line, x, (index - (lineCount - 1) / 2) * lineHeight * size, width);
  context.restore();
}

/** The grounds of front and back, and the picture over them. */
export function drawGround(
  context: Context | OffscreenCanvasRenderingContext2D,
  cover: Cover,
  picture: HTMLImageElement | ImageBitmap | null,
  sheet: Sheet,
) {
  const fold = sheet.zones.spine.x;
  context.fillStyle = cover.backColor;
  context.fillRect(0, 0, fold, sheet.height);
  context.fillStyle = cover.bgColor;
  context.fillRect(fold, 0, sheet.width - fold, sheet.height);
  if (!picture) return;
  const size = 'naturalWidth' in picture ? { width: picture.naturalWidth, height: picture.naturalHeight } : picture;
  const { source, target } = placePicture(cover, size, sheet);
  context.globalAlpha = pictureAlpha(cover);
  context.drawImage(picture, source.x, source.y, source.width, source.height, target.x, target.y, target.width, target.height);
  context.globalAlpha = 1;
}

/**
 * Draws back, spine and front with their bleed, at the cover's resolution or as a thumbnail at 72 dpi. A picture that doesn't load
 * is left out. Rejects with a message to show when the sheet is too large. Give it a copy: it reads the cover after waiting.
 */
export async function renderCoverCanvas(cover: Cover, mode: 'export' | 'thumbnail' = 'export') {
  const sheet = sheetOf(formatMetrics(cover, mode === 'thumbnail' ? 72 : undefined));
  const context = newCanvas(sheet);
  const ornaments = cover.ornaments.filter(ornament => ornament.visible && kindOf(ornament));
  const [picture] = await Promise.all([cover.image ? loadPicture(cover.image) : null, loadCoverFonts(ornaments.map(glyphOf).join(''))]);

  // Finer smoothing makes the small picture look right, and would only cost time in the large one.
  if (mode === 'thumbnail') context.imageSmoothingQuality = 'high';
  drawGround(context, cover, picture, sheet);
  for (const ornament of ornaments) drawLettering(context, ornament, setOrnament(context, ornament, sheet), sheet);
  for (const name of layerNames) {
    const layer = cover.elements[name];
    if (!layer.visible) continue;
    if (name === 'isbn') drawBarcodeCanvas(context, cover.isbn, ...pointOf(layer, sheet), sheet.metrics.dpi);
    else drawLettering(context, layer, setLayer(context, cover, name, sheet), sheet);
  }
  return { canvas: context.canvas, sheet };
}

/** A part of a canvas as a canvas of its own. */
export function cutOut(canvas: HTMLCanvasElement, part: Box): HTMLCanvasElement {
  const context = newCanvas(part);
  context.drawImage(canvas, -part.x, -part.y);
  return context.canvas;
}

/** Rejects with a message to show when the canvas turns out to hold no picture, which is how a lack of memory shows. */
export async function encode(canvas: HTMLCanvasElement, type: 'image/png' | 'image/jpeg', quality?: number): Promise<Blob> {
  const file = await new Promise<Blob | null>(resolve => canvas.toBlob(resolve, type, quality));
  if (!file?.size || canvas.getContext('2d')?.isContextLost?.()) throw tooLarge(canvas);
  return file;
}
