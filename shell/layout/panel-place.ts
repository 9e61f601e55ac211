import { byId, interfaceZoom, isShown, setRootProperties } from '../../lib/ui/dom';

const GAP_SIDE = 18;
const GAP_TOP = 16;
const GAP_SHEET = 20;
const LEAST_WIDTH = 220;
const USUAL_WIDTH = 300;
/** With less than this beside the panel the sheet could not be written on; the panel steps aside. */
const LEAST_SHEET = 400;
/** What the styles leave free beside the sheet, both sides together. */
const AROUND_SHEET = 28;
const CLOSE_ENOUGH = 0.5;

export const barSelectors = ['.topbar', '.ribbon', '.document-strip'];

export const one = (selector: string) => document.querySelector<HTMLElement>(selector);
export const toolPanel = () => one('.right-panel');

// Everything here writes only what has changed: the page watches its own sizes, and a long book is laid out anew each time.

export function setStyle(element: HTMLElement, name: 'left' | 'top' | 'height' | 'display', value: string) {
  if (element.style[name] !== value) element.style[name] = value;
}

export function setClass(name: string, on: boolean) {
  if (document.body.classList.contains(name) !== on) document.body.classList.toggle(name, on);
}

const scales = new Map<number, number>([[1, 1]]);

/**
 * What a reported rectangle of a zoomed element has to be multiplied by to give pixels of the screen. Browsers differ, so an
 * unseen element is measured, once for every zoom.
 */
export function rectScale(): number {
  const zoom = interfaceZoom();
  let scale = scales.get(zoom);
  if (scale === undefined) {
    const probe = document.createElement('div');
    probe.style.cssText = `position:fixed;left:-9999px;top:0;width:100px;height:10px;pointer-events:none;visibility:hidden;zoom:${zoom}`;
    document.body.append(probe);
    scale = probe.getBoundingClientRect().width >= 100 * zoom - 2 ? 1 : zoom;
    probe.remove();
    scales.set(zoom, scale);
  }
  return scale;
}

/** The right edge of the sidebar as reported, 0 while it is folded away. */
export function sidebarEdge(): number {
  const sidebar = one('.sidebar');
  return isShown(sidebar) ? sidebar!.getBoundingClientRect().right : 0;
}

/** Puts the tool panel right beside the sidebar and below the lowest bar. */
export function placePanel() {
  fitPanelAxis('left', '--kt-panel-left', sidebarEdge() + GAP_SIDE);
  const bars = barSelectors.map(one).filter(isShown);
  fitPanelAxis('top', '--kt-panel-top', Math.max(0, ...bars.map(bar => bar!.getBoundingClientRect().bottom)) + GAP_TOP);
}

/** Browsers also differ in what a position means on a zoomed element. So the panel is moved once for trial and measured. */
function fitPanelAxis(axis: 'left' | 'top', property: string, target: number) {
  const panel = toolPanel();
  const visible = isShown(panel);
  const position = () => panel!.getBoundingClientRect()[axis];
  const isThere = (at: number) => Math.abs(at - target) <= CLOSE_ENOUGH;
  const put = (value: number) => setRootProperties({ [property]: `${value.toFixed(2)}px` });
  if (visible && isThere(position())) return;
  const guess = target / interfaceZoom();
  put(guess);
  if (!visible) return;
  const { style } = panel!;
  const transition = [style.getPropertyValue('transition'), style.getPropertyPriority('transition')] as const;
  style.setProperty('transition', 'none', 'important');
  const first = position();
  if (!isThere(first)) {
    put(guess + 100);
    const slope = (position() - first) / 100;
    put(Math.abs(slope) >= 0.05 ? guess + (target - first) / slope : guess);
  }
  if (transition[0]) style.setProperty('transition', ...transition);
  else style.removeProperty('transition');
}

/** Also while the panel has stepped aside: its width decides that, and must not change with it. */
export const isNovelOpen = () => byId('novelStudioPanel')?.hidden === false;

/** What a drawer at the right edge takes of the writing area. */
const reservedIn = (content: HTMLElement | null) => (content && Number.parseFloat(getComputedStyle(content).paddingRight)) || 0;

/** A wide panel gives up what it has more than the others before it has to step aside. */
export function besideSheet(preferred: number): number {
  const room = innerWidth - sidebarEdge() - GAP_SIDE - GAP_SHEET - LEAST_SHEET - reservedIn(one('.content-area'));
  return Math.min(preferred, Math.max(USUAL_WIDTH, Math.floor(room / interfaceZoom())));
}

/** Gives the panel the preferred width as far as the window has room for it; without one the page's own width applies. */
export function setPanelWidth(preferred: number | null) {
  if (preferred === null) {
    document.documentElement.style.removeProperty('--kt-panel-w');
  } else {
    const room = Math.floor((innerWidth - sidebarEdge() - GAP_SIDE - 24) / interfaceZoom());
    setRootProperties({ '--kt-panel-w': `${Math.round(Math.max(LEAST_WIDTH, Math.min(preferred, room)))}px` });
  }
  setClass('kt-panel-custom-w', preferred !== null);
}

const sheet = () => one('#pagesStack .continuous-paper');

/** Keeps the sheet as wide as it is until the result is called, so that measuring in between does not set a whole book anew. */
export function holdSheetWidth(): () => void {
  const paper = sheet();
  if (!paper || !isShown(paper)) return () => {};
  const width = `${paper.getBoundingClientRect().width}px`;
  Object.assign(paper.style, { minWidth: width, maxWidth: width });
  return () => Object.assign(paper.style, { minWidth: '', maxWidth: '' });
}

/** The room in which the sheet has the full width of the book's page. */
function roomForPage(): number {
  const millimetres = Number.parseFloat(getComputedStyle(sheet() ?? document.body).getPropertyValue('--v40-page-width')) || 148;
  return (millimetres * 96) / 25.4 + AROUND_SHEET;
}

/** Whether a drawer had its place at the right edge when the sheet was placed the last time. */
let hadDrawer = false;

/**
 * Centres the sheet in what the panel leaves, or sends the panel aside when that is too little. A drawer sends it aside before it
 * costs the sheet any of its width.
 */
export function placeSheet() {
  const content = one('.content-area');
  const panel = toolPanel();
  if (!content || !panel) return;
  const width = Number.parseFloat(getComputedStyle(panel).width) * interfaceZoom() || 0;
  const reserved = reservedIn(content);
  const hasDrawer = reserved > LEAST_WIDTH;
  const besidePanel = sidebarEdge() + GAP_SIDE + width + GAP_SHEET;
  const room = content.getBoundingClientRect().right - besidePanel - reserved;
  const tight = hasDrawer ? room < roomForPage() : innerWidth - besidePanel - reserved < LEAST_SHEET;
  setClass('tk-tight', tight);
  // Once there is room again the panel no longer lies over the sheet, nor beside a drawer that was opened after it.
  if ((!tight && innerWidth > 1200) || (hasDrawer && !hadDrawer)) panel.classList.remove('mobile-tools-open');
  hadDrawer = hasDrawer;
  const beside = isShown(panel) && width > 40 && !tight;
  const left = beside ? panel.getBoundingClientRect().right - content.getBoundingClientRect().left + GAP_SHEET : 0;
  setRootProperties({
    '--kt-content-left': `${Math.max(GAP_SHEET, Math.round(left))}px`,
    '--kt-content-right': `${Math.round(reserved)}px`,
  });
}
