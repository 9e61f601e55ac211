import { Debounce } from '../../lib/async/clock';
import { jsonOr, textOr, writeJson } from '../../lib/store/key-value';
import { studioKeys } from '../../lib/store/stored-keys';
import { byId, el, fill, interfaceZoom } from '../../lib/ui/dom';
import { openLayer } from '../../lib/ui/layers';
import type { WorkflowPath } from '../published';
import { isView, paths, stepOf, type ViewName, views } from './steps';

// What the roadmap adds to the sidebar and to the tools' cards. The tools know nothing of it.

/** The stored path; null until the author has chosen one. */
export function getPath(): WorkflowPath | null {
  const stored = textOr(studioKeys.workflowPath.name, '');
  return stored === 'new' || stored === 'revision' ? stored : null;
}

export const currentPath = () => getPath() ?? 'new';

export const buttonOf = (view: string) => document.querySelector<HTMLElement>(`.side-nav [data-side-view="${view}"]`);

/** Opens a tool as the author would. */
export const jumpTo = (view: ViewName) => buttonOf(view)?.click();

/** Numbers the sidebar's buttons in the order of the path. */
export function renderBadges() {
  for (const badge of document.querySelectorAll('.side-nav .wr-badge')) badge.remove();
  for (const [index, view] of paths[currentPath()].steps.entries()) {
    buttonOf(view)?.prepend(el('span', { class: 'wr-badge', 'aria-hidden': 'true' }, index + 1));
  }
}

function neighbours({ previous, next }: ReturnType<typeof stepOf>) {
  const button = (view: ViewName, text: string) =>
    el('button', { type: 'button', class: 'tk-small', 'data-jump': view, onclick: () => jumpTo(view) }, text);
  if (!previous && !next) return null;
  return el(
    'div',
    { class: 'tk-row-actions' },
    previous && button(previous, `← ${views[previous].label}`),
    next && button(next, `${views[next].label} →`),
  );
}

function dismissed(): unknown[] {
  const stored = jsonOr<unknown>(studioKeys.workflowDismissed.name, []);
  return Array.isArray(stored) ? stored : [];
}

/** Puts its step on top of each tool's card, once a path is chosen and unless the author has closed it there. */
export function renderBanners() {
  const path = getPath();
  if (!path) return;
  const closed = dismissed();
  for (const view of paths[path].steps) {
    const tool = views[view];
    const card = 'card' in tool ? byId(tool.card) : null;
    const shown = card?.querySelector<HTMLElement>(':scope > .wr-banner');
    // One that is right already stays: it may have the focus, or be in the middle of a click.
    if (shown?.dataset.path === path && !closed.includes(view)) continue;
    shown?.remove();
    if (!closed.includes(view)) card?.prepend(banner(path, view));
  }
}

function banner(path: WorkflowPath, view: ViewName): HTMLElement {
  const step = stepOf(path, view);
  const close = () => {
    writeJson(studioKeys.workflowDismissed.name, [...dismissed(), view]);
    element.remove();
  };
  const element = el(
    'div',
    { class: 'wr-banner', 'data-path': path },
    el(
      'div',
      {},
      el('button', { type: 'button', class: 'wr-close', title: 'Ausblenden', 'aria-label': 'Ausblenden', onclick: close }, '✕'),
      el('b', {}, `Schritt ${step.number} von ${paths[path].steps.length} – ${step.purpose}`),
      el('br'),
      `➜ ${step.feed}`,
    ),
    neighbours(step),
  );
  return element;
}

let pop: HTMLElement | null = null;
const hiding = new Debounce(hidePop);
const hideSoon = () => hiding.start(200);

let leaveLayer = () => {};

function hidePop() {
  leaveLayer();
  pop?.classList.remove('show');
}

function ensurePop(): HTMLElement {
  const onclick = ({ target }: Event) => (target as Element).closest('[data-jump]') && hidePop();
  pop ??= document.body.appendChild(el('div', { class: 'wr-pop', onmouseenter: () => hiding.cancel(), onmouseleave: hideSoon, onclick }));
  return pop;
}

function showPopFor(button: HTMLElement) {
  hiding.cancel();
  const view = button.dataset.sideView;
  if (!isView(view)) return;
  const step = stepOf(currentPath(), view);
  const popover = ensurePop();
  fill(popover, el('b', {}, views[view].label), el('p', {}, step.purpose), el('p', {}, `➜ ${step.feed}`), neighbours(step));
  popover.classList.add('show');
  leaveLayer();
  leaveLayer = openLayer({
    element: popover,
    giveWay: hidePop,
    onKey(event) {
      if (event.key !== 'Escape') return;
      event.preventDefault();
      hidePop();
    },
  });

  const zoom = interfaceZoom();
  const box = button.getBoundingClientRect();
  const width = 250 * zoom;
  // It touches its button, so that the pointer reaches it without passing over anything else.
  const left = box.right + width > innerWidth - 8 ? box.left - width : box.right;
  const height = Math.max(180 * zoom, popover.getBoundingClientRect().height + 8);
  const top = Math.max(8, Math.min(Math.round(box.top), innerHeight - height));
  popover.style.left = `${left / zoom}px`;
  popover.style.top = `${top / zoom}px`;
}

/** Explains the tool under the pointer or the keyboard's focus, and keeps the banners on their cards. */
export function wireSidebarPopoverDelegation() {
  const nav = document.querySelector<HTMLElement>('.side-nav')!;
  const buttonAt = ({ target }: Event) => (target as Element).closest<HTMLElement>('[data-side-view]');
  let pointedAt: HTMLElement | null = null;
  nav.addEventListener('mouseover', event => {
    const button = buttonAt(event);
    if (button && button !== pointedAt) showPopFor(button);
    pointedAt = button ?? pointedAt;
  });
  nav.addEventListener('mouseleave', () => {
    pointedAt = null;
    hideSoon();
  });
  nav.addEventListener('focusin', event => {
    const button = buttonAt(event);
    if (button?.matches(':focus-visible')) showPopFor(button);
  });
  nav.addEventListener('focusout', () => pointedAt || hideSoon());
  const onClick = (event: Event) => {
    if (!buttonAt(event)) return;
    // It lies over the very tool that was asked for.
    hidePop();
    setTimeout(renderBanners, 30);
  };
  nav.addEventListener('click', onClick, true);
}
