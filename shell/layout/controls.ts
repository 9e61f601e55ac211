import { installPlaceKeeping, keepingPlace, liveEditor } from '../../core/editor/published';
import { oncePerFrame } from '../../lib/async/once-per-frame';
import { writeJson } from '../../lib/store/key-value';
import { byId, el, interfaceZoom, isShown, setRootProperties } from '../../lib/ui/dom';
import { dragBy } from '../../lib/ui/drag';
import { Drawer } from '../../lib/ui/drawer';
import { setFocusHome } from '../../lib/ui/focus';
import { type Shortcut, shortcutOf } from '../../lib/ui/shortcuts';
import {
  barSelectors,
  besideSheet,
  holdSheetWidth,
  isNovelOpen,
  one,
  placePanel,
  placeSheet,
  rectScale,
  setClass,
  setPanelWidth,
  setStyle,
  sidebarEdge,
  toolPanel,
} from './panel-place';
import { isWidth, type LayoutRecord, layoutKey, loadLayout, novelWidth, validZoom } from './record';

const STEP = 0.1;

let layout: LayoutRecord;
const save = () => writeJson(layoutKey, layout);

const tab = el('button', { type: 'button', class: 'kt-sidebar-tab', onclick: toggleSidebar });
const handle = el('div', {
  class: 'kt-resize-handle',
  title: 'Mit der Maus ziehen, um die Leiste zu verbreitern (Doppelklick: Standardbreite)',
});
const label = el('span', { class: 'kt-zoom-label', title: 'Schriftgröße in der Werkzeug-Leiste' }, '100%');

/** Lets the author fold the sidebar, enlarge the controls and widen the tool panel, and keeps panel and sheet in their places. */
export function installLayoutControls() {
  // Only now, when everything that a crash took has been brought back.
  layout = loadLayout();
  document.body.append(tab, handle);
  toolPanel()?.prepend(
    el(
      'div',
      { class: 'kt-panel-tools' },
      one('.mobile-tools-close'),
      tool('smaller', 'A−', 'Schrift kleiner', () => setZoom(layout.zoom - STEP)),
      label,
      tool('bigger', 'A+', 'Schrift größer', () => setZoom(layout.zoom + STEP)),
      tool('reset', '↺', 'Schriftgröße und Breite zurücksetzen', () => {
        storeWidth(null);
        setZoom(1);
      }),
    ),
  );
  bindHandle();
  installPlaceKeeping(byId('pagesStack'));
  Drawer.makeRoom = rearrange;
  // The page view only covers the sheet.
  setFocusHome(() => document.body.classList.contains('page-preview-mode') || liveEditor()?.view.focus());
  watch();
  setClass('kt-sidebar-collapsed', layout.sidebarCollapsed);
  setZoom(layout.zoom);
  // Fonts and late modules still change the bars for a while.
  for (const delay of [400, 1500]) setTimeout(relayout, delay);
  document.addEventListener('keydown', onKey);
  window.TintenkateLayout = { setZoom, toggleSidebar };
}

function tool(act: string, text: string, title: string, use: () => void) {
  const onclick = ({ detail }: MouseEvent) => (detail ? keepingUnderPointer(button, use) : use());
  const button = el('button', { type: 'button', 'data-act': act, title, onclick }, text);
  return button;
}

/** Lets the tools float under the pointer until it leaves them: the change moves the panel, and the next click would miss them. */
function keepingUnderPointer(button: HTMLElement, change: () => void) {
  const tools = button.parentElement!;
  const centre = () => {
    const { left, top, width, height } = button.getBoundingClientRect();
    return { x: left + width / 2, y: top + height / 2 };
  };
  const before = centre();
  change();
  if (!tools.popover) {
    const gap = el('div', { class: 'kt-tools-gap' });
    tools.before(gap);
    tools.popover = 'manual';
    tools.showPopover();
    const settle = () => {
      gap.remove();
      tools.popover = null;
      tools.removeAttribute('style');
    };
    tools.addEventListener('pointerleave', settle, { once: true });
  }
  const inTools = (pixels: number) => `${(pixels * rectScale()) / interfaceZoom()}px`;
  setStyle(tools, 'left', '0px');
  setStyle(tools, 'top', '0px');
  const now = centre();
  setStyle(tools, 'left', inTools(before.x - now.x));
  setStyle(tools, 'top', inTools(before.y - now.y));
}

function setZoom(zoom: number) {
  layout.zoom = validZoom(zoom);
  label.textContent = `${Math.round(layout.zoom * 100)}%`;
  save();
  rearrange(() => setRootProperties({ '--kt-zoom': String(layout.zoom) }));
  reflow();
}

function toggleSidebar() {
  layout.sidebarCollapsed = !layout.sidebarCollapsed;
  save();
  rearrange(() => setClass('kt-sidebar-collapsed', layout.sidebarCollapsed));
  reflow();
}

