import type { PageMargins } from '../frame/published';
import { byId } from '../lib/ui/dom';
import { pageSides } from './page-geometry';
import { readBookLayout, saveBookLayout } from './records';

// Pages that face each other take their sides from the record of their work, all others from the margins that all works share.

type Sides = Pick<PageMargins, 'left' | 'right'>;

/** The least that the form for the margins takes. */
const leastInside = 8;

/** The margins of a right-hand page; null while the pages of the active work don't face each other. */
export function facingSides(): Sides | null {
  const layout = readBookLayout();
  if (!layout.mirrored) return null;
  const { left, right } = pageSides(layout, { left: 0, right: 0 }, 1);
  return { left, right };
}

/** Gives facing pages these sides. The part of the inner one that is kept for the binding stays, where there is room for it. */
export function saveFacingSides({ left, right }: Partial<Sides>) {
  const layout = readBookLayout();
  if (!layout.mirrored) return;
  const inner = left ?? layout.insideMm + layout.gutterMm;
  const gutterMm = inner - layout.gutterMm >= leastInside ? layout.gutterMm : 0;
  saveBookLayout({ insideMm: inner - gutterMm, gutterMm, outsideMm: right ?? layout.outsideMm });
}

/** Lays facing pages side by side, and gives the writing sheet the width of their lines. */
export function drawFacingPages() {
  const { mirrored } = readBookLayout();
  for (const id of ['pagesStack', 'pagePreviewStack']) byId(id)?.classList.toggle('facing-pages', mirrored);
  const { left, right } = window.getPageMargins?.() ?? {};
  const drawn = byId('pagesStack')?.style;
  const isDrawn =
    drawn?.getPropertyValue('--page-margin-left') === `${left}mm` && drawn.getPropertyValue('--page-margin-right') === `${right}mm`;
  // It measures the sheet, which takes its time in the moment in which a book opens.
  if (!isDrawn) window.applyPageMargins?.({}, false);
}
