import { keepingPlace } from '../../core/editor/published';
import { publish } from '../../lib/publish';
import { byId, el, interfaceZoom, isShown, setRootProperties } from '../../lib/ui/dom';
import { isAnythingOpen } from '../../lib/ui/layers';
import { endClick } from '../../lib/ui/second-click';

const one = (selector: string) => document.querySelector<HTMLElement>(selector);
const heightOf = (selector: string, fallback: number) => one(selector)?.offsetHeight || fallback;

/** Opens and folds the tool area, switches its tabs, and keeps the four fixed bars in their places. */
export function installRibbon() {
  const fold = el('button', { type: 'button', id: 'ribbonFoldBtn', class: 'ribbon-fold-btn', onclick: () => setRibbonOpen(!isOpen()) });
  one('.ribbon-tabs')?.append(fold);
  updateRibbonFoldButton();
  for (const tab of document.querySelectorAll<HTMLElement>('[data-ribbon-tab]')) {
    tab.addEventListener('click', event => {
      event.preventDefault();
      if (isOpen() && tab.classList.contains('active')) setRibbonOpen(false);
      else openRibbonTab(tab.dataset.ribbonTab!);
    });
  }
  document.addEventListener('keydown', foldOnEscape);
  window.addEventListener('resize', placeBars);
  // A view that hides the bars may have seen the window change.
  let isHidden = false;
  const watchStrip = new ResizeObserver(([strip]) => {
    const wasHidden = isHidden;
    isHidden = !strip!.contentRect.height;
    if (wasHidden && !isHidden) placeBars();
  });
  const strip = one('.document-strip');
  if (strip) watchStrip.observe(strip);
  setTimeout(measureFixedUI, 50);
  setTimeout(positionDocumentStrip, 80);
  publish({ setRibbonOpen, openRibbonTab, measureFixedUI, positionDocumentStrip });
}

const isOpen = () => !!one('.ribbon')?.classList.contains('ribbon-open');

/** Opens or folds the tool area; the tabs stay. */
export function setRibbonOpen(open: boolean) {
  const ribbon = one('.ribbon');
  if (!ribbon) return;
  endClick();
  ribbon.classList.toggle('ribbon-open', open);
  updateRibbonFoldButton();
  // Once at once, once when the fold animation has ended.
  for (const delay of [25, 300]) {
    setTimeout(positionDocumentStrip, delay);
    setTimeout(measureFixedUI, delay);
  }
}

function updateRibbonFoldButton() {
  const button = byId('ribbonFoldBtn')!;
  const title = isOpen() ? 'Menüband einklappen' : 'Menüband aufklappen';
  button.textContent = isOpen() ? '⌃' : '⌄';
  button.title = title;
  button.setAttribute('aria-label', title);
  button.setAttribute('aria-expanded', String(isOpen()));
}

/** Shows the panel of this name and opens the tool area; a name without a panel does nothing. */
function openRibbonTab(name: string) {
  const panels = [...document.querySelectorAll<HTMLElement>('[data-ribbon-panel]')];
  if (!panels.some(panel => panel.dataset.ribbonPanel === name)) return;
  for (const tab of document.querySelectorAll<HTMLElement>('[data-ribbon-tab]')) {
    tab.classList.toggle('active', tab.dataset.ribbonTab === name);
  }
  for (const panel of panels) {
    panel.hidden = panel.dataset.ribbonPanel !== name;
    panel.style.display = panel.hidden ? 'none' : 'grid';
  }
  setRibbonOpen(true);
}

function foldOnEscape(event: KeyboardEvent) {
  if (event.key !== 'Escape' || event.ctrlKey || event.altKey || event.metaKey || event.defaultPrevented) return;
  // The page view lies over the ribbon and has the key to itself.
  const covered = document.body.classList.contains('page-preview-mode');
  if (!isOpen() || covered || !isShown(one('.ribbon')) || isAnythingOpen()) return;
  event.preventDefault();
  setRibbonOpen(false);
}

const measureFixedUI = () => keepingPlace(measureBars);
const positionDocumentStrip = () => keepingPlace(placeStrip);
const placeBars = () =>
  keepingPlace(() => {
    measureBars();
    placeStrip();
  });

/** Writes the bars' measured sizes where the styles read them. */
function measureBars() {
  const sidebar = one('.sidebar');
  setRootProperties({
    '--fixed-top-h': `${heightOf('.topbar', 88)}px`,
    '--fixed-ribbon-h': `${heightOf('.ribbon', 34)}px`,
    '--fixed-doc-h': `${heightOf('.document-strip', 42)}px`,
    '--fixed-side-w': `${isShown(sidebar) ? sidebar!.offsetWidth || 275 : 0}px`,
  });
}

/** Puts the document strip right under the ribbon and the sheet under the strip. */
function placeStrip() {
  const strip = one('.document-strip');
  if (!strip) return;
  const ribbon = one('.ribbon');
  const sidebar = one('.sidebar');
  const zoom = interfaceZoom();
  const top = heightOf('.topbar', 88) * zoom;
  const side = isShown(sidebar) ? sidebar!.offsetWidth * zoom : 0;
  const bottom = top + (isShown(ribbon) ? ribbon!.offsetHeight * zoom : 0);
  Object.assign(strip.style, {
    position: 'fixed',
    top: `${Math.round(bottom / zoom)}px`,
    left: `${Math.round(side / zoom)}px`,
    right: '0',
    zIndex: '4700',
  });
  const ribbonHeight = Math.max(0, Math.round((bottom - top) / zoom));
  const stripHeight = strip.offsetHeight || 42;
  setRootProperties({ '--fixed-ribbon-h': `${ribbonHeight}px`, '--fixed-doc-h': `${stripHeight}px` });
  const content = one('.content-area');
  if (content) content.style.marginTop = `${ribbonHeight + stripHeight}px`;
}
