import { Debounce } from '../../lib/async/clock';
import { byId, el, hide, show } from '../../lib/ui/dom';
import { openLayer } from '../../lib/ui/layers';
import { markerColours, standardColours, themeColours } from './palette-colours';

interface Palette {
  trigger: HTMLElement;
  element: HTMLElement;
  /** Takes any colour that the swatches don't offer. */
  input: HTMLInputElement;
  /** The palette's place in the ribbon. While open it floats above everything else. */
  home: { parent: Element; before: Element | null };
}

let open: { palette: Palette; leaveLayer: () => void } | null = null;

/** Connects the palettes for text colour and marker. `choose` gets the colour, "transparent" for no marker. */
export function installColourPalettes(choose: { text: (colour: string) => void; marker: (colour: string) => void }) {
  wire('textColor', choose.text, [grid('Themenfarben', themeColours), grid('Standardfarben', standardColours)]);
  wire('highlightColor', choose.marker, [
    grid('Marker-Farben', markerColours),
    grid('Standardfarben', standardColours),
    [swatch('transparent', 'Keine Markierung', 'Keine Markierung')],
  ]);
  document.addEventListener('click', event => {
    const target = event.target as Node;
    if (open && !open.palette.element.contains(target) && !open.palette.trigger.contains(target)) closePalette();
  });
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
  const palette: Palette = { trigger, element, input, home: { parent: element.parentElement!, before: element.nextElementSibling } };

  trigger.addEventListener('click', () => (open?.palette === palette ? closePalette() : openPalette(palette)));
  // Neither swatches nor the space between them take the focus from the sheet.
  element.addEventListener('mousedown', event => event.preventDefault());
  element.addEventListener('click', event => {
    const button = (event.target as Element).closest('button');
    if (button === more) openColourChooser(palette);
    else if (button?.dataset.color) {
      closePalette();
      choose(button.dataset.color);
    }
  });
  // The chooser tells every colour on the way; the text follows at each rest.
  const follow = new Debounce(() => choose(input.value));
  input.addEventListener('input', () => follow.start(200));
}

/** The browser shows its own chooser beside the hidden input, so that has to stand where the palette was. */
function openColourChooser(palette: Palette) {
  closePalette();
  palette.input.showPicker();
}

function openPalette(palette: Palette) {
  closePalette();
  const { trigger, element } = palette;
  const { left, top, bottom } = trigger.getBoundingClientRect();
  document.body.append(element);
  show(element, 'block');
  element.dataset.floating = '1';
  Object.assign(element.style, { left: `${left}px`, top: `${bottom + 6}px` });
  trigger.setAttribute('aria-expanded', 'true');
  const leaveLayer = openLayer({ element, onKey: event => onKey(palette, event) });
  open = { palette, leaveLayer };
  requestAnimationFrame(() => {
    const box = element.getBoundingClientRect();
    if (box.right > innerWidth - 8) element.style.left = `${Math.max(8, innerWidth - box.width - 8)}px`;
    if (box.bottom > innerHeight - 8 && top - box.height - 6 >= 8) element.style.top = `${top - box.height - 6}px`;
  });
}

function closePalette() {
  if (!open) return;
  const { palette, leaveLayer } = open;
  const { element, trigger, home } = palette;
  open = null;
  leaveLayer();
  const focused = element.contains(document.activeElement);
  hide(element);
  delete element.dataset.floating;
  element.removeAttribute('style');
  home.parent.insertBefore(element, home.before?.parentElement === home.parent ? home.before : null);
  trigger.setAttribute('aria-expanded', 'false');
  if (focused) trigger.focus();
}

/** Arrow keys walk through the swatches, starting from the trigger. */
function onKey({ element }: Palette, event: KeyboardEvent) {
  if (event.key === 'Escape') closePalette();
  else {
    const step = { ArrowRight: 1, ArrowLeft: -1, ArrowDown: 10, ArrowUp: -10 }[event.key];
    if (!step) return;
    const buttons = [...element.querySelectorAll<HTMLElement>('button')];
    const now = buttons.indexOf(document.activeElement as HTMLElement);
    buttons[now < 0 ? 0 : Math.min(buttons.length - 1, Math.max(0, now + step))]!.focus();
  }
  event.preventDefault();
}
