/** Dropdowns that the page draws in the place of a select. The select stays, unseen, and remains the truth. */
import { el, fill } from '../../lib/ui/dom';
import { openLayer } from '../../lib/ui/layers';
import { showChoice } from '../routing/selects';

/** Closes the one dropdown that is open. */
let closeOpen = () => {};

function moveFocus(menu: HTMLElement, event: KeyboardEvent) {
  const items = [...menu.querySelectorAll('button')];
  // This is -1 when no item has the focus; ArrowDown then leads to the first item.
  const at = items.indexOf(document.activeElement as HTMLButtonElement);
  // There is no wrapping: on the last of four items ArrowDown gives 4, where there is no item, and
  // the focus stays. Other keys give undefined and keep their normal effect.
  const to = { ArrowDown: at + 1, ArrowUp: at - 1, Home: 0, End: items.length - 1 }[event.key];
  if (to === undefined) return;
  event.preventDefault();
  items[to]?.focus();
}

function makeWineSafeSelect(select: HTMLSelectElement) {
  // The mark is set below, so a select that is already drawn doesn't get a second wrapper.
  if (select.dataset.wineSafe) return;
  const name = select.getAttribute('aria-label') ?? select.labels[0]?.firstElementChild?.textContent;
  const button = el(
    'button',
    { type: 'button', class: 'wine-safe-select-button', 'aria-haspopup': 'listbox', 'aria-expanded': 'false', 'aria-description': name },
    el('span', { class: 'wine-safe-select-text' }),
    el('span', { class: 'wine-safe-select-arrow', 'aria-hidden': 'true' }, '▼'),
  );
  const menu = el('div', { class: 'wine-safe-select-menu', role: 'listbox', 'aria-label': name });
  const wrapper = el('div', { class: 'wine-safe-select' }, button, menu);

  // A value set by script fires no change event, so one is sent by hand. It comes after the value
  // is set, because listeners read it from the select, and it also brings fillMenu to redraw the
  // menu.
  function choose(value: string) {
    select.value = value;
    closeOpen();
    button.focus();
    select.dispatchEvent(new Event('change', { bubbles: true }));
  }

  function fillMenu() {
    // Filling replaces the buttons and would lose a focus inside the menu, so it is noted first
    // and then given to the chosen item.
    const hadFocus = menu.contains(document.activeElement);
    const items = [...select.options].map(({ value, text }) => {
      const isChosen = value === select.value;
      const look = { class: isChosen ? 'wine-safe-select-option selected' : 'wine-safe-select-option', 'aria-selected': String(isChosen) };
      return el(
        'button',
        { type: 'button', role: 'option', tabindex: -1, 'data-value': value, ...look, onclick: () => choose(value) },
        text,
      );
    });
    fill(menu, ...items);
    showChoice(select);
    if (hadFocus) focusChosen();
  }

  const focusChosen = () => menu.querySelector<HTMLElement>('.selected')?.focus();

  function markOpen(isOpen: boolean) {
    for (const element of [menu, wrapper]) element.classList.toggle('open', isOpen);
    button.setAttribute('aria-expanded', String(isOpen));
  }

  function onKey(event: KeyboardEvent) {
    if (event.key !== 'Escape' && event.key !== 'Tab') return moveFocus(menu, event);
    // Tab keeps its default: the focus returns to the button, and the browser moves on from there.
    if (event.key === 'Escape') event.preventDefault();
    closeOpen();
    button.focus();
  }

  function toggle() {
    // Must be read before closeOpen, which removes the class. As closeOpen is shared by all
    // dropdowns, it also closes another one that is open.
    const wasOpen = menu.classList.contains('open');
    closeOpen();
    if (wasOpen) return;
    fillMenu();
    markOpen(true);
    menu.scrollIntoView({ block: 'nearest' });
    focusChosen();
    const leaveLayer = openLayer({ element: menu, onKey });
    // Clicks inside the wrapper are left to the button and the options. Listening in the capture
    // phase also notices clicks whose propagation is stopped further down.
    const closeFromOutside = ({ target }: Event) => wrapper.contains(target as Node) || closeOpen();
    document.addEventListener('click', closeFromOutside, true);
    closeOpen = () => {
      // Resets itself first, so that a further call does nothing. The listener goes only if it is
      // removed with the same function and the same capture flag.
      closeOpen = () => {};
      leaveLayer();
      document.removeEventListener('click', closeFromOutside, true);
      markOpen(false);
    };
  }

  button.addEventListener('click', toggle);
  button.addEventListener('keydown', event => {
    if (event.key !== 'ArrowDown' && event.key !== 'ArrowUp') return;
    event.preventDefault();
    toggle();
  });
  // Inside a label, a click would go on to the unseen select.
  wrapper.addEventListener('click', event => event.preventDefault());
  // Whatever focuses the unseen select, such as a click on its label, lands on the visible button.
  select.addEventListener('focus', () => button.focus());
  select.addEventListener('change', fillMenu);
  // Options exchanged by script, as updateTestModelDropdown does, fire no change event; the
  // observer catches them.
  new MutationObserver(fillMenu).observe(select, { childList: true, subtree: true });

  select.dataset.wineSafe = '1';
  select.classList.add('wine-safe-original');
  select.tabIndex = -1;
  select.setAttribute('aria-hidden', 'true');
  select.after(wrapper);
  // The first filling is done by hand, since neither a change nor a mutation has triggered it yet.
  fillMenu();
}

/** Draws a dropdown for each routing select and for the two of the connection test. */
export function initializeWineSafeSelects() {
  for (const select of document.querySelectorAll<HTMLSelectElement>('select.routing-select, #testProviderSelect, #testModelSelect'))
    makeWineSafeSelect(select);
}
