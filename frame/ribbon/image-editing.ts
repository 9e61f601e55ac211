import type { SheetNode } from '../../core/editor/published';
import { asUndoStep, liveEditor } from '../../core/editor/published';
import { oncePerFrame } from '../../lib/async/once-per-frame';
import { byId, hide, setText, show } from '../../lib/ui/dom';
import { isShortcut } from '../../lib/ui/keys';
import { placeBeside } from '../../lib/ui/popover';

/** Size of the zone at the lower right corner that drags, in pixels; it reaches a little beyond the edges. */
const corner = 23;
const beyond = 4;

interface Drag {
  startX: number;
  width: number;
  textWidth: number;
}

let active: HTMLImageElement | null = null;
/** Where the image stood when last looked up. Its element is drawn anew when it changes. */
let position = -1;
let drag: Drag | null = null;

const toolbar = byId('tkImageEditToolbar')!;
const layout = byId<HTMLSelectElement>('tkImageLayout')!;
const slider = byId<HTMLInputElement>('tkImageWidth')!;

/** Layout and width of the pictures in the sheet: a toolbar beside the chosen one, and its lower right corner to drag. */
export function installImageEditing() {
  layout.addEventListener('change', () => applyAttributes({ imageLayout: layout.value }));
  slider.addEventListener('input', () => preview(slider.valueAsNumber));
  slider.addEventListener('change', () => commitWidth(slider.valueAsNumber));
  byId('tkImageSmaller')!.addEventListener('click', () => commitWidth(shownWidth() - 10));
  byId('tkImageLarger')!.addEventListener('click', () => commitWidth(shownWidth() + 10));
  byId('tkImageClose')!.addEventListener('click', leave);
  document.addEventListener('pointerdown', onPointerDown, true);
  document.addEventListener('mousedown', event => drag && stop(event), true);
  document.addEventListener('pointermove', onPointerMove, true);
  document.addEventListener('pointerup', endDrag, true);
  document.addEventListener('pointercancel', endDrag, true);
  document.addEventListener('keydown', onKey, true);
  document.addEventListener('selectionchange', schedulePlacing);
  window.addEventListener('scroll', schedulePlacing, true);
  window.addEventListener('resize', schedulePlacing);
  window.TintenkateBildBearbeiten = {
    select: element => void select(element),
    close,
    status() {
      const node = activeNode();
      if (!node) return null;
      const { src, alt, title, widthPercent, imageLayout } = node.attrs;
      return { pos: position, src, alt, title, widthPercent, imageLayout };
    },
  };
}

function stop(event: Event) {
  event.preventDefault();
  event.stopImmediatePropagation();
}

function imageAt(target: EventTarget | Element | null): HTMLImageElement | null {
  return target instanceof HTMLImageElement && target.matches('.page-editor .editor-image') ? target : null;
}

function onPointerDown(event: PointerEvent) {
  if (toolbar.contains(event.target as Node) || drag) return;
  const image = imageAt(event.target);
  if (!image) return close();
  if (event.button !== 0 || !select(image) || !inCorner(image, event)) return;
  stop(event);
  drag = { startX: event.clientX, width: image.getBoundingClientRect().width, textWidth: textWidthAround(image) };
  image.setPointerCapture(event.pointerId);
  document.body.classList.add('tk-image-dragging');
}

function onPointerMove(event: PointerEvent) {
  if (drag) {
    event.preventDefault();
    preview(((drag.width + event.clientX - drag.startX) / drag.textWidth) * 100);
    return;
  }
  const image = imageAt(event.target);
  image?.classList.toggle('tk-image-corner', inCorner(image, event));
}

/** Whatever way the pointer took, the drag is one change. */
function endDrag(event: PointerEvent) {
  if (!drag) return;
  drag = null;
  document.body.classList.remove('tk-image-dragging');
  event.stopPropagation();
  const width = /^([\d.]+)%$/.exec(active?.style.width ?? '')?.[1];
  if (width) commitWidth(Number(width));
}

const modifiers = ['Control', 'Shift', 'Alt', 'AltGraph', 'Meta'];

function onKey(event: KeyboardEvent) {
  if (toolbar.hidden || drag) return;
  if (event.key === 'Escape') {
    stop(event);
    return leave();
  }
  // Who writes on has done with the picture, and the toolbar would stand on her lines. A shortcut may be for the picture: undo, copy.
  if (!isShortcut(event) && !modifiers.includes(event.key) && liveEditor()?.view.dom.contains(event.target as Node)) close();
}

