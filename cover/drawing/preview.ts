import { byId, el, fill } from '../../lib/ui/dom';
import type { Cover } from '../design/record';
import { barcodeSize, barcodeSvg } from '../print/barcode';
import type { CoverLayer, CoverLayerName, CoverOrnament } from '../published';
import { pictureAlpha, placePicture, previewSizes, type Sheet, type Size } from './geometry';
import { type Lettering, lineHeight, setLayer, setOrnament } from './lettering';
import { setSource } from './pictures';

// The mock-up is made of elements, so that they can be picked and dragged. Their measures are those of the exported sheet, scaled down.

const ruler = el('canvas').getContext('2d')!;
ruler.textBaseline = 'middle';

const px = (value: number) => `${Number(value.toFixed(3))}px`;

function setProperties(element: HTMLElement, properties: Record<string, string>) {
  for (const [name, value] of Object.entries(properties)) element.style.setProperty(name, value);
}

/** Gives the mock-up its sizes and grounds. */
export function updateFormatPreview(mockup: HTMLElement, cover: Cover, sheet: Sheet) {
  const { face, spine, height, total } = previewSizes(sheet.metrics);
  setProperties(mockup, {
    '--cover-face-w': px(face),
    '--cover-spine-w': px(spine),
    '--cover-preview-h': px(height),
    '--cover-total-w': px(total),
    '--cover-spine-offset': px(-face),
    '--cover-front-offset': px(-face - spine),
    '--front-bg': cover.bgColor,
    '--back-bg': cover.backColor,
  });
  mockup.classList.toggle('has-cover-image', !!cover.image);
}

const picture = () => byId('coverImageLayer')!.querySelector('img')!;
let shownImage = '';

/** The natural size of the picture on the stage; null while there is none or it is still loading. */
export function pictureSize(): Size | null {
  const { complete, naturalWidth: width, naturalHeight: height } = picture();
  return shownImage && complete && width ? { width, height } : null;
}

/** Lays the picture where the export has it, without the bleed. `whenLoaded` asks for another go once its size is known. */
export function applyPictureVisual(cover: Cover, sheet: Sheet, whenLoaded: () => void) {
  const image = picture();
  if (cover.image !== shownImage) {
    shownImage = cover.image;
    image.onload = whenLoaded;
    if (shownImage) setSource(image, shownImage);
    else image.removeAttribute('src');
  }
  const size = pictureSize();
  const layer = image.parentElement!;
  layer.hidden = !size;
  if (!size) return;
  const { total, height } = previewSizes(sheet.metrics);
  const bleed = sheet.trim.x / sheet.scale;
  const { source, target } = placePicture(cover, size, { width: total + 2 * bleed, height: height + 2 * bleed });
  setProperties(layer, {
    '--cover-slice-image-w': px(target.width),
    '--cover-slice-image-h': px(target.height),
    '--cover-slice-back-x': px(target.x - bleed),
    '--cover-slice-y': px(target.y - bleed),
    '--cover-image-scale': String(size.width / source.width),
    opacity: String(pictureAlpha(cover)),
  });
}

/** All that changes while something is dragged. */
export function moveTo(element: HTMLElement, { x, y }: { x: number; y: number }) {
  element.style.left = `${x}%`;
  element.style.top = `${y}%`;
}

function place(element: HTMLElement, item: CoverLayer | CoverOrnament, level: number, rotate = item.rotate) {
  const zone = byId('coverMockup')!.querySelector(`[data-cover-zone="${item.zone}"]`)!;
  if (element.parentElement !== zone) zone.append(element);
  moveTo(element, item);
  element.style.color = item.color;
  element.style.transform = `translate(-50%, -50%)${rotate ? ` rotate(${rotate}deg)` : ''}`;
  element.style.zIndex = String(level + (item.z ?? 0));
  element.classList.toggle('is-hidden', !item.visible);
  element.classList.toggle('is-locked', !!item.locked);
}

/** The ruler has to hold the lettering's font. */
function showLettering(element: HTMLElement, { lines, lineCount, width, size, weight, family, align }: Lettering, { scale }: Sheet) {
  // A line box centres the font's whole height, a canvas its em square.
  const { fontBoundingBoxAscent: above, fontBoundingBoxDescent: below } = ruler.measureText('');
  Object.assign(element.style, {
    width: px(width / scale),
    height: px((lineCount * lineHeight * size) / scale),
    fontSize: px(size / scale),
    fontWeight: weight,
    fontFamily: family,
    textAlign: align,
    alignItems: { left: 'start', center: 'center', right: 'end' }[align],
  });
  const spans = lines.flatMap((line, index) => {
    // An empty line between paragraphs is as high as any other.
    const span = el('span', {}, line || '\u00a0');
    Object.assign(span.style, {
      translate: `0 ${px((below - above) / 2 / scale)}`,
      scale: `${Math.min(1, width / ruler.measureText(line).width)} 1`,
      transformOrigin: align,
    });
    return index ? [' ', span] : span;
  });
  fill(element, ...spans);
}

/** Shows an ISBN as its barcode, or nothing when it is not valid; tells which. */
export function showBarcode(element: HTMLElement, isbn: string): boolean {
  const svg = barcodeSvg(isbn);
  fill(element, svg && new DOMParser().parseFromString(svg, 'image/svg+xml').documentElement);
  return !!svg;
}

/** Brings the element of a text layer up to date. */
export function applyElementVisual(element: HTMLElement, cover: Cover, name: CoverLayerName, sheet: Sheet) {
  const layer = cover.elements[name];
  const isBarcode = name === 'isbn' && showBarcode(element, cover.isbn);
  place(element, layer, 10, isBarcode ? 0 : layer.rotate);
  element.classList.toggle('is-readable', !!layer.readable && !isBarcode);
  if (isBarcode) {
    const perMillimetre = sheet.metrics.dpi / 25.4 / sheet.scale;
    Object.assign(element.style, { width: px(barcodeSize.width * perMillimetre), height: px(barcodeSize.height * perMillimetre) });
    return;
  }
  const lettering = setLayer(ruler, cover, name, sheet);
  // Only the stage says why there is no barcode.
  if (name === 'isbn') lettering.lines = [cover.isbn ? 'ISBN ungültig – bitte prüfen' : 'ISBN eingeben'];
  showLettering(element, lettering, sheet);
}

export function applyOrnamentVisual(element: HTMLElement, ornament: CoverOrnament, sheet: Sheet) {
  place(element, ornament, 20);
  showLettering(element, setOrnament(ruler, ornament, sheet), sheet);
}
