import { clamp, formatMetrics, type Sheet, sheetOf } from '../drawing/geometry';
import { boxOf, type Measuring, safeDistance, setLayer } from '../drawing/lettering';
import { validISBN13 } from '../print/barcode';
import type { CoverLayer, CoverLayerName } from '../published';
import { ELEMENT_DEFAULTS } from './defaults';
import type { Cover } from './record';

/** A hair more than printers ask for. */
const distance = safeDistance + 0.5;
/** Type smaller than this can't be read on a back. */
const smallestBlurb = 7;
/** The layers that move with the format until the author places them. The blurb comes last: it fills the room that the others leave. */
const arranged = ['backTagline', 'imprint', 'price', 'isbn', 'series', 'genre', 'blurb'] as const;

/** Whether it stands where the program has put it: at the usual place, or at the one found for this cover. */
const isUnplaced = ({ x, y, _arranged }: CoverLayer, name: CoverLayerName) =>
  [ELEMENT_DEFAULTS[name], _arranged].some(place => place?.x === x && place.y === y);

/**
 * Keeps the texts that the author has not placed inside the area that survives the cutting, whatever the format, and fits the blurb
 * between the heading of the back and what stands at its foot. A size that she has set stays.
 */
export function arrangeTexts(context: Measuring, cover: Cover) {
  const sheet = sheetOf(formatMetrics(cover, 72));
  for (const name of arranged) {
    const layer = cover.elements[name];
    if (!isUnplaced(layer, name) || layer.rotate || layer.zone !== ELEMENT_DEFAULTS[name].zone) continue;
    const { x, y, size } = ELEMENT_DEFAULTS[name];
    // The program chooses no size but the blurb's, and begins again with the usual one each time.
    const isFitted = name === 'blurb' && !layer._customSize && layer.size === layer._arranged?.size;
    const given = isFitted ? size : layer.size;
    Object.assign(layer, { x, y, size: given });
    if (name === 'blurb') fitBlurb(context, cover, sheet);
    else keepInside(context, cover, name, sheet);
    layer._arranged = { x: layer.x, y: layer.y, ...(layer.size !== given && { size: layer.size }) };
  }
}

function keepInside(context: Measuring, cover: Cover, name: CoverLayerName, sheet: Sheet) {
  const layer = cover.elements[name];
  const { w, h } = sheet.metrics;
  const box = boxOf(context, cover, name, sheet);
  if (!box) return;
  const halfWidth = name === 'isbn' ? box.width / 2 : ((layer.width / 100) * w) / 2;
  const within = (percent: number, half: number, length: number) => {
    const low = ((distance + half) / length) * 100;
    return clamp(percent, low, Math.max(low, 100 - low));
  };
  layer.x = within(layer.x, halfWidth, w);
  layer.y = within(layer.y, box.height / 2, h);
}

function fitBlurb(context: Measuring, cover: Cover, sheet: Sheet) {
  const { elements } = cover;
  const layer = elements.blurb;
  const { h } = sheet.metrics;
  const boxes = (['backTagline', 'imprint', 'price', 'isbn'] as const)
    .filter(name => elements[name].visible && elements[name].zone === 'back' && (name !== 'isbn' || validISBN13(cover.isbn)))
    .flatMap(name => boxOf(context, cover, name, sheet) ?? []);
  const middle = (layer.y / 100) * h;
  const above = boxes.filter(({ y, height }) => y + height / 2 < middle).map(({ y, height }) => y + height);
  const below = boxes.filter(({ y, height }) => y + height / 2 >= middle).map(({ y }) => y);
  const gap = 0.02 * h;
  const top = Math.max(distance, ...above.map(end => end + gap));
  const bottom = Math.min(h - distance, ...below.map(start => start - gap));
  const heightAt = (size: number) => {
    layer.size = size;
    const { lineCount, size: pixels } = setLayer(context, cover, 'blurb', sheet);
    return (lineCount * 1.25 * pixels * h) / sheet.zones.back.height;
  };
  const smallest = layer._customSize ? layer.size : smallestBlurb;
  let size = layer.size;
  let height = heightAt(size);
  while (height > bottom - top && size > smallest) height = heightAt((size -= 0.5));
  const half = height / 2;
  layer.y = (clamp(middle, top + half, Math.max(top + half, bottom - half)) / h) * 100;
}