function inCorner(image: HTMLImageElement, { clientX, clientY }: PointerEvent): boolean {
  const { right, bottom } = image.getBoundingClientRect();
  return clientX >= right - corner && clientX <= right + beyond && clientY >= bottom - corner && clientY <= bottom + beyond;
}

/** Width of the text column, to which the image's percentage refers, in pixels of the window. */
function textWidthAround(image: HTMLImageElement): number {
  const sheet = image.closest<HTMLElement>('.page-editor')!;
  const { paddingLeft, paddingRight } = getComputedStyle(sheet);
  const inner = sheet.clientWidth - Number.parseFloat(paddingLeft) - Number.parseFloat(paddingRight);
  return (inner * sheet.getBoundingClientRect().width) / (sheet.offsetWidth || 1) || 1;
}

/** 10 to 100 per cent, to a tenth. */
function clampWidth(width: number): number {
  return Math.min(100, Math.max(10, Math.round(width * 10) / 10));
}

function select(element: Element | null): boolean {
  const image = imageAt(element);
  if (!image || !liveEditor()?.view.dom.contains(image)) return false;
  unmark();
  active = image;
  if (!activeNode()) {
    active = null;
    return false;
  }
  refresh();
  return true;
}

/** The chosen image's node, wherever edits have moved it; null when it has gone. */
function activeNode(): SheetNode | null {
  const view = liveEditor()?.view;
  if (!view || !active) return null;
  const { doc } = view.state;
  if (active.parentElement && view.dom.contains(active)) {
    position = view.posAtDOM(active.parentElement, [...active.parentElement.childNodes].indexOf(active));
  } else {
    // Undo and redo draw it anew in the same place.
    const drawn = position <= doc.content.size ? view.nodeDOM(position) : null;
    if (!imageAt(drawn as Element)) return null;
    unmark();
    active = drawn as HTMLImageElement;
  }
  const node = doc.nodeAt(position);
  return node?.type.name === 'image' ? node : null;
}

function refresh() {
  const node = activeNode();
  if (!node || !active) return close();
  active.classList.add('tk-image-selected');
  layout.value = node.attrs.imageLayout;
  showWidth(shownWidth());
  show(toolbar, 'flex');
  placeBeside(toolbar, active, { gap: 12 });
}

function shownWidth(): number {
  const node = activeNode();
  if (!node || !active) return 50;
  if (node.attrs.widthPercent) return clampWidth(node.attrs.widthPercent);
  return clampWidth((active.getBoundingClientRect().width / textWidthAround(active)) * 100 || 45);
}

function showWidth(width: number) {
  slider.value = String(width);
  slider.style.setProperty('--tk-value', `${((Number(slider.value) - 10) / 90) * 100}%`);
  setText('tkImageWidthLabel', `${Math.round(width)} %`);
}

/** Changes only the drawing. */
function preview(width: number) {
  if (!active) return;
  const clamped = clampWidth(width);
  active.style.width = `${clamped}%`;
  active.style.height = 'auto';
  showWidth(clamped);
}

function commitWidth(width: number) {
  applyAttributes({ widthPercent: clampWidth(width) });
  requestAnimationFrame(() => window.updateContinuousPageGuides?.());
}

function applyAttributes(attributes: Record<string, unknown>) {
  const node = activeNode();
  const view = liveEditor()?.view;
  if (!node || !view) return;
  const changed = Object.entries(attributes).filter(([name, value]) => node.attrs[name] !== value);
  if (changed.length) {
    const change = view.state.tr;
    for (const [name, value] of changed) change.setNodeAttribute(position, name, value);
    asUndoStep(() => view.dispatch(change));
  }
  refresh();
}

function unmark() {
  active?.classList.remove('tk-image-selected', 'tk-image-corner');
}

function close() {
  if (!active) return;
  unmark();
  active = null;
  position = -1;
  hide(toolbar);
}

/** What is typed next goes into the text. */
function leave() {
  const hasFocus = toolbar.contains(document.activeElement);
  close();
  if (hasFocus) liveEditor()?.view.focus();
}

const placeSoon = oncePerFrame(() => {
  if (!drag && active) refresh();
});

const schedulePlacing = () => active && placeSoon();
