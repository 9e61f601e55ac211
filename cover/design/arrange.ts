import { type Box, clamp, formatMetrics, overlap, type Sheet, sheetOf } from '../drawing/geometry';
import { boxOf, type Lettering, type Measuring, safeDistance, setLayer } from '../drawing/lettering';
import { lightBehind } from '../drawing/light';
import { validISBN13 } from '../print/barcode';
import type { CoverLayer, CoverLayerName } from '../published';
import { defaults, ELEMENT_DEFAULTS, isEmbedded, titleHeights } from './defaults';
import { clarity, keepReadable, lost } from './readable';
import type { Cover } from './record';

/** A hair more than printers ask for. */
const distance = safeDistance + 0.5;
/** Type smaller than this can't be read on a back. */
const smallestBlurb = 7;
const smallestTitle = 14;
const smallestOnSpine = 4.5;
/** A line that is condensed to less than this share of its width looks squashed. */
const narrowest = 0.8;
/** The layers that move with the format until the author places them. The blurb comes last: it fills the room that the others leave. */
const arranged = ['backTagline', 'imprint', 'price', 'isbn', 'series', 'genre', 'spineAuthor', 'spineTitle', 'blurb'] as const;
/** Those that have a room of their own. */
const fitters = { spineAuthor: keepOnSpine, spineTitle: fitSpineTitle, blurb: fitBlurb };

/** On a picture of the author's own the texts take other colours, and keep their places. */
const isPainted = ({ image }: Cover) => !!image && !isEmbedded(image);

/** Whether it stands where the program has put it: at the usual place, or at the one found for this cover. */
function isUnplaced({ x, y, zone, rotate = 0, _arranged }: CoverLayer, name: CoverLayerName): boolean {
  const usual = ELEMENT_DEFAULTS[name];
  const isTurned = zone !== usual.zone || rotate !== (usual.rotate ?? 0);
  return !isTurned && [usual, _arranged].some(place => place?.x === x && place.y === y);
}

/**
 * Keeps the texts that the author has not placed inside the area that survives the cutting, whatever the format, and clear of one another:
 * the blurb between the heading of the back and what stands at its foot, the titles beside the names. A size that she has set stays.
 */
