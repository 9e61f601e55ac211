import { Debounce } from '../../lib/async/clock';
import { byId, el } from '../../lib/ui/dom';
import { closePopover, openPopover } from '../../lib/ui/popover';
import { markerColours, standardColours, themeColours } from './palette-colours';

/** Connects the palettes for text colour and marker. `choose` gets the colour, "transparent" for no marker. */
export function installColourPalettes(choose: { text: (colour: string) => void; marker: (colour: string) => void }) {
  wire('textColor', choose.text, [grid('Themenfarben', themeColours), grid('Standardfarben', standardColours)]);
  wire('highlightColor', choose.marker, [
    grid('Marker-Farben', markerColours),
    grid('Standardfarben', standardColours),
    [swatch('transparent', 'Keine Markierung', 'Keine Markierung')],
  ]);
}

function grid(label: string, rows: typeof themeColours): Node[] {
  return [el('small', {}, label), el('div', { class: 'tk-swatches' }, ...rows.flat().map(([colour, name]) => swatch(colour, name)))];
}

function swatch(colour: string, name: string, text?: string) {
  const button = el('button', { type: 'button', class: 'color-swatch', 'data-color': colour, title: name, 'aria-label': name }, text);
  if (!text) button.style.background = colour;
  return button;
}

function wire(id: 'textColor' | 'highlightColor', choose: (colour: string) => void, content: Node[][]) {
  const trigger = byId(`${id}Trigger`);
  const element = byId(`${id}Popup`);
  const input = byId<HTMLInputElement>(id);
  if (!trigger || !element || !input) return;
  const more = el('button', { type: 'button', class: 'color-swatch-more', 'data-target': id }, 'Weitere Farben…');
  element.replaceChildren(...content.flat(), more);

  trigger.addEventListener('click', () => {
    if (element.hidden) openPopover(element, trigger, { display: 'block', onKey: event => walkSwatches(element, event) });
    else closePopover(element);
  });
  // Neither swatches nor the space between them take the focus from the sheet.
  element.addEventListener('mousedown', event => event.preventDefault());
  element.addEventListener('click', event => {
    const button = (event.target as Element).closest('button');
    if (!button) return;
    closePopover(element);
    if (button === more) input.showPicker();
    else choose(button.dataset.color!);
  });
  // The chooser tells every colour on the way; the text follows at each rest.
  const follow = new Debounce(() => choose(input.value));
  input.addEventListener('input', () => follow.start(200));
}

/** Arrow keys walk through the swatches, starting from the trigger. */
function walkSwatches(element: HTMLElement, event: KeyboardEvent) {
  const step = { ArrowRight: 1, ArrowLeft: -1, ArrowDown: 10, ArrowUp: -10 }[event.key];
  if (!step) return;
  event.preventDefault();
  const buttons = [...element.querySelectorAll<HTMLElement>('button')];
  const now = buttons.indexOf(document.activeElement as HTMLElement);
  buttons[now < 0 ? 0 : Math.min(buttons.length - 1, Math.max(0, now + step))]!.focus();
}
