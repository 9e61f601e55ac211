import { fontOf, ornamentFamily, standIns } from './lettering';

/** A canvas doesn't wait for a font that hasn't been used yet. Loads those of the program for the texts and for these ornaments. */
export async function loadCoverFonts(glyphs = '') {
  if (!document.fonts) return;
  const fonts = Object.values(standIns).flatMap(family => [400, 700].map(weight => fontOf({ weight, size: 28, family })));
  const ornaments = glyphs && document.fonts.load(fontOf({ weight: 400, size: 28, family: ornamentFamily }), glyphs);
  await Promise.allSettled([...fonts.map(font => document.fonts.load(font)), ornaments]);
}
