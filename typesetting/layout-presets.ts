import type { PageFormat, PageMargins } from '../frame/published';

/** Margins that a button of the ribbon sets. */
export const marginPresets: Record<string, PageMargins> = {
  normal: { top: 18, bottom: 18, left: 18, right: 16 },
  compact: { top: 12, bottom: 12, left: 12, right: 12 },
  wide: { top: 25, bottom: 25, left: 25, right: 22 },
  book: { top: 18, bottom: 18, left: 24, right: 16 },
};

export interface BookTemplate {
  format: PageFormat;
  margins: PageMargins;
  lineHeight: string;
  indent: boolean;
  hyphens: boolean;
}

/** Whole layouts that a button of the ribbon sets. */
export const bookTemplates: Record<string, BookTemplate> = {
  novel: { format: 'a5', margins: { top: 18, bottom: 18, left: 22, right: 16 }, lineHeight: '1.5', indent: true, hyphens: true },
  kdp: { format: '6x9', margins: { top: 20, bottom: 20, left: 24, right: 18 }, lineHeight: '1.5', indent: true, hyphens: true },
  manuscript: { format: 'a4', margins: { top: 25, bottom: 25, left: 25, right: 25 }, lineHeight: '2', indent: false, hyphens: false },
  nonfiction: { format: 'a5', margins: { top: 16, bottom: 16, left: 18, right: 16 }, lineHeight: '1.25', indent: false, hyphens: true },
};
