import { formatMetrics, sheetOf } from '../drawing/geometry';
import { boxOf, type Measuring } from '../drawing/lettering';
import { lightBehind } from '../drawing/light';
import type { CoverLayer } from '../published';
import { contrast, contrastOfLight, luminance, readable, readableOn } from './contrast';
import { layerNames } from './defaults';
import type { Cover } from './record';

type Look = Pick<CoverLayer, 'color' | 'readable'>;

/** With a contrast below this not even large type is easy to read. */
const faint = 3;
/** And below this hardly any. */
export const lost = 2.4;

/** The contrast of type where its ground is worst, but for this share of it. So much of the ground's light comes `through` a shadow. */
export function clarity({ color, readable: hasShadow }: Look, ground: number[], spots: number, through = 0.6): number {
  const type = luminance(color);
  const contrasts = Float64Array.from(ground, light => contrastOfLight(type, hasShadow ? through * light : light));
  return contrasts.sort()[Math.floor(ground.length * spots)] ?? Number.NaN;
}

/** Gives a text the look again that it had before a ground on which it couldn't be read. */
export function takeUsualLook(layer: CoverLayer) {
  const { color, readable } = layer._usual ?? layer;
  Object.assign(layer, { color, readable });
  delete layer._usual;
}

/** A template gives the title and the spine one colour, and "Titelfarbe" changes only the title's. */
const isTitleColoured = ({ elements: { spineTitle, spineAuthor }, titleColor }: Cover) =>
  [spineTitle, spineAuthor].every(layer => layer._customColor || (layer._usual ?? layer).color !== titleColor);

function clearerLook(cover: Cover, layer: CoverLayer, usual: Look, clarityOf: (look: Look) => number): Look {
  if (!cover.image) {
    const own = layer.zone === 'spine' ? [cover.titleColor] : [];
    return { color: readableOn(layer.zone === 'back' ? cover.backColor : cover.bgColor, ...own), readable: false };
  }
  const isLight = contrast(usual.color, '#000000') > contrast(usual.color, '#ffffff');
  const hasShadow = !layer._customReadable || usual.readable;
  const looks = [
    { color: isLight ? usual.color : '#ffffff', readable: hasShadow },
    { color: '#ffffff', readable: hasShadow },
    { color: isLight ? '#241d18' : usual.color, readable: false },
  ];
  return looks.find(look => clarityOf(look) >= readable) ?? looks.toSorted((a, b) => clarityOf(b) - clarityOf(a))[0]!;
}

/**
 * Gives each text that can't be read on what lies behind it a clearer colour or a shadow, and its own look back where that can be read
 * again. What the author has coloured stays. On a new ground small type has to be clear; on a finished cover only what is lost changes.
 */
export function keepReadable(context: Measuring, cover: Cover, isNewGround = false) {
  const behind = lightBehind(cover);
  if (!behind) return;
  const sheet = sheetOf(formatMetrics(cover, 72));
  for (const name of layerNames) {
    const layer = cover.elements[name];
    if (layer._customColor) delete layer._usual;
    const box = layer.visible && !layer._customColor && name !== 'isbn' && boxOf(context, cover, name, sheet);
    if (!box) continue;
    const ground = behind(layer.zone, box);
    // Bold type has a strong shadow. The title's large letters can be read as long as most of them stand out.
    const through = name === 'title' || name === 'spineTitle' ? 0.3 : undefined;
    const clarityOf = (look: Look) => clarity(look, ground, name === 'title' ? 0.4 : 0.07, through);
    const { color, readable: hasShadow } = layer._usual ?? layer;
    const usual = { color: name === 'title' ? cover.titleColor : color, readable: hasShadow };
    const needed = name !== 'title' && !cover.image ? readable : faint;
    const least = isNewGround || layer._usual ? needed : lost;
    const isLost = clarityOf(usual) < least && !(name === 'title' && isTitleColoured(cover));
    Object.assign(layer, usual);
    delete layer._usual;
    if (isLost) Object.assign(layer, clearerLook(cover, layer, usual, clarityOf), { _usual: usual });
  }
}
