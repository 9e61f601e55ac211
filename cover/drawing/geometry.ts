import { germanNumber } from '../../lib/text';
import { formats } from '../design/formats';
import type { CoverProject, CoverZone } from '../published';

/** A sheet's measures in millimetres: `w` and `h` of one face, the totals with bleed. */
export interface CoverMetrics {
  w: number;
  h: number;
  spine: number;
  bleed: number;
  dpi: number;
  totalW: number;
  totalH: number;
  /** The totals in pixels, each rounded as a whole. */
  pxW: number;
  pxH: number;
}

export interface Size {
  width: number;
  height: number;
}

export interface Box extends Size {
  x: number;
  y: number;
}

/** A sheet in the pixels that it is drawn with. The zones are what is left after trimming. */
export interface Sheet extends Size {
  metrics: CoverMetrics;
  zones: Record<CoverZone, Box>;
  /** All three zones together. */
  trim: Box;
  /** Its pixels for one of the preview, in which type sizes are given. */
  scale: number;
}

/** Boxes may touch by so many millimetres: letters rarely fill theirs. */
const touching = 0.5;

/** Whether two texts on one face lie over one another. */
export const overlap = (a: Box, b: Box) =>
  Math.min(a.x + a.width, b.x + b.width) - Math.max(a.x, b.x) > touching &&
  Math.min(a.y + a.height, b.y + b.height) - Math.max(a.y, b.y) > touching;

export const clamp = (value: number, low: number, high: number) => Math.min(high, Math.max(low, value));

/** A leaf carries two pages. */
export function calculatedSpine({ manualSpine, spineWidth, pageCount, paperThickness }: CoverProject): number {
  return manualSpine ? Math.max(0, spineWidth) : (Math.max(0, pageCount) / 2) * Math.max(0, paperThickness);
}

const pixels = (millimetres: number, dpi: number) => Math.round((millimetres * dpi) / 25.4);

/** The measures of a cover, brought into the range in which it can be drawn. */
export function formatMetrics(cover: CoverProject, dpi = Math.max(72, cover.dpi)): CoverMetrics {
  const w = Math.max(1, cover.trimWidth);
  const h = Math.max(1, cover.trimHeight);
  const spine = calculatedSpine(cover);
  const bleed = Math.max(0, cover.bleed);
  const totalW = 2 * w + spine + 2 * bleed;
  const totalH = h + 2 * bleed;
  return { w, h, spine, bleed, dpi, totalW, totalH, pxW: pixels(totalW, dpi), pxH: pixels(totalH, dpi) };
}

/** 0,96 and 1.024. */
export const mmText = (value: number) => value.toLocaleString('de-DE', { maximumFractionDigits: 2 });

/** The format's name and the lines below it. */
export function formatSummary(cover: CoverProject): { label: string; lines: string[] } {
  const { w, h, spine, bleed, dpi, totalW, totalH, pxW, pxH } = formatMetrics(cover);
  return {
    label: formats.get(cover.formatPreset)?.label ?? 'Benutzerdefiniert',
    lines: [
      `Vorder-/Rückseite: ${mmText(w)} × ${mmText(h)} mm`,
      `Buchrücken: ${mmText(spine)} mm`,
      `Gesamt inkl. ${mmText(bleed)} mm Beschnitt: ${mmText(totalW)} × ${mmText(totalH)} mm`,
      `PNG bei ${dpi} dpi: ${germanNumber(pxW)} × ${germanNumber(pxH)} px`,
    ],
  };
}

/** The mock-up in its own pixels: 460 high, unless that made it wider than 880. A thin spine stays wide enough to be seen. */
export function previewSizes({ w, h, spine: millimetres }: CoverMetrics) {
  const perMillimetre = Math.min(460 / h, 880 / (2 * w + millimetres));
  const face = w * perMillimetre;
  const spine = Math.max(millimetres * perMillimetre, millimetres > 0 ? 8 : 2);
  const tenths = (value: number) => Math.max(0.1, Number(value.toFixed(1)));
  return { face: tenths(face), spine: tenths(spine), height: tenths(h * perMillimetre), total: tenths(2 * face + spine) };
}

/** Every piece is rounded by itself, so that the zones meet on whole pixels. The sheet may be a pixel smaller than `pxW` and `pxH`. */
export function sheetOf(metrics: CoverMetrics): Sheet {
  const [bleed, face, height] = [metrics.bleed, metrics.w, metrics.h].map(length => pixels(length, metrics.dpi)) as [
    number,
    number,
    number,
  ];
  const spine = Math.max(1, pixels(metrics.spine, metrics.dpi));
  const box = (x: number, width: number) => ({ x: bleed + x, y: bleed, width, height });
  return {
    metrics,
    width: 2 * face + spine + 2 * bleed,
    height: height + 2 * bleed,
    zones: { back: box(0, face), spine: box(face, spine), front: box(face + spine, face) },
    trim: box(0, 2 * face + spine),
    scale: face / previewSizes(metrics).face,
  };
}

/** Which part of the picture is shown, and where on a sheet of this size, bleed included. */
export function placePicture(cover: CoverProject, picture: Size, sheet: Size): { source: Box; target: Box } {
  const centred = (width: number, height: number, on: Size, right = 0, down = 0) => ({
    x: (on.width - width) / 2 + (right / 100) * on.width,
    y: (on.height - height) / 2 + (down / 100) * on.height,
    width,
    height,
  });
  const crop = Math.max(1, cover.imageCrop);
  const source = centred(picture.width / crop, picture.height / crop, picture);
  const fitting = (cover.imageFit === 'fit' ? Math.min : Math.max)(sheet.width / source.width, sheet.height / source.height);
  const scale = fitting * Math.max(1, cover.imageZoom / 100);
  return { source, target: centred(source.width * scale, source.height * scale, sheet, cover.imageOffsetX, cover.imageOffsetY) };
}

export const pictureAlpha = (cover: CoverProject) => clamp((cover.imageOpacity || 100) / 100, 0, 1);

/** An offset of the picture as the record keeps it. */
export const pictureOffset = (percent: number) => clamp(Math.round(percent * 10) / 10, -50, 50) || 0;

/** The offsets that lay the edge of the picture that `imagePosition` names on the same edge of the sheet. */
export function offsetsToEdge(cover: CoverProject, picture: Size): Pick<CoverProject, 'imageOffsetX' | 'imageOffsetY'> {
  const sheet = sheetOf(formatMetrics(cover));
  const { target } = placePicture(cover, picture, sheet);
  const [right, down] = ({ center: [0, 0], left: [1, 0], right: [-1, 0], top: [0, 1], bottom: [0, -1] } as const)[cover.imagePosition];
  // Rather a hair short of the edge than beyond it, where the ground would show.
  const halfOverhang = (side: keyof Size) => Math.trunc(500 * (target[side] / sheet[side] - 1)) / 10;
  return { imageOffsetX: pictureOffset(right * halfOverhang('width')), imageOffsetY: pictureOffset(down * halfOverhang('height')) };
}
