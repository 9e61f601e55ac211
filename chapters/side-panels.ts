import { byId, el, hide, isShown, show } from '../lib/ui/dom';
import { Drawer } from '../lib/ui/drawer';
import { focusHome } from '../lib/ui/focus';
import { isAnythingOpen, openLayer } from '../lib/ui/layers';
import type { SideView } from './published';

/** The panel of each view. What isn't here fills the main area, and the coach keeps the place at the sheet's side. */
const panels: Partial<Record<SideView, string>> = {
  works: 'worksSidePanel',
  novel: 'novelStudioPanel',
  codex: 'codexSidePanel',
  drama: 'dramaSidePanel',
  lektor: 'lektorSidePanel',
  audio: 'audioSidePanel',
  coach: 'coachPanelCard',
};

const buttons = () => document.querySelectorAll<HTMLButtonElement>('.side-nav button');
const panel = () => document.querySelector<HTMLElement>('.right-panel');

/** Lets the buttons at the left choose the panel at the sheet's side. */
export function installSidePanels() {
  window.setRightSidebarView = setRightSidebarView;
  for (const button of buttons()) {
    if (button.dataset.sideView !== 'system') button.addEventListener('click', () => openFrom(button));
  }
  panel()?.prepend(
    el(
      'button',
      {
        type: 'button',
        class: 'mobile-tools-close',
        title: 'Werkzeugpanel schließen',
        onclick: closeAside,
      },
      '×',
    ),
  );
  setRightSidebarView('works');
}

/** Whether the window has no room for the panel beside the sheet. It lies over the sheet then, while the author wants it. */
function isPanelAside(): boolean {
  return innerWidth <= 1200 || document.body.classList.contains('tk-tight');
}

let leaveLayer = () => {};

const isCovered = (side: HTMLElement) => !isShown(side) || isAnythingOpen() || document.body.matches('.page-preview-mode,.zen-live-mode');

function openAside(side: HTMLElement) {
  side.classList.add('mobile-tools-open');
  leaveLayer();
  leaveLayer = openLayer({
    element: side,
    onKey(event) {
      // It may have given way to a drawer meanwhile.
      if (!side.classList.contains('mobile-tools-open')) leaveLayer();
      else if (event.key === 'Escape' && !isCovered(side)) {
        event.preventDefault();
        closeAside();
      }
    },
  });
}

function closeAside() {
  leaveLayer();
  if (document.activeElement?.closest('.mobile-tools-open')) focusHome();
  panel()?.classList.remove('mobile-tools-open');
}

function openFrom(button: HTMLButtonElement) {
  document.body.classList.remove('system-view');
  hide(byId('systemPanel'));
  const side = panel();
  const view = button.dataset.sideView as SideView;
  side?.removeAttribute('data-system-hidden');
  side?.style.removeProperty('display');
  // The panels differ in width: only now is it known whether this one fits beside the sheet.
  Drawer.makeRoom(() => setRightSidebarView(view));
  if (view === 'cover') closeAside();
  else if (side && isPanelAside()) openAside(side);
}

function setRightSidebarView(view: SideView) {
  const wanted = byId(panels[view] ?? 'coachPanelCard');
  // All panels scroll in one frame; another one begins at its top.
  const isAnother = wanted?.hidden;
  for (const id of Object.values(panels)) hide(byId(id));
  const isCoach = (name: string | undefined) => name === 'coach' || name === 'manuscript';
  for (const button of buttons()) {
    const own = button.dataset.sideView;
    button.classList.toggle('active', own === view || (isCoach(own) && isCoach(view)));
  }
  show(wanted);
  if (isAnother && panel()?.scrollTop) panel()!.scrollTop = 0;
  if (view === 'works') window.renderWorksList?.();
  if (view === 'novel') {
    window.updateNovelBadge?.();
    window.scanChapters?.();
  }
}
