import { type Cover, completeCover, copyOf } from '../design/record';
import type { CoverProject } from '../published';

/** What the volumes of a series share. Their texts, their length and their spine are not among it. */
const STYLE_FIELDS = [
  'font',
  'titleColor',
  'accentColor',
  'bgColor',
  'backColor',
  'titleSize',
  'titlePosition',
  'textAlign',
  'genre',
  'templateId',
  'imageOpacity',
  'imagePosition',
  'imageZoom',
  'imageOffsetX',
  'imageOffsetY',
  'imageFit',
  'imageCrop',
  'formatPreset',
  'trimWidth',
  'trimHeight',
  'paperThickness',
  'bleed',
  'dpi',
  'backTagline',
] as const;

const kept = [...STYLE_FIELDS, 'elements', 'ornaments', 'image'] as const;

export type Style = Partial<Pick<CoverProject, (typeof kept)[number]>>;

/** A design that all works may take. Its name is unique, whatever its case. */
export interface CoverSeriesStyle {
  id: string;
  name: string;
  style: Style;
  updatedAt: number;
}

export const isNamed = (name: string) => (entry: CoverSeriesStyle) => entry.name.toLowerCase() === name.toLowerCase();

export const makeSeriesStyle = (cover: Cover): Style => copyOf(Object.fromEntries(kept.map(field => [field, cover[field]])));

/** The list with this style in it. One of the same name keeps its id and its place. */
export function withStyleSaved(list: CoverSeriesStyle[], name: string, style: Style, now: number): CoverSeriesStyle[] {
  const index = list.findIndex(isNamed(name));
  const entry = { id: list[index]?.id ?? `series_${now.toString(36)}`, name, style, updatedAt: now };
  return index < 0 ? [...list, entry] : list.with(index, entry);
}

/** A book's cover in the design of a series. It keeps its own genre, and its picture unless that is asked for too. */
export function inSeriesStyle(cover: Cover, { name, style }: CoverSeriesStyle, withImage: boolean): Cover {
  const isTaken = (field: keyof Style) =>
    field === 'image' ? withImage && typeof style.image === 'string' : field !== 'genre' && style[field] != null;
  const taken = Object.fromEntries(kept.filter(isTaken).map(field => [field, style[field]]));
  return completeCover({ ...cover, ...taken, series: name, defaultCoverDismissed: true });
}
