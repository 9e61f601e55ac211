import type { Cover } from '../design/record';
import type { CoverLayer, CoverLayerName, CoverOrnament } from '../published';

/** One thing on the cover, by a name that outlasts undo and redo. */
export type Item = { layer: CoverLayerName; ornament?: undefined } | { ornament: string; layer?: undefined };

let selected: Item | null = null;
let onSelect = () => {};

export const selection = () => selected;

export const isSelected = ({ layer, ornament }: Item) => !!selected && selected.layer === layer && selected.ornament === ornament;

/** Has one listener told of every other selection. */
export function watchSelection(listener: () => void) {
  onSelect = listener;
}

export function select(item: Item | null) {
  if (item ? isSelected(item) : !selected) return;
  selected = item;
  onSelect();
}

/** Undefined for an ornament that is gone. */
export function find(cover: Cover, item: Item | null): CoverLayer | CoverOrnament | undefined {
  return item?.layer ? cover.elements[item.layer] : cover.ornaments.find(({ id }) => id === item?.ornament);
}

/** An ornament goes; a text layer is only hidden, since every cover has all twelve. */
export function remove(cover: Cover, item: Item) {
  if (item.layer) cover.elements[item.layer].visible = false;
  else cover.ornaments = cover.ornaments.filter(({ id }) => id !== item.ornament);
  if (isSelected(item)) select(null);
}
