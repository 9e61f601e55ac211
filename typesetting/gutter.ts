import { calculateGutter } from './page-geometry';

/** Lays the whole book out with the inner margin that its thickness asks for. Rejects when the pages can't be laid out. */
export async function layOutWithGutter() {
  for (let isFirst = true; ; isFirst = false) {
    await window.prepareTintenkatePagesForExport?.();
    const gutter = calculateGutter(window.bookPageCount?.() ?? 1);
    const before = window.getPageMargins?.().left ?? gutter;
    // A wider margin makes more pages, which may ask for a wider one still. Only an estimate can have been too wide.
    if (gutter === before || (gutter < before && !isFirst)) return;
    window.applyPageMargins?.({ left: gutter });
  }
}
