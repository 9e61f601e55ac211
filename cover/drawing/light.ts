import { luminance } from '../design/contrast';
import { isEmbedded, isPicture, smallPicture } from '../design/defaults';
import type { Cover } from '../design/record';
import type { CoverZone } from '../published';
import { drawGround } from './canvas';
import { type Box, formatMetrics, sheetOf } from './geometry';
import { fileOf, loadPicture } from './pictures';

/** Small copies of the pictures that covers have had. */
const known = new Map<string, ImageBitmap>();
const mostKnown = 30;

/** Makes a picture known to `lightBehind`. One that doesn't load stays unknown. */
export async function studyPicture(image: unknown) {
  if (typeof image !== 'string' || known.has(image) || !isPicture(image) || typeof createImageBitmap !== 'function') return;
  try {
    const source = isEmbedded(image) ? fileOf(image) : (await loadPicture(smallPicture(image)))!;
    known.set(image, await createImageBitmap(source, { resizeWidth: 360, resizeQuality: 'medium' }));
    if (known.size > mostKnown) known.delete([...known.keys()][0]!);
  } catch (error) {
    console.warn('[Cover] Helligkeit des Bildes:', error);
  }
}

/** Tells how bright it is at each point of a box, in millimetres from the upper left corner of a face. Null while the picture is unknown. */
export function lightBehind(cover: Cover): ((zone: CoverZone, box: Box) => number[]) | null {
  if (!cover.image) return zone => [luminance(zone === 'back' ? cover.backColor : cover.bgColor)];
  const picture = known.get(cover.image);
  if (!picture) return null;
  const { totalW, totalH } = formatMetrics(cover);
  const perMillimetre = Math.min(1, 600 / Math.max(totalW, totalH));
  const sheet = sheetOf(formatMetrics(cover, 25.4 * perMillimetre));
  const context = new OffscreenCanvas(sheet.width, sheet.height).getContext('2d', { willReadFrequently: true })!;
  drawGround(context, cover, picture, sheet);
  return (zone, box) => {
    const [x, y, width, height] = [box.x, box.y, box.width, box.height].map(length => Math.round(length * perMillimetre)) as [
      number,
      number,
      number,
      number,
    ];
    const { data } = context.getImageData(sheet.zones[zone].x + x, sheet.zones[zone].y + y, Math.max(1, width), Math.max(1, height));
    return Array.from({ length: data.length / 4 }, (_, point) => luminance(data.subarray(4 * point, 4 * point + 3)));
  };
}
