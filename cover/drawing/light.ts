import { luminance } from '../design/contrast';
import { isEmbedded, isPicture, smallPicture } from '../design/defaults';
import type { Cover } from '../design/record';
import type { CoverZone } from '../published';
import { drawGround } from './canvas';
import { type Box, formatMetrics, pictureAlpha, placePicture, type Sheet, sheetOf } from './geometry';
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

/** A ground in points, row by row. The one that was asked for last is kept: it stays the same while texts are typed. */
let latest: { picture?: ImageBitmap; key: string; lights: Float32Array } = { key: '', lights: new Float32Array() };

/** How bright each of a colour's three parts is for itself. */
const brightness = Array.from({ length: 256 }, (_, part) => luminance([part, part, part]));

function lightsOf(cover: Cover, picture: ImageBitmap, sheet: Sheet): Float32Array {
  const { bgColor, backColor } = cover;
  const key = JSON.stringify([sheet, placePicture(cover, picture, sheet), pictureAlpha(cover), bgColor, backColor]);
  if (latest.picture === picture && latest.key === key) return latest.lights;
  const context = new OffscreenCanvas(sheet.width, sheet.height).getContext('2d', { willReadFrequently: true })!;
  drawGround(context, cover, picture, sheet);
  const { data } = context.getImageData(0, 0, sheet.width, sheet.height);
  const part = (at: number) => brightness[data[at]!]!;
  const lights = Float32Array.from({ length: data.length / 4 }, (_, point) => {
    const at = 4 * point;
    return 0.2126 * part(at) + 0.7152 * part(at + 1) + 0.0722 * part(at + 2);
  });
  latest = { picture, key, lights };
  return lights;
}

/** So many points tell enough of what lies behind a text. */
const enough = 400;

/** Tells how bright it is all over a box, in millimetres from the upper left corner of a face. Null while the picture is unknown. */
export function lightBehind(cover: Cover): ((zone: CoverZone, box: Box) => number[]) | null {
  if (!cover.image) return zone => [luminance(zone === 'back' ? cover.backColor : cover.bgColor)];
  const picture = known.get(cover.image);
  if (!picture) return null;
  const { totalW, totalH } = formatMetrics(cover);
  const perMillimetre = Math.min(1, 600 / Math.max(totalW, totalH));
  const sheet = sheetOf(formatMetrics(cover, 25.4 * perMillimetre));
  const lights = lightsOf(cover, picture, sheet);
  return (zone, box) => {
    const [left, top] = [sheet.zones[zone].x + box.x * perMillimetre, sheet.zones[zone].y + box.y * perMillimetre].map(Math.round);
    const [width, height] = [box.width, box.height].map(length => Math.max(1, Math.round(length * perMillimetre)));
    const step = Math.ceil(Math.sqrt((width! * height!) / enough));
    const found: number[] = [];
    for (let y = Math.max(0, top!); y < Math.min(sheet.height, top! + height!); y += step) {
      for (let x = Math.max(0, left!); x < Math.min(sheet.width, left! + width!); x += step) found.push(lights[y * sheet.width + x]!);
    }
    return found;
  };
}
