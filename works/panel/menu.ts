import { interfaceZoom } from '../../lib/ui/dom';
import { openLayer } from '../../lib/ui/layers';

// The menu of a book lies in the browser's top layer: the panel scrolls and would cut it off.

let open: { menu: HTMLDetailsElement; leave: () => void } | null = null;

export function closeActionsMenu() {
  if (!open) return;
  const { menu, leave } = open;
  open = null;
  leave();
  menu.open = false;
  const list = menu.querySelector<HTMLElement>('[popover]');
  if (list?.matches(':popover-open')) list.hidePopover();
}

function onToggle({ target }: Event) {
  if (!(target instanceof HTMLDetailsElement) || !target.matches('.library-more-menu')) return;
  if (!target.open) {
    if (open?.menu === target) closeActionsMenu();
    return;
  }
  closeActionsMenu();
  const list = target.querySelector<HTMLElement>('[popover]')!;
  list.showPopover();
  place(list, target.querySelector('summary')!);
  const leave = openLayer({
    element: list,
    onKey(event) {
      if (event.key !== 'Escape') return;
      event.preventDefault();
      closeActionsMenu();
      target.querySelector('summary')!.focus();
    },
  });
  open = { menu: target, leave };
}

/** Below the three dots, or above them when there is no room. */
function place(list: HTMLElement, dots: HTMLElement) {
  const zoom = interfaceZoom();
  const at = dots.getBoundingClientRect();
  const { width, height } = list.getBoundingClientRect();
  const left = Math.max(8, Math.min(at.right - width, innerWidth - width - 8));
  const below = at.bottom + 4;
  const top = below + height <= innerHeight - 8 ? below : Math.max(8, at.top - height - 4);
  list.style.left = `${left / zoom}px`;
  list.style.top = `${top / zoom}px`;
}

/** Menus open by their own; this puts them in their place, one at a time. */
export function watchActionsMenus(list: HTMLElement) {
  list.addEventListener('toggle', onToggle, true);
  document.addEventListener(
    'pointerdown',
    event => {
      if (open && !open.menu.contains(event.target as Node)) closeActionsMenu();
    },
    true,
  );
  document.addEventListener('scroll', event => event.target !== document && closeActionsMenu(), true);
  window.addEventListener('resize', closeActionsMenu);
}
