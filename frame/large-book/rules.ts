import type { BlockRow } from '../published';

// Both stages work through style rules that name the sheet's blocks by their position, from 1: the editor watches its own elements,
// and whatever is written on them could end up in the saved text.

export const stage1Class = 'tintenkate-largebook-pilot-active';
export const stage2Class = 'tintenkate-largebook-stage2-active';
/** Views in which both stages stand back. */
export const otherViews = ['page-preview-mode', 'zen-live-mode', 'tintenkate-chapter-mode'];
export const mostBlocks = 12_000;

export const textBlock = ':is(p,h1,h2,h3,h4,h5,h6,blockquote,pre,ul,ol)';
const root = '#pagesStack .ProseMirror';
const writing = `body.${stage1Class}.continuous-writing-mode`;
const reading = `${writing}:not(.${otherViews.join(',.')})`;
const hiding = `${reading}.${stage2Class}`;

/** Skipping clips a block at its edges, which an initial or a slanted letter may reach over. */
export const baseRules = `
${reading} ${root} > ${textBlock} { content-visibility: auto; contain-intrinsic-size: auto 3em; overflow-clip-margin: 2em; }
${hiding} ${root} > ${textBlock} { content-visibility: hidden !important; }
@media print { body.${stage1Class} ${root} > * { content-visibility: visible !important; contain-intrinsic-size: none !important; } }`;

const positionsPerRule = 150;
const longestRules = 360_000;

/** The rules that keep each skipped block as tall as it was measured; 0 stands for no text block. Null when they would be too long. */
export function heightRules(heights: readonly number[]): string | null {
  const positions = new Map<number, number[]>();
  for (const [index, measured] of heights.entries()) {
    if (!(measured > 0 && Number.isFinite(measured))) continue;
    const height = Math.max(4, Math.round(measured / 2) * 2);
    if (!positions.has(height)) positions.set(height, []);
    positions.get(height)!.push(index + 1);
  }
  const [common = 48] = [...positions].sort((a, b) => b[1].length - a[1].length)[0] ?? [];
  const rule = (blocks: string, height: number) => `${writing} ${root} > ${blocks}{contain-intrinsic-size:auto ${height}px!important}`;
  const rules = [rule(textBlock, common)];
  for (const [height, all] of positions) {
    if (height === common) continue;
    for (let start = 0; start < all.length; start += positionsPerRule) {
      const some = all.slice(start, start + positionsPerRule);
      rules.push(rule(from(some[0]!) + upTo(some.at(-1)!) + among(some), height));
    }
  }
  const text = rules.join('\n');
  return text.length > longestRules ? null : text;
}

const from = (position: number) => `:nth-child(n+${position})`;
const upTo = (position: number) => `:nth-child(-n+${position})`;

/** The browser tries every rule on every block. In halves it finds a position in a few steps instead of going through the list. */
function among(positions: readonly number[]): string {
  if (positions.length <= 10) return `:is(${positions.map(position => `:nth-child(${position})`).join()})`;
  const half = positions.length >> 1;
  const [early, late] = [positions.slice(0, half), positions.slice(half)];
  return `:is(${upTo(early.at(-1)!)}${among(early)},${from(late[0]!)}${among(late)})`;
}

/** The blocks that stay rendered: from the index `start` up to, not including, `end`. */
export interface ReadingWindow {
  start: number;
  end: number;
}

/**
 * The rule that renders the window's blocks while all others are hidden. It names these few, because the browser works out the style
 * of every block that a changed rule names.
 */
export function windowRule({ start, end }: ReadingWindow): string {
  return `${hiding} ${root} > ${textBlock}${from(start + 1)}${upTo(end)}{content-visibility:visible!important}`;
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

export const firstBottomAtLeast = (rows: readonly BlockRow[], limit: number) => firstRow(rows, row => row.bottom >= limit);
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

/** Whether the window still reaches a screen beyond the band on both sides. Moving it costs a layout of the sheet. */
export function stillCovers({ start, end }: ReadingWindow, rows: readonly BlockRow[], { top, bottom }: BlockRow): boolean {
  const screen = bottom - top;
  return start <= firstBottomAtLeast(rows, top - screen) && end >= firstTopAbove(rows, bottom + screen);
}
