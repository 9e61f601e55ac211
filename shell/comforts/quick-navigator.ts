import { byId, el } from '../../lib/ui/dom';

const sideButtons = () => document.querySelectorAll<HTMLButtonElement>('.side-nav button');
const toolOf = (button: HTMLElement) => button.dataset.sideView || button.id.replace('NavBtn', '');

/** Puts a list of the tools into the document strip, for when the sidebar is folded away. */
export function installQuickNavigator() {
  const options = [...sideButtons()].map(button => {
    const icon = button.querySelector('.ico')?.textContent ?? '';
    const name = [...button.childNodes]
      .filter(node => node.nodeType === Node.TEXT_NODE)
      .map(node => node.textContent)
      .join('');
    return el('option', { value: toolOf(button), disabled: button.disabled }, `${icon} ${name.trim()}`);
  });
  const select = el('select', { id: 'quickToolSelect', 'aria-label': 'Werkzeug wählen' }, ...options);
  // Some tools become available only after this list was made.
  for (const event of ['pointerdown', 'focus']) {
    select.addEventListener(event, () => {
      for (const [index, button] of [...sideButtons()].entries()) options[index]!.disabled = button.disabled;
    });
  }
  select.addEventListener('change', () => {
    (document.querySelector<HTMLElement>(`.side-nav [data-side-view="${select.value}"]`) ?? byId(`${select.value}NavBtn`))?.click();
  });
  // Not only a click changes the tool: so does leaving a view that fills the window.
  const follow = () => {
    const active = document.querySelector<HTMLElement>('.side-nav button.active');
    if (active) select.value = toolOf(active);
  };
  const observer = new MutationObserver(follow);
  for (const button of sideButtons()) observer.observe(button, { attributeFilter: ['class'] });
  follow();
  document.querySelector('.document-history')!.after(el('div', { id: 'quickToolNav' }, select));
}
