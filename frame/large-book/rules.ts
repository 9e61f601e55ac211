import type { BlockRow } from '../published';

// Both stages work through style rules alone: the editor watches its own elements, and whatever is written on them could end up in the
// saved text. Neither moves a line. `content-visibility` is of no use here: the browser would watch every block in every frame, which
// makes scrolling several times dearer, and it would set the whole book anew for the next click into the text.

export const stage1Class = 'tintenkate-largebook-pilot-active';
export const stage2Class = 'tintenkate-largebook-stage2-active';
/** Views in which both stages stand back. */
export const otherViews = ['page-preview-mode', 'zen-live-mode', 'tintenkate-chapter-mode'];
export const mostBlocks = 12_000;

const root = '#pagesStack .ProseMirror';
const reading = `body.${stage1Class}.continuous-writing-mode:not(.${otherViews.join(',.')})`;

/**
 * For writing, each block is a layer of its own. After every step of the wheel the browser asks all those layers what lies under the
 * pointer; blocks without one it passes over by their place. Lists and quotations keep theirs, since a picture in them may be placed by it.
 */
export const baseRules = `@media screen { ${reading} ${root} > :is(p,h1,h2,h3,h4,h5,h6,pre) { position: static; } }`;

/** The blocks that stay rendered: from the index `start` up to, not including, `end`. */
export interface ReadingWindow {
  start: number;
  end: number;
}

/** The rule that lets nothing of the sheet be drawn above and below the window's blocks. `zoom` is the sheet's; rows are measured under it. */
export function windowRule({ start, end }: ReadingWindow, rows: readonly BlockRow[], zoom: number): string {
  const edge = (onScreen: number) => `${Math.round(onScreen / zoom)}px`;
  const top = start > 0 ? edge(rows[start]!.top) : '0';
  const bottom = end < rows.length ? `calc(100% - ${edge(rows[end]!.top)})` : '0';
  return `@media screen { ${reading}.${stage2Class} ${root} { clip-path: inset(${top} -100vw ${bottom}); } }`;
}

function firstRow(rows: readonly BlockRow[], qualifies: (row: BlockRow) => boolean): number {
  let [low, high] = [0, rows.length];
  while (low < high) {
    const middle = (low + high) >> 1;
    if (qualifies(rows[middle]!)) high = middle;
    else low = middle + 1;
  }
  return low;
}

const firstBottomAtLeast = (rows: readonly BlockRow[], limit: number) => firstRow(rows, row => row.bottom >= limit);
const firstTopAbove = (rows: readonly BlockRow[], limit: number) => firstRow(rows, row => row.top > limit);

/** The blocks within three screens of the visible band. */
export function windowAround(rows: readonly BlockRow[], { top, bottom }: BlockRow): ReadingWindow {
  const buffer = Math.max(900, 3 * (bottom - top));
  const start = Math.max(0, firstBottomAtLeast(rows, top - buffer) - 12);
  const end = Math.min(rows.length, firstTopAbove(rows, bottom + buffer) + 12);
  if (end - start >= 90) return { start, end };
  const middle = (start + end) >> 1;
  return { start: Math.max(0, middle - 60), end: Math.min(rows.length, middle + 60) };
}

/** Whether the window still reaches a screen beyond the band on both sides. Moving it has the sheet painted anew. */
export function stillCovers({ start, end }: ReadingWindow, rows: readonly BlockRow[], { top, bottom }: BlockRow): boolean {
  const screen = bottom - top;
  return start <= firstBottomAtLeast(rows, top - screen) && end >= firstTopAbove(rows, bottom + screen);
}
