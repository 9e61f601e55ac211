import { calculatedSpine } from '../drawing/geometry';
import { ruler } from '../drawing/lettering';
import { titleHeights } from './defaults';
import { formats } from './formats';
import { keepReadable } from './readable';
import type { Cover } from './record';

/** Takes a value of the form into the cover, with what follows from it. */
export function inputChanged(cover: Cover, field: keyof Cover, value: string | number | boolean) {
  const fontBefore = cover.font;
  Object.assign(cover, { [field]: value });
  const format = formats.get(cover.formatPreset);
  if (field === 'formatPreset' && format) Object.assign(cover, { trimWidth: format.w, trimHeight: format.h });
  if (field === 'trimWidth' || field === 'trimHeight') cover.formatPreset = 'custom';
  // In both directions: typing by hand begins with the width that the field has shown until then.
  if (field === 'manualSpine') cover.spineWidth = Number(calculatedSpine({ ...cover, manualSpine: false }).toFixed(2));
  if (field === 'titleSize') cover.elements.title._chosenSize = true;
  if (field === 'bgColor' || field === 'backColor') keepReadable(ruler(), cover, true);
  if (field === 'titlePosition') cover.elements.title.y = titleHeights[cover.titlePosition];
  if (field === 'textAlign') cover.elements.title.align = cover.textAlign;
  // Every layer names a font; only one that differs from the cover's is the layer's own choice.
  for (const layer of Object.values(cover.elements)) if (layer.font === fontBefore) layer.font = cover.font;
}
