/*
 * Connects the inspector's controls with the selected text layer or ornament, in both directions.
 * Edits of one item go through changeSelected, which takes either kind, or changeLayer, which does
 * nothing unless a layer is selected; both write inside live.change. updateInspector leads back
 * from the cover to the controls and disables those that do not fit the selection. As it may run
 * while the author is typing, isTypingSize and showText protect the field in use.
 */
import { setText } from '../../lib/ui/dom';
import { live } from '../active-cover';
import { control, onClick } from '../controls';
import { ELEMENT_DEFAULTS } from '../design/defaults';
import { glyphOf, ornamentName } from '../design/ornaments';
import type { Cover } from '../design/record';
import { displayText, setTextFromInspector } from '../design/texts';
import { clamp } from '../drawing/geometry';
import type { CoverAlign, CoverLayer, CoverLayerName, CoverOrnament } from '../published';
import { find, remove, selection } from './selection';

const text = control<HTMLTextAreaElement>('coverElementText');
const font = control('coverElementFont');
const size = control('coverElementSize');
const colour = control('coverElementColor');
const align = control('coverElementAlign');
const readable = control('coverElementReadable');

const forAnything = [size, colour, ...['coverDeleteElementBtn', 'coverLayerBackBtn', 'coverLayerFrontBtn'].map(id => control(id))];
const forTexts = [text, font, align, readable, control('coverDuplicateElementBtn'), control('coverResetElementBtn')];

/**
 * Ornaments carry no label, so its presence tells the two kinds apart.
 */
const isLayer = (item: CoverLayer | CoverOrnament): item is CoverLayer => 'label' in item;

function changeSelected(edit: (item: CoverLayer | CoverOrnament) => unknown) {
  // The edit works on the object found in live.record, not on the cover that live.change hands
  // over, so both have to be the same record.
  const item = find(live.record, selection());
  if (item) void live.change(() => edit(item));
}

function changeLayer(edit: (layer: CoverLayer, name: CoverLayerName, cover: Cover) => unknown) {
  const name = selection()?.layer;
  if (name) void live.change(cover => edit(cover.elements[name], name, cover));
}

/** False when nothing is selected. */
export function deleteSelected(): boolean {
  const item = selection();
  // A selection can outlast its item, so it counts only if the item is still found in the cover.
  if (!item || !find(live.record, item)) return false;
  void live.change(cover => remove(cover, item));
  return true;
}

/**
 * A missing z counts as 0, and the range ends at 20 either way: a further step forward from 20
 * stays at 20.
 */
const bumpSelected = (step: number) => changeSelected(item => (item.z = clamp((item.z ?? 0) + step, -20, 20)));

function resetElementPosition(layer: CoverLayer, name: CoverLayerName) {
  // Size, colour and font stay as they are. A layer without a default rotation goes back to 0.
  const { x, y, width, rotate = 0 } = ELEMENT_DEFAULTS[name];
  Object.assign(layer, { x, y, width, rotate, visible: true });
}

function takeSize(item: CoverLayer | CoverOrnament) {
  // An empty field or a 0 gives 12, while a typed 3 is raised to 6. Ornaments have 28 and 8 in
  // these places.
  if (isLayer(item)) Object.assign(item, { size: Math.max(6, Number(size.value) || 12), _customSize: true });
  else item.size = Math.max(8, Number(size.value) || 28);
}

function takeColour(item: CoverLayer | CoverOrnament) {
  item.color = colour.value;
  if (isLayer(item)) item._customColor = true;
}

/** On the way to 14 the field holds a 1, which must not be corrected to 6 under the author's hands. */
let isTypingSize = false;

export function installInspector() {
  text.addEventListener('input', () => changeLayer((_, name, cover) => setTextFromInspector(cover, name, text.value)));
  font.addEventListener('change', () => changeLayer(layer => (layer.font = font.value)));
  align.addEventListener('change', () => changeLayer(layer => (layer.align = align.value as CoverAlign)));
  readable.addEventListener('change', () =>
    changeLayer(layer => {
      delete layer._usual;
      Object.assign(layer, { readable: readable.checked, _customReadable: true });
    }),
  );
  colour.addEventListener('input', () => changeSelected(takeColour));
  size.addEventListener('input', () => {
    // Up only during the change, so an update that runs within it leaves the size field alone.
    isTypingSize = true;
    changeSelected(takeSize);
    isTypingSize = false;
  });
  // When the entry is finished the field takes the stored size: a 3 left standing turns into 6.
  size.addEventListener('change', () => updateInspector(live.record));
  onClick('coverDeleteElementBtn', deleteSelected);
  onClick('coverDuplicateElementBtn', () =>
    changeLayer(layer => Object.assign(layer, { x: Math.min(96, layer.x + 3), y: Math.min(96, layer.y + 3) })),
  );
  onClick('coverLayerBackBtn', () => bumpSelected(-1));
  onClick('coverLayerFrontBtn', () => bumpSelected(1));
  onClick('coverResetElementBtn', () => changeLayer(resetElementPosition));
  onClick('coverRestoreAllElementsBtn', () =>
    live.change(cover => {
      // Makes the layers visible again where they are; unlike the reset above, it moves none of
      // them.
      for (const layer of Object.values(cover.elements)) layer.visible = true;
    }),
  );
}

/** The shown text may differ from the typed one by capitals, a placeholder or an addition. The caret keeps its place. */
function showText(value: string) {
  // Writing even the same value could move the caret, so an equal text is left alone.
  if (text.value === value) return;
  const { selectionStart, value: typed } = text;
  text.value = value;
  if (document.activeElement !== text) return;
  // A placeholder that has come back gives way to the next letter.
  if (!typed) return text.select();
  // If something was put in front, the caret moves along by its length: "Mond" with the caret at
  // 4, shown as "von Mond", gives 4 + (8 - 4) = 8. Shown as "MOND" it does not end with the typed
  // text, and the caret stays at 4.
  const caret = selectionStart + (value.endsWith(typed) ? value.length - typed.length : 0);
  text.setSelectionRange(caret, caret);
}

/**
 * Only the form with six hex digits passes; "#fff" or a colour name gives the substitute.
 */
const hexOr = (value: string | undefined, otherwise: string) => (value && /^#[0-9a-f]{6}$/i.test(value) ? value : otherwise);

export function updateInspector(cover: Cover) {
  const name = selection()?.layer;
  const layer = name && cover.elements[name];
  const ornament = cover.ornaments.find(({ id }) => id === selection()?.ornament);
  const item = layer ?? ornament;
  for (const each of forAnything) each.disabled = !item;
  for (const each of forTexts) each.disabled = !layer;
  const hint = ornament ? `Ornament · ${ornamentName(ornament)}` : 'Klicke einen Text oder ein Ornament auf dem Cover an.';
  setText('coverSelectedHint', layer?.label ?? hint);
  showText(name ? displayText(cover, name) : ornament ? glyphOf(ornament) : '');
  font.value = layer?.font || cover.font;
  // The substitutes 12 and 28 match those in takeSize, so the field shows the size that an empty
  // entry would set.
  if (!isTypingSize) size.value = item ? String(item.size || (layer ? 12 : 28)) : '';
  colour.value = hexOr(item?.color, ornament ? '#c7a45a' : '#ffffff');
  align.value = layer?.align ?? 'center';
  readable.checked = !!layer?.readable;
}
