/**
 * Width and height of every page format in millimetres, upright. The one source of page dimensions for sheet, preview and
 * exports; whoever meets a key that is not listed takes a5.
 */
export const sizes = {
  a4: [210, 297],
  a5: [148, 210],
  a6: [105, 148],
  b5: [176, 250],
  b6: [125, 176],
  '5x8': [127, 203.2],
  '525x8': [133.35, 203.2],
  '55x85': [139.7, 215.9],
  '6x9': [152.4, 228.6],
  '7x10': [177.8, 254],
  '8x10': [203.2, 254],
  '85x11': [215.9, 279.4],
  royal: [156, 234],
  demi: [138, 216],
  german_tb: [125, 190],
  german_gross_tb: [135, 205],
  bformat: [129, 198],
  aformat: [111, 178],
  mass: [107.95, 174.5],
  reclam: [96, 150],
  sq_sm: [150, 150],
  sq_md: [203.2, 203.2],
  sq_lg: [215.9, 215.9],
} as const satisfies Record<string, readonly [width: number, height: number]>;

export type PageFormat = keyof typeof sizes;
export type Orientation = 'portrait' | 'landscape';
