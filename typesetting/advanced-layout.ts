import type { PageMargins } from '../frame/published';
import { readJson, writeJson } from '../lib/store/key-value';
import { studioKeys } from '../lib/store/stored-keys';
import { isObject } from '../lib/store/work-record';

/** The tab „Seitenlayout“ as it was last applied, the same for all works. */
export interface AdvancedLayoutSettings extends PageMargins {
  indentMm: number;
  /** Points. */
  spaceBefore: number;
  spaceAfter: number;
  hyphen: boolean;
  facing: boolean;
  widows: boolean;
}

/** Nothing when there is no record, or none that can be read. */
export function storedAdvancedLayout(): Partial<AdvancedLayoutSettings> {
  const read = readJson(studioKeys.advancedLayout.name, isObject);
  return read.state === 'found' ? read.value : {};
}

/** Stores some values beside the others. What the store refuses holds until the next start. */
export function storeAdvancedLayout(values: Partial<AdvancedLayoutSettings>) {
  writeJson(studioKeys.advancedLayout.name, { ...storedAdvancedLayout(), ...values });
}

/** Sets the space before and after every paragraph, in points from 0 to 72. */
export function applyDefaultParagraphSpacingV58(before: unknown, after: unknown) {
  const points = (value: unknown) => `${Number.isFinite(Number(value)) ? Math.min(72, Math.max(0, Number(value))) : 0}pt`;
  document.documentElement.style.setProperty('--tk-default-space-before', points(before));
  document.documentElement.style.setProperty('--tk-default-space-after', points(after));
}
