import { el } from '../../lib/ui/dom';
import { dragBy } from '../../lib/ui/drag';
import { filterPills } from '../../lib/ui/tabs';
import { live } from '../active-cover';
import { control, onClick, setPressed } from '../controls';
import { ORNAMENTS, ornamentName } from '../design/ornaments';
import type { Cover } from '../design/record';
import { loadCoverFonts } from '../drawing/fonts';
import { clamp, formatMetrics, pictureOffset, type Sheet, sheetOf } from '../drawing/geometry';
import { applyElementVisual, applyOrnamentVisual, applyPictureVisual, moveTo, updateFormatPreview } from '../drawing/preview';
import type { CoverLayerName } from '../published';
import { updateProImageControls } from './form';
import { find, type Item, isSelected, select } from './selection';

const mockup = control<HTMLElement>('coverMockup');
const layerElements = [...mockup.querySelectorAll<HTMLElement>('[data-cover-element]')];
const nameOf = (element: HTMLElement) => element.dataset.coverElement as CoverLayerName;
/** By id. An element stays as long as its ornament, so that no redraw takes it from under the pointer. */
const ornamentElements = new Map<string, HTMLElement>();

/** A hand that trembles by less than so many pixels has clicked, not dragged. */
const tremble = 3;

function makeDraggable(element: HTMLElement, item: Item) {
  let zone: DOMRect;
  let hasMoved = false;
  dragBy(element, {
    scale: () => 1,
    onStart() {
      // The Delete key is to mean this item now, not the text of the field that had the focus.
      mockup.focus({ preventScroll: true });
      select(item);
      if (find(live.record, item)?.locked) return false;
      zone = element.parentElement!.getBoundingClientRect();
      hasMoved = false;
      element.classList.add('dragging');
      return true;
    },
    onMove({ dx, dy, event }) {
      const dragged = find(live.record, item);
      hasMoved ||= Math.hypot(dx, dy) >= tremble;
      if (!dragged || !hasMoved) return;
      dragged.x = clamp(((event.clientX - zone.left) / zone.width) * 100, 1, 99);
      dragged.y = clamp(((event.clientY - zone.top) / zone.height) * 100, 1, 99);
      moveTo(element, dragged);
    },
    onEnd() {
      element.classList.remove('dragging');
      if (hasMoved) live.endDrag();
    },
  });
}

function renderPicture() {
  applyPictureVisual(live.record, sheetOf(formatMetrics(live.record)), renderPicture);
}

function makePictureDraggable() {
  let start: { x: number; y: number; box: DOMRect };
  dragBy(mockup, {
    scale: () => 1,
    onStart({ target }) {
      const { image, imageOffsetX: x, imageOffsetY: y } = live.record;
      if ((target as Element).closest('.cover-editable,.cover-user-ornament')) return false;
      start = { x, y, box: mockup.getBoundingClientRect() };
      return !!image && mockup.classList.contains('image-move-mode');
    },
    onMove({ dx, dy }) {
      live.record.imageOffsetX = pictureOffset(start.x + (dx / start.box.width) * 100);
      live.record.imageOffsetY = pictureOffset(start.y + (dy / start.box.height) * 100);
      renderPicture();
      updateProImageControls(live.record);
    },
    onEnd: () => live.endDrag(),
  });
}

export function installStage() {
  for (const element of layerElements) makeDraggable(element, { layer: nameOf(element) });
  makePictureDraggable();
  filterPills(document.querySelector<HTMLElement>('.cover-views')!, {
    attribute: 'data-cover-view',
    onChoose(view) {
      for (const each of ['all', 'front', 'spine', 'back']) mockup.classList.toggle(`view-${each}`, each === view);
    },
  });
  onClick('coverImageMoveBtn', () => setPressed('coverImageMoveBtn', mockup.classList.toggle('image-move-mode')));
  onClick('coverGuidesBtn', () => live.change(cover => (cover.guides = !cover.guides)));
  // Until their font is there, ornaments are measured in another.
  void loadCoverFonts(ORNAMENTS.map(({ glyph }) => glyph).join('')).then(() => {
    if (ornamentElements.size) renderOrnaments(live.record, sheetOf(formatMetrics(live.record)));
  });
}

function renderOrnaments({ ornaments }: Cover, sheet: Sheet) {
  const shown = ornaments.filter(({ visible }) => visible);
  for (const [id, element] of ornamentElements) {
    if (shown.some(ornament => ornament.id === id)) continue;
    element.remove();
    ornamentElements.delete(id);
  }
  for (const ornament of shown) {
    let element = ornamentElements.get(ornament.id);
    if (!element) {
      element = el('div', { class: 'cover-user-ornament' });
      ornamentElements.set(ornament.id, element);
      makeDraggable(element, { ornament: ornament.id });
    }
    element.title = `${ornamentName(ornament)} – ziehen zum Verschieben`;
    applyOrnamentVisual(element, ornament, sheet);
  }
}

export function markSelectedOnStage() {
  for (const element of layerElements) element.classList.toggle('is-selected', isSelected({ layer: nameOf(element) }));
  for (const [ornament, element] of ornamentElements) element.classList.toggle('is-selected', isSelected({ ornament }));
}

export function renderStage(cover: Cover) {
  const sheet = sheetOf(formatMetrics(cover));
  updateFormatPreview(mockup, cover, sheet);
  renderPicture();
  for (const element of layerElements) applyElementVisual(element, cover, nameOf(element), sheet);
  renderOrnaments(cover, sheet);
  control('coverGuideOverlay').hidden = !cover.guides;
  setPressed('coverGuidesBtn', cover.guides);
}
