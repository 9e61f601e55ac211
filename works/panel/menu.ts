import { closePopover, openPopover } from '../../lib/ui/popover';

// The menu of a book lies in the browser's top layer: the panel scrolls and would cut it off.

let open: HTMLElement | null = null;

export function closeActionsMenu() {
  closePopover(open);
}

/** Gives the keyboard to the menu of a book when nothing has it: drawing the list anew has taken away the button that had. */
export function refocusMenuOf(id: string | undefined) {
  if (id === undefined || document.activeElement !== document.body) return;
  document.querySelector<HTMLElement>(`[data-work-id="${CSS.escape(id)}"] .library-more-menu > summary`)?.focus({ preventScroll: true });
}

function onToggle({ target: menu }: Event) {
  if (!(menu instanceof HTMLDetailsElement) || !menu.matches('.library-more-menu')) return;
  const list = menu.querySelector<HTMLElement>('[popover]')!;
  if (!menu.open) return closePopover(list);
  closeActionsMenu();
  open = list;
  openPopover(list, menu.querySelector('summary')!, {
    align: 'end',
    gap: 4,
    onClose() {
      open = null;
      menu.open = false;
    },
  });
}

/** Menus open by their own; this puts them in their place, one at a time. */
export function watchActionsMenus(list: HTMLElement) {
  list.addEventListener('toggle', onToggle, true);
  document.addEventListener('scroll', event => event.target !== document && closeActionsMenu(), true);
}
