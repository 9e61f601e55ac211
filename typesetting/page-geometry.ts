import { type PageFormat, type PageMargins, sizes } from '../frame/published';
import type { BookLayoutSettings } from './published';

// Where things stand on a page, in millimetres. Sheet, page view and print all ask here.

export interface PageSize {
  width: number;
  height: number;
}

/** The page's width and height; a format that is not known counts as a5. */
export function pageSize(format: string | undefined, orientation: string | undefined): PageSize {
  const [width, height] = sizes[format && Object.hasOwn(sizes, format) ? (format as PageFormat) : 'a5'];
  return orientation === 'landscape' ? { width: height, height: width } : { width, height };
}

export interface PageSides {
  side: 'left' | 'right';
  left: number;
  right: number;
}

/** A page's side and its left and right margin. Physical pages count from 1; odd ones lie on the right. */
export function pageSides(
  layout: Pick<BookLayoutSettings, 'mirrored' | 'insideMm' | 'outsideMm' | 'gutterMm'>,
  margins: Pick<PageMargins, 'left' | 'right'>,
  physicalPage: number,
): PageSides {
  const side = physicalPage % 2 ? 'right' : 'left';
  if (!layout.mirrored) return { side, left: margins.left, right: margins.right };
  const inside = layout.insideMm + layout.gutterMm;
  return side === 'right' ? { side, left: inside, right: layout.outsideMm } : { side, left: layout.outsideMm, right: inside };
}

const pixelsPerMillimetre = 96 / 25.4;
const mostLines = 600;

/**
 * Where pages of running text will roughly end: the distance between two page lines in pixels, and how many there are.
 * None at the very end of the text, and none at all where they would be too many to help.
 */
export function pageLines(textHeight: number, pageHeight: number, margins: Pick<PageMargins, 'top' | 'bottom'>) {
  const step = Math.max(30, pageHeight - margins.top - margins.bottom) * pixelsPerMillimetre;
  const count = Math.max(0, Math.floor((textHeight - 1) / step));
  return { step, count: count > mostLines ? 0 : count };
}

/** Why a book can't be set with these values on a page of this width; null when it can. */
export function layoutRefusal(layout: BookLayoutSettings, pageWidth: number): string | null {
  const isWithin = (value: number, least: number, most: number) => value >= least && value <= most;
  for (const name of ['insideMm', 'outsideMm'] as const) {
    if (!isWithin(layout[name], 8, 45)) return `Bitte ${name} zwischen 8 und 45 mm angeben.`;
  }
  if (!isWithin(layout.gutterMm, 0, 20)) return 'Bundsteg muss zwischen 0 und 20 mm liegen.';
  if (!Number.isInteger(layout.numberStart) || !isWithin(layout.numberStart, 1, 99999)) return 'Ungültiger Beginn der Seitennummerierung.';
  const isTooNarrow = layout.mirrored && layout.insideMm + layout.outsideMm + layout.gutterMm > pageWidth - 35;
  return isTooNarrow ? 'Die gewählten Ränder lassen weniger als 35 mm Textbreite. Bitte Ränder oder Bundsteg verkleinern.' : null;
}

/** The inner margin that print services ask for: the thicker the book, the more of a page vanishes in its binding. */
export function calculateGutter(pages: number): number {
  if (pages <= 150) return 16;
  if (pages <= 300) return 19;
  return pages <= 500 ? 22 : 25;
}
