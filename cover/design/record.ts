import { isObject } from '../../lib/store/work-record';
import { ruler } from '../drawing/lettering';
import type { CoverLayer, CoverLayerName, CoverOrnament, CoverProject } from '../published';
import { arrangeTexts } from './arrange';
import { defaults, ELEMENT_DEFAULTS, isPicture, layerNames } from './defaults';

/** A record that has all its layers, and in each field what belongs there. `completeCover` makes one. */
export interface Cover extends CoverProject {
  elements: Record<CoverLayerName, CoverLayer>;
}

export const DEFAULT_COVER_IMAGE = 'images/cover.png';
export const STANDARD_ID = 'standard-cover';

/** The layers that wear the title's colour. */
export const titleLayers = ['title', 'spineTitle', 'spineAuthor'] as const;

const aligns = ['left', 'center', 'right'];
/** The fields that allow only some texts. */
const choices = new Map([
  ['zone', ['front', 'spine', 'back']],
  ['align', aligns],
  ['textAlign', aligns],
  ['titlePosition', ['top', 'center', 'bottom']],
  ['imagePosition', ['center', 'top', 'bottom', 'left', 'right']],
  ['imageFit', ['fill', 'fit']],
]);
const isColour = (text: string) => /^(#[0-9a-f]{3,8}|[a-z]+|(rgb|hsl)a?\([\d\s.,%/]+\))$/i.test(text);

function numberOr(value: unknown, usual: number): number {
  const number = typeof value === 'string' && value.trim() ? Number(value) : value;
  return typeof number === 'number' && Number.isFinite(number) ? number : usual;
}

/** The value, if it is of the same kind as the field's usual one and does no harm in a style or an address. */
function fieldOr(field: string, value: unknown, usual: unknown): unknown {
  if (typeof usual === 'number') return numberOr(value, usual);
  if (typeof usual === 'boolean') return typeof value === 'boolean' ? value : usual;
  if (typeof value !== 'string' && typeof value !== 'number') return usual;
  const text = String(value);
  if (field === 'image') return isPicture(text) ? text : '';
  const isAllowed = /color$/i.test(field) ? isColour(text) : (choices.get(field)?.includes(text) ?? true);
  return isAllowed ? text : usual;
}

/** The usual values with the stored ones over them. Fields that only the stored record has travel on. */
function overlay<T extends object>(usual: T, stored: unknown): T {
  const given = isObject(stored) ? stored : {};
  const result: Record<string, unknown> = { ...usual, ...given };
  for (const [field, value] of Object.entries(usual)) result[field] = fieldOr(field, given[field], value);
  for (const field of ['z', 'rotate']) if (field in result) result[field] = numberOr(result[field], 0);
  return result as T;
}

function ensureElements(stored: unknown): Cover['elements'] {
  const given = isObject(stored) ? stored : {};
  const layers = layerNames.map(name => {
    const layer = overlay(ELEMENT_DEFAULTS[name], given[name]);
    const { color, _usual } = layer;
    return [name, _usual ? { ...layer, _usual: overlay({ color, readable: false }, _usual) } : layer];
  });
  return Object.fromEntries(layers);
}

/** Far more than any cover has; every one of them is drawn and listed. */
const mostOrnaments = 300;

function ensureOrnaments(stored: unknown, color: string): CoverOrnament[] {
  const taken = new Set<string>();
  const ornaments = (Array.isArray(stored) ? stored : []).filter(isObject).slice(0, mostOrnaments);
  return ornaments.map((given, index) => {
    const id = `orn-${Date.now()}-${index}`;
    const usual: CoverOrnament = { id, type: 'divider-diamond', zone: 'front', x: 50, y: 50, size: 28, color, rotate: 0, visible: true };
    const ornament = overlay(usual, given);
    if (!ornament.id || taken.has(ornament.id)) ornament.id = id;
    taken.add(ornament.id);
    return ornament;
  });
}

/** Makes a cover of whatever a store, a file or a caller holds. What is missing or unusable takes its usual value. */
export function completeCover(stored: unknown): Cover {
  const given = isObject(stored) ? copyOf(stored) : {};
  const fields = overlay(defaults, given);
  const cover = { ...fields, elements: ensureElements(given.elements), ornaments: ensureOrnaments(given.ornaments, fields.accentColor) };
  followTitle(cover);
  arrangeTexts(ruler(), cover);
  return cover;
}

/** A deep copy that shares the picture's text of many megabytes instead of copying it. */
export function copyOf<T extends { image?: unknown }>(record: T): T {
  return { ...structuredClone({ ...record, image: '' }), image: record.image };
}

/** The front's title takes size and colour from the design until they are set for the layer itself. */
export function followTitle({ elements: { title }, titleSize, titleColor }: Cover) {
  if (!title._customSize) title.size = titleSize;
  if (!title._customColor) title.color = titleColor;
}

/** Text layers and ornaments alike. */
export const itemsOf = (cover: Cover) => [...Object.values(cover.elements), ...cover.ornaments];

export function setAllTextLayersVisible(cover: Cover, visible: boolean) {
  for (const item of itemsOf(cover)) item.visible = visible;
}

/** The program's own cover has its lettering in the picture, so nothing is shown over it. */
export function activateStandardCover(cover: Cover) {
  Object.assign(cover, {
    image: DEFAULT_COVER_IMAGE,
    imageOpacity: 100,
    imagePosition: 'center',
    templateId: STANDARD_ID,
    defaultCoverDismissed: false,
  } satisfies Partial<Cover>);
  setAllTextLayersVisible(cover, false);
}

export function leaveStandardCover(cover: Cover) {
  cover.defaultCoverDismissed = true;
  if (cover.templateId === STANDARD_ID) cover.templateId = '';
}

/** The cover that a work opens with: its stored one, or the standard cover as long as it has never left that. */
export function openedCover(stored: unknown, workTitle: string): Cover {
  const cover = completeCover(stored);
  cover.title ||= workTitle;
  if (cover.image && cover.image !== DEFAULT_COVER_IMAGE) leaveStandardCover(cover);
  if (!cover.defaultCoverDismissed) activateStandardCover(cover);
  return cover;
}
