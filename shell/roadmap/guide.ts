import { publish } from '../../lib/publish';
import { removeKey, writeText } from '../../lib/store/key-value';
import { studioKeys } from '../../lib/store/stored-keys';
import { openCard } from '../../lib/ui/card';
import { byId, type Child, el } from '../../lib/ui/dom';
import { isAnythingOpen } from '../../lib/ui/layers';
import { closeModal } from '../../lib/ui/modal';
import { isForText, isWriting, writingPause } from '../../lib/ui/writing-pause';
import type { WorkflowPath } from '../published';
import { buttonOf, currentPath, getPath, jumpTo, renderBadges, renderBanners, wireSidebarPopoverDelegation } from './sidebar';
import { paths, stepOf, views } from './steps';

/** Guides the author through the tools in the order of a chosen path, and asks for one until there is one. */
export function installRoadmap() {
  publish({ TintenkateRoadmap: { openChooser, openRoadmap, setPath, getPath } });
  const onclick = () => (getPath() ? openRoadmap() : openChooser());
  document
    .querySelector('.studio-title')
    ?.after(el('button', { type: 'button', id: 'wrLauncherBtn', class: 'wr-launcher', onclick }, '🗺 Fahrplan'));
  wireSidebarPopoverDelegation();
  render();
  if (!getPath()) setTimeout(offerChoice, 400);
}

function render() {
  renderBadges();
  renderBanners();
}

/**
 * The question can wait: until the book has come and taken the keyboard, for a pause in the author's typing, and for the next start when
 * she is busy or has written. The keyboard stays in the text.
 */
function offerChoice() {
  const session = window.TintenkateSession;
  const soon = () => void setTimeout(offerChoice, 400);
  if (session && (session.phase === 'none' || session.phase === 'loading' || session.lockedBy)) {
    const stop = session.onChange(() => {
      stop();
      soon();
    });
  } else if (getPath() || isAnythingOpen() || window.__tintenkateUiRevision) return;
  // A book that could not be loaded takes no keys.
  else if (session?.phase !== 'failed' && !document.activeElement?.closest('.page-editor')) {
    window.addEventListener('focusin', soon, { once: true });
  } else if (isWriting()) void writingPause().then(offerChoice);
  else {
    window.TintenkateRoadmap?.openChooser(document.activeElement as HTMLElement);
    window.addEventListener('keydown', event => isForText(event) && closeDialog(), { capture: true, once: true });
  }
}

function setPath(path: WorkflowPath) {
  writeText(studioKeys.workflowPath.name, path);
  removeKey(studioKeys.workflowDismissed.name);
  render();
}

const dialogId = 'wrDialog';
const closeDialog = () => closeModal(byId(dialogId));

function openDialog(title: string, content: Child[], footId: string, footText: string, focus?: HTMLElement) {
  closeDialog();
  // The way out has the focus: a key that was meant for the sheet chooses nothing.
  const foot = el('button', { type: 'button', id: footId, 'data-close': true }, footText);
  openCard({ id: dialogId, class: 'wr-modal', title, content, actions: [foot], focus: focus ?? foot });
  byId(dialogId)!.classList.add('wr-modal-backdrop');
}

function openChooser(focus?: HTMLElement) {
  const choice = (path: WorkflowPath) => {
    const onclick = () => {
      setPath(path);
      openRoadmap();
    };
    const { label, line } = paths[path];
    return el('button', { type: 'button', class: 'wr-choice-card', 'data-path': path, onclick }, el('b', {}, label), el('span', {}, line));
  };
  const explanation =
    'Die Werkzeuge links bleiben dieselben; nur ihre empfohlene Reihenfolge und ihr Zweck richten sich danach, wo du stehst.';
  const content = [el('p', { class: 'tk-message' }, explanation), el('div', { class: 'wr-choices' }, choice('new'), choice('revision'))];
  openDialog('🗺 Wie möchtest du gerade arbeiten?', content, 'wrSkipChooser', 'Später entscheiden', focus);
}

function openRoadmap() {
  const path = currentPath();
  const items = paths[path].steps.map(view => {
    const { number, purpose } = stepOf(path, view);
    const isCurrent = buttonOf(view)?.classList.contains('active');
    const onclick = () => {
      closeDialog();
      jumpTo(view);
    };
    return el(
      'li',
      { class: isCurrent && 'wr-current', 'aria-current': isCurrent && 'step' },
      el(
        'button',
        { type: 'button', onclick },
        el('span', { class: 'wr-num' }, number),
        el('span', {}, el('b', {}, views[view].label), ` — ${purpose}`),
      ),
    );
  });
  const other = el('button', { type: 'button', id: 'wrSwitchPath', class: 'tk-plain', onclick: () => openChooser() }, 'anderen Weg wählen');
  const chosen = el('p', {}, 'Aktuell gewählt: ', el('b', {}, paths[path].label), ' · ', other);
  openDialog('🗺 Dein Fahrplan', [chosen, el('ol', { class: 'wr-roadmap-list' }, ...items)], 'wrCloseRoadmap', 'Schließen');
}
