import { interfaceZoom, isShown } from '../../lib/ui/dom';
import { focusHome } from '../../lib/ui/focus';
import { placeBeside } from '../../lib/ui/popover';
import { endClick } from '../../lib/ui/second-click';

const panels = () => document.querySelectorAll<HTMLElement>('.menu-dropdown-panel');
const isOpen = (panel: HTMLElement) => !panel.hidden && panel.classList.contains('show-menu');

const isChoice = (target: Element) => !!target.closest('.menu-entry:not(.submenu-trigger)');

const openers: ((panel: HTMLElement) => void)[] = [];

/** Calls back right before a menu shows, so that its entries can say what is possible now. */
export function beforeMenuOpens(update: (panel: HTMLElement) => void) {
  openers.push(update);
}

/** Closes every menu of the menu bar. */
export function closeAllMenus() {
  const focused = document.activeElement?.closest('.menu-dropdown-panel')?.previousElementSibling;
  if (focused instanceof HTMLElement) focused.focus();
  for (const panel of panels()) {
    panel.hidden = true;
    panel.classList.remove('show-menu');
  }
  for (const wrapper of document.querySelectorAll('.menu-dropdown-wrapper')) {
    wrapper.classList.remove('active');
    wrapper.querySelector('.menu-dropdown-trigger')?.setAttribute('aria-expanded', 'false');
  }
}

const triggers = () => [...document.querySelectorAll<HTMLElement>('.topbar .menu-dropdown-trigger')];

/** The menu that the mouse has opened by passing from another one. The click that was meant to open it leaves it open. */
let passedTo: HTMLElement | null = null;

/** Opens and closes the menus of the top bar; at most one is open. */
export function installMenuBar() {
  window.closeAllMenus = closeAllMenus;
  for (const trigger of triggers()) {
    const panel = trigger.parentElement?.querySelector<HTMLElement>('.menu-dropdown-panel');
    if (!panel) {
      console.warn('[Menü] Button oder Panel fehlt:', trigger, panel);
      continue;
    }
    trigger.addEventListener('click', event => {
      event.preventDefault();
      event.stopPropagation();
      const closes = isOpen(panel) && passedTo !== panel;
      passedTo = null;
      closeAllMenus();
      if (!closes) open(trigger, panel);
    });
    trigger.addEventListener('pointerenter', () => {
      if (isOpen(panel) || ![...panels()].some(isOpen)) return;
      closeAllMenus();
      open(trigger, panel);
      passedTo = panel;
    });
    trigger.parentElement!.addEventListener('keydown', event => {
      moveFocus(event, trigger, panel);
      moveSideways(event, trigger, panel);
    });
    panel.addEventListener('click', event => event.detail === 0 && writeOnAfter(event), true);
    for (const submenu of panel.querySelectorAll<HTMLElement>('.menu-submenu-wrapper')) {
      submenu.addEventListener('pointerenter', () => placeSubmenu(submenu));
      submenu.addEventListener('focusin', () => placeSubmenu(submenu));
    }
  }
  document.addEventListener('click', event => {
    const target = event.target as Element;
    const inside = target.closest('.menu-dropdown-panel,.menu-dropdown-trigger');
    if (!inside || isChoice(target)) closeAllMenus();
  });
}

/**
 * Whoever has chosen an entry by keys writes on in the text, also after what it opens has closed. Only Escape leads back to the menu's
 * button. A second Enter right behind the first one belongs to it and writes nothing.
 */
function writeOnAfter({ target }: Event) {
  if (!isChoice(target as Element) || !document.activeElement?.closest('.menu-dropdown-panel')) return;
  closeAllMenus();
  focusHome();
  const next = new AbortController();
  const onNext = (event: Event) => {
    next.abort();
    const isEnter = event instanceof KeyboardEvent && event.key === 'Enter';
    if (!isEnter || !(event.target as Element).closest('.page-editor')) return;
    event.preventDefault();
    event.stopImmediatePropagation();
  };
  for (const type of ['keydown', 'pointerdown']) addEventListener(type, onNext, { capture: true, signal: next.signal });
  setTimeout(() => next.abort(), 1500);
}

function open(trigger: HTMLElement, panel: HTMLElement) {
  for (const update of openers) update(panel);
  panel.hidden = false;
  panel.style.display = '';
  panel.classList.add('show-menu');
  panel.scrollTop = 0;
  endClick();
  trigger.setAttribute('aria-expanded', 'true');
  trigger.closest('.menu-dropdown-wrapper')?.classList.add('active');
}

/** Up and down walk through the entries of the open menu. */
function moveFocus(event: KeyboardEvent, trigger: HTMLElement, panel: HTMLElement) {
  if (event.key !== 'ArrowDown' && event.key !== 'ArrowUp') return;
  event.preventDefault();
  if (!isOpen(panel)) trigger.click();
  const entries = [...panel.querySelectorAll<HTMLButtonElement>('.menu-entry:enabled')].filter(isShown);
  const now = entries.indexOf(document.activeElement as HTMLButtonElement);
  const next = event.key === 'ArrowDown' ? now + 1 : Math.max(now, 0) - 1;
  entries.at(next % entries.length)?.focus();
}

/** Right and left lead into a submenu and out of it, else to the next menu. */
function moveSideways(event: KeyboardEvent, trigger: HTMLElement, panel: HTMLElement) {
  if (event.key !== 'ArrowRight' && event.key !== 'ArrowLeft') return;
  event.preventDefault();
  const forward = event.key === 'ArrowRight';
  const now = document.activeElement!;
  const submenu = now.closest('.menu-submenu-wrapper');
  const isOpener = now.matches('.submenu-trigger');
  if (submenu && forward === isOpener) {
    submenu.querySelector<HTMLElement>(isOpener ? '.menu-submenu-panel .menu-entry:enabled' : '.submenu-trigger')?.focus();
    return;
  }
  const all = triggers();
  const next = all.at((all.indexOf(trigger) + (forward ? 1 : -1)) % all.length)!;
  const wasOpen = isOpen(panel);
  next.focus();
  if (wasOpen) next.click();
}

/**
 * Puts a submenu beside its opener, wherever the window has room for it. It stands fixed in the window, because a long menu
 * scrolls and would cut it off.
 */
function placeSubmenu(wrapper: HTMLElement) {
  const submenu = wrapper.querySelector<HTMLElement>('.menu-submenu-panel');
  if (!submenu) return;
  const zoom = interfaceZoom();
  placeBeside(submenu, wrapper, { side: 'right', gap: -4 * zoom, shift: -7 * zoom });
}