function onKey(event: KeyboardEvent) {
  const shortcut = shortcutOf(event);
  // With Cmd these keys enlarge the whole screen of a Mac.
  if (!shortcut || !event.ctrlKey) return;
  const sizes: Partial<Record<Shortcut, number>> = {
    'smaller controls': layout.zoom - STEP,
    'larger controls': layout.zoom + STEP,
    'usual controls': 1,
  };
  const zoom = sizes[shortcut];
  if (!zoom) return;
  event.preventDefault();
  setZoom(zoom);
}

/** Keeps a width for the tool that is open. The chapter generator has its own, because it holds more than the others. */
function storeWidth(width: number | null) {
  if (isNovelOpen()) layout.novelPanelWidth = width ?? novelWidth;
  else layout.panelWidth = width;
}

function bindHandle() {
  let before = 0;
  dragBy(handle, {
    onStart: () => {
      before = toolPanel()?.offsetWidth ?? 0;
      handle.classList.add('dragging');
      return before > 0;
    },
    onMove({ dx }) {
      const panel = toolPanel()!.getBoundingClientRect().left * rectScale();
      const most = (innerWidth - panel - 100) / interfaceZoom();
      storeWidth(Math.round(Math.min(most, Math.max(isNovelOpen() ? 360 : 280, before + dx))));
      relayout();
    },
    onEnd() {
      handle.classList.remove('dragging');
      save();
      reflow();
    },
  });
  handle.addEventListener('dblclick', () => {
    storeWidth(null);
    save();
    relayout();
    reflow();
  });
}

/** Tells everything that places itself by measuring that sizes have changed. */
function reflow() {
  const tell = () => window.dispatchEvent(new Event('resize'));
  requestAnimationFrame(tell);
  setTimeout(tell, 250);
}

/** Makes a change and puts everything in its place around it. The text is broken into lines once at most, and stays where it was. */
function rearrange(change?: () => void) {
  keepingPlace(() => {
    const release = change && holdSheetWidth();
    try {
      change?.();
      placeAll();
    } finally {
      release?.();
    }
  });
}

const relayout = () => rearrange();

function placeAll() {
  placeTab();
  placePanel();
  const width = isNovelOpen() ? layout.novelPanelWidth : layout.panelWidth;
  if (isNovelOpen()) setPanelWidth(besideSheet(isWidth(width) ? width : novelWidth));
  else setPanelWidth(isWidth(width) ? width : null);
  placeSheet();
  placeHandle();
}

function placeTab() {
  setStyle(tab, 'left', `${Math.round(sidebarEdge() * rectScale())}px`);
  const [sign, title] = layout.sidebarCollapsed ? ['▶', 'Hauptmenü einblenden'] : ['◀', 'Hauptmenü einklappen'];
  if (tab.textContent === sign) return;
  tab.textContent = sign;
  tab.title = title;
}

function placeHandle() {
  const panel = toolPanel();
  const visible = isShown(panel) && panel!.offsetWidth > 40;
  setStyle(handle, 'display', visible ? 'block' : 'none');
  if (!visible) return;
  const scale = rectScale();
  const { right, top, height } = panel!.getBoundingClientRect();
  setStyle(handle, 'left', `${Math.round(right * scale)}px`);
  setStyle(handle, 'top', `${Math.round(top * scale)}px`);
  setStyle(handle, 'height', `${Math.round(height * scale)}px`);
}

function watch() {
  const scheduleRelayout = oncePerFrame(relayout);
  const bars = barSelectors.map(one).filter(bar => bar !== null);
  const sizes = new ResizeObserver(scheduleRelayout);
  const attributes = new MutationObserver(scheduleRelayout);
  for (const element of [toolPanel(), one('.sidebar'), ...bars]) if (element) sizes.observe(element);
  for (const element of [...bars, one('#novelStudioPanel')]) {
    if (element) attributes.observe(element, { attributeFilter: ['hidden', 'style', 'class'] });
  }
  attributes.observe(document.body, { attributeFilter: ['class'] });
  for (const bar of bars) bar.addEventListener('transitionend', scheduleRelayout, true);
  for (const row of document.querySelectorAll<HTMLElement>('.ribbon-tabs,[data-ribbon-panel],.document-strip')) {
    row.addEventListener('wheel', scrollSideways);
  }
  window.addEventListener('resize', scheduleRelayout);
}

/** A bar without room for all its controls lets the wheel bring the others. */
function scrollSideways(event: WheelEvent) {
  const row = event.currentTarget as HTMLElement;
  if (event.deltaX || row.scrollWidth <= row.clientWidth) return;
  event.preventDefault();
  row.scrollLeft += event.deltaY;
}
