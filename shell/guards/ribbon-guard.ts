import { oncePerFrame } from '../../lib/async/once-per-frame';
import { byId, isShown } from '../../lib/ui/dom';
import { shortcutOf } from '../../lib/ui/shortcuts';

/** A view that may hide the ribbon: the class that marks it on the body, and the element that shows it. */
const views = [
  { mark: 'zen-live-mode', element: '#zen.active' },
  { mark: 'system-view', element: '#systemPanel' },
  { mark: 'cover-view', element: '#coverStudioPanel' },
  { mark: 'works-view', element: '.works-panel' },
];
const attributes = { attributeFilter: ['class', 'style', 'hidden'] };
const ribbon = () => document.querySelector<HTMLElement>('.ribbon');
const panels = () => [...document.querySelectorAll<HTMLElement>('[data-ribbon-panel]')];
const has = (mark: string) => document.body.classList.contains(mark);

let printing = false;

/** Brings the ribbon back when a change of view has left it hidden. */
export function installRibbonGuard() {
  window.__tintenkateRibbonGuardInstalled = true;
  window.tintenkateRestoreRibbon = restoreRibbon;
  const schedule = oncePerFrame(repairHiddenRibbon);
  const observer = new MutationObserver(schedule);
  observer.observe(document.body, { attributeFilter: ['class'] });
  observer.observe(ribbon()!, attributes);
  for (const { element: selector } of views) {
    const panel = document.querySelector(selector.replace('.active', ''));
    if (panel) observer.observe(panel, attributes);
  }
  window.addEventListener('focus', schedule);
  document.addEventListener('visibilitychange', schedule);
  window.addEventListener('beforeprint', () => (printing = true));
  window.addEventListener('afterprint', () => (printing = false));
  document.addEventListener('keydown', onKey, true);
  schedule();
}

/** Repairs what is shown and nothing else: never a view that is really open, never whether the tools are unfolded. */
function repairHiddenRibbon() {
  const element = ribbon();
  if (!element || printing) return;
  for (const { mark, element: selector } of views) {
    const open = [...document.querySelectorAll<HTMLElement>(selector)].some(isShown);
    if (has(mark) && !open) document.body.classList.remove(mark);
  }
  if (has('page-preview-mode') || views.some(view => has(view.mark))) return;
  let repaired = false;
  if (element.hidden) {
    element.hidden = false;
    repaired = true;
  }
  if (element.style.display === 'none') {
    element.style.display = '';
    repaired = true;
  }
  const start = panels().find(panel => panel.dataset.ribbonPanel === 'start');
  if (start && panels().every(panel => panel.hidden)) {
    start.hidden = false;
    start.style.display = 'grid';
    repaired = true;
  }
  if (!element.style.display && getComputedStyle(element).display === 'none') {
    element.style.setProperty('display', 'block', 'important');
    repaired = true;
  }
  if (repaired) window.dispatchEvent(new Event('resize'));
}

/** Ends in the writing view with the ribbon unfolded, whatever was open before. */
async function restoreRibbon() {
  if ((await window.tintenkateCloseZenMode?.()) === false) return;
  if (has('cover-view')) byId('coverBackBtn')?.click();
  if (has('system-view')) byId('systemBackBtn')?.click();
  if (has('page-preview-mode')) byId('backToWritingBtn')?.click();
  document.body.classList.remove('system-view', 'cover-view', 'works-view');
  try {
    window.showTintenkateWritingView?.({ focus: false });
  } catch (error) {
    console.warn('[Ribbon-Sicherung] Ansichtswechsel:', error);
  }
  repairHiddenRibbon();
  window.setRibbonOpen?.(true);
  requestAnimationFrame(() => window.dispatchEvent(new Event('resize')));
}

/** Comes before all that could keep the key, so that it works even when nothing else can be reached. */
function onKey(event: KeyboardEvent) {
  if (shortcutOf(event) !== 'restore ribbon') return;
  event.preventDefault();
  event.stopPropagation();
  restoreRibbon();
}