export function arrangeTexts(context: Measuring, cover: Cover) {
  const sheet = sheetOf(formatMetrics(cover, 72));
  // Type is rounded to whole pixels, which adds up in a long line and may break it elsewhere.
  const printed = sheetOf(formatMetrics(cover));
  for (const name of arranged) {
    const layer = cover.elements[name];
    if (!isUnplaced(layer, name)) continue;
    const { x, y, size } = ELEMENT_DEFAULTS[name];
    // The program chooses no other sizes than these, and begins again with the usual one each time.
    const fitter = name in fitters && fitters[name as keyof typeof fitters];
    const isFitted = fitter && !layer._customSize && layer.size === layer._arranged?.size;
    const given = isFitted ? size : layer.size;
    Object.assign(layer, { x, y, size: given });
    if (fitter) fitter(context, cover, printed);
    else keepInside(context, cover, name, sheet);
    layer._arranged = { x: layer.x, y: layer.y, ...(layer.size !== given && { size: layer.size }) };
  }
  clearFoot(context, cover, sheet);
  fitTitle(context, cover, [sheet, printed]);
  keepReadable(context, cover);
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

/** Moves both lines at the foot of the front down where one lies on something painted that is as pale as its letters. */
function clearFoot(context: Measuring, cover: Cover, sheet: Sheet) {
  const behind = isPainted(cover) && lightBehind(cover);
  if (!behind) return;
  const lines = (['series', 'genre'] as const).filter(name => isUnplaced(cover.elements[name], name));
  const isLost = lines.some(name => {
    const layer = cover.elements[name];
    const box = layer.visible && !layer._customColor && boxOf(context, cover, name, sheet);
    return box && clarity(layer, behind('front', box), 0.04) < lost;
  });
  if (!isLost) return;
  for (const name of lines) {
    const layer = cover.elements[name];
    layer.y = ELEMENT_DEFAULTS.price.y;
    keepInside(context, cover, name, sheet);
    layer._arranged = { ...layer._arranged, x: layer.x, y: layer.y };
  }
}

function fitBlurb(context: Measuring, cover: Cover, printed: Sheet) {
  const sheet = sheetOf(formatMetrics(cover, 72));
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
  const lowest = Math.min(h - distance, ...below.map(start => start - gap));
  const heights = new Map<number, number>();
  const heightAt = (size: number) => {
    layer.size = size;
    const known = heights.get(size);
    if (known) return known;
    const { lineCount: printedLines } = setLayer(context, cover, 'blurb', printed);
    const { lineCount: ownLines, size: pixels } = setLayer(context, cover, 'blurb', sheet);
    const height = (Math.max(ownLines, printedLines) * 1.25 * pixels * h) / sheet.zones.back.height;
    heights.set(size, height);
    return height;
  };
  const { size: wanted } = layer;
  const smallest = layer._customSize ? wanted : smallestBlurb;
  /** Tells whether there is room for it. */
  const fitAbove = (bottom: number) => {
    let size = wanted;
    let height = heightAt(size);
    while (height > bottom - top && size > smallest) height = heightAt((size -= 0.5));
    const half = height / 2;
    layer.y = (clamp(middle, top + half, Math.max(top + half, bottom - half)) / h) * 100;
    return height <= bottom - top;
  };
  fitAbove(lowest);
  const pale = paleFrom(context, cover, sheet);
  if (pale < lowest && !fitAbove(pale)) fitAbove(lowest);
}

/** The height, in millimetres, from which on the picture behind the blurb is too pale for small type. */
function paleFrom(context: Measuring, cover: Cover, sheet: Sheet): number {
  const { blurb } = cover.elements;
  const box = boxOf(context, cover, 'blurb', sheet);
  const behind = isPainted(cover) && box && lightBehind(cover);
  if (!behind) return Infinity;
  const look = { ...(blurb._usual ?? blurb), readable: false };
  const lines = Array.from({ length: Math.ceil(box.height / 3) }, (_, index) => box.y + 3 * index);
  return lines.find(y => clarity(look, behind('back', { ...box, y, height: 3 }), 0.25) < 2.6) ?? Infinity;
}

/** Moves a name up that the foot of the spine would cut off. */
function keepOnSpine(context: Measuring, cover: Cover, sheet: Sheet) {
  const { h } = sheet.metrics;
  const box = boxOf(context, cover, 'spineAuthor', sheet);
  if (box && box.y + box.height > h) cover.elements.spineAuthor.y = 100 * (1 - (distance + box.height / 2) / h);
}

/** The context has to hold the lettering's font. */
const isSquashed = (context: Measuring, { lines, width }: Lettering) =>
  lines.some(line => context.measureText(line).width * narrowest > width);

/** Keeps the title on the spine clear of the author's name. Volumes of a series line up by its middle, so it leaves that only if it must. */
function fitSpineTitle(context: Measuring, cover: Cover, sheet: Sheet) {
  const { spineTitle: layer, spineAuthor } = cover.elements;
  const { h } = sheet.metrics;
  const title = () => boxOf(context, cover, 'spineTitle', sheet) ?? { y: 0, height: 0 };
  const name = spineAuthor.visible && spineAuthor.zone === 'spine' ? boxOf(context, cover, 'spineAuthor', sheet) : null;
  const { y, height } = title();
  // With no more than a blank between them, two millimetres, they read as one text.
  const isClear = !name || name.y - y - height > 2 || y - name.y - name.height > 2;
  if (isClear && !isSquashed(context, setLayer(context, cover, 'spineTitle', sheet))) return;

  const gap = 0.03 * h;
  const isBelow = !!name && name.y + name.height / 2 > h / 2;
  const start = name && !isBelow ? name.y + name.height + gap : distance;
  const end = name && isBelow ? name.y - gap : h - distance;
  const isTooLong = () => title().height > end - start || isSquashed(context, setLayer(context, cover, 'spineTitle', sheet));
  while (!layer._customSize && layer.size > smallestOnSpine && isTooLong()) layer.size -= 0.5;
  const half = title().height / 2;
  layer.y = (clamp(h / 2, start + half, Math.max(start + half, end - half)) / h) * 100;
}

/**
 * Makes the title on the front smaller where it lies over the texts around it, loses a line or is squashed. In the middle of the front the
 * subtitle makes way first. A title that the author has moved keeps its size, and a text that she has moved onto it is meant so.
 */
function fitTitle(context: Measuring, cover: Cover, sheets: [Sheet, Sheet]) {
  const [sheet] = sheets;
  const { title, subtitle } = cover.elements;
  const { h } = sheet.metrics;
  const isSizeOurs = !title._customSize && !title._chosenSize && cover.titleSize === defaults.titleSize;
  const isOurs = Object.values(titleHeights).includes(title.y) && isUnplaced({ ...title, y: ELEMENT_DEFAULTS.title.y }, 'title');
  if (!isOurs) {
    if (isSizeOurs) title.size = Number(title._arranged?.size) || title.size;
    return;
  }
  delete title._arranged;
  if (isUnplaced(subtitle, 'subtitle')) {
    subtitle.y = ELEMENT_DEFAULTS.subtitle.y;
    delete subtitle._arranged;
  }

  const boxesOf = (...names: CoverLayerName[]) =>
    names
      .filter(name => cover.elements[name].visible && isUnplaced(cover.elements[name], name))
      .flatMap(name => boxOf(context, cover, name, sheet) ?? []);
  const subtitles = boxesOf('subtitle');
  const [moving] = title.y === titleHeights.center ? subtitles : [];
  const fixed = [...boxesOf('author', 'series', 'genre'), ...(moving ? [] : subtitles)];
  const isSet = (isFree: (box: Box) => boolean) =>
    sheets.every(each => {
      const box = boxOf(context, cover, 'title', each);
      if (!box) return true;
      const lettering = setLayer(context, cover, 'title', each);
      return isFree(box) && lettering.lines.length === lettering.lineCount && !isSquashed(context, lettering);
    });
  // A word may go to the next line in print and not in the small picture.
  const hasSameBreaks = () => new Set(sheets.map(each => setLayer(context, cover, 'title', each).lines.join('\n'))).size === 1;
  if (isSet(box => ![...fixed, ...subtitles].some(other => overlap(box, other)))) return;

  const gap = 0.02 * h;
  const middle = (title.y / 100) * h;
  const top = Math.max(distance, ...fixed.filter(({ y }) => y < middle).map(({ y, height }) => y + height + gap));
  const foot = Math.min(h - distance, ...fixed.filter(({ y }) => y >= middle).map(({ y }) => y - gap));
  const room = 2 * Math.min(middle - top, foot - middle - (moving ? moving.height + gap : 0));
  if (isSizeOurs) {
    while (title.size > smallestTitle && !(isSet(({ height }) => height <= room) && hasSameBreaks())) title.size--;
    title._arranged = { x: title.x, y: title.y, size: title.size };
  }
  if (!moving) return;
  const end = middle + (boxOf(context, cover, 'title', sheet)?.height ?? 0) / 2 + gap;
  subtitle.y = (100 * (clamp(end, moving.y, foot - moving.height) + moving.height / 2)) / h;
  subtitle._arranged = { x: subtitle.x, y: subtitle.y };
}
