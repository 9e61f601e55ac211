import { oncePerFrame } from '../../lib/async/once-per-frame';
import { el } from '../../lib/ui/dom';

type NumberField = Pick<HTMLInputElement, 'value' | 'step' | 'min' | 'max'>;

const decimalsOf = (text: string) => /\.(\d+)/.exec(text)?.[1]?.length ?? 0;

function numberIn(text: string, otherwise: number): number {
  const number = Number.parseFloat(text);
  return Number.isFinite(number) ? number : otherwise;
}

/** The text of a field one step up or down, within its limits and with no fewer decimals than it had. */
export function steppedValue({ value, step, min, max }: NumberField, direction: 1 | -1): string {
  const size = Number(step) > 0 ? Number(step) : 1;
  const next = numberIn(value, numberIn(min, 0)) + direction * size;
  const within = Math.min(numberIn(max, Infinity), Math.max(numberIn(min, -Infinity), next));
  return within.toFixed(Math.min(20, Math.max(decimalsOf(String(size)), decimalsOf(value))));
}

function stepInput(input: HTMLInputElement, direction: 1 | -1) {
  if (input.disabled) return;
  input.value = steppedValue(input, direction);
  for (const type of ['input', 'change']) input.dispatchEvent(new Event(type, { bubbles: true }));
}

function makeButton(input: HTMLInputElement, direction: 1 | -1, sign: string, title: string) {
  const button = el('button', { type: 'button', title, 'aria-label': title, tabindex: -1 }, sign);
  let timer: ReturnType<typeof setTimeout> | undefined;
  const repeat = (delay: number) => {
    stepInput(input, direction);
    if (!input.disabled) timer = setTimeout(repeat, delay, 70);
  };
  button.addEventListener('pointerdown', event => {
    if (event.button !== 0) return;
    clearTimeout(timer);
    repeat(470);
  });
  for (const type of ['pointerup', 'pointerleave', 'pointercancel']) button.addEventListener(type, () => clearTimeout(timer));
  // The focus stays where it is, and the label around the field doesn't pass the click on.
  for (const type of ['mousedown', 'click']) button.addEventListener(type, event => event.preventDefault());
  return button;
}

function enhance(input: HTMLInputElement) {
  input.dataset.ktStepper = '1';
  const buttons = [makeButton(input, -1, '−', 'Verringern'), makeButton(input, 1, '+', 'Erhöhen')] as const;
  const row = el('span', { class: 'kt-stepper' });
  // The label would name the first control in it, a button now, and count the buttons among its words.
  const label = input.closest('label');
  if (label && input.id) {
    label.htmlFor = input.id;
    input.ariaLabel = label.textContent;
  }
  input.replaceWith(row);
  row.append(buttons[0], input, buttons[1]);
  const follow = () => {
    for (const button of buttons) button.disabled = input.disabled;
  };
  new MutationObserver(follow).observe(input, { attributeFilter: ['disabled'] });
  follow();
}

/** Puts "−" and "+" beside every number field in these areas, also beside one that comes later. Holding a button repeats its step. */
export function installSteppers(areas: Element[]) {
  const scan = () => {
    for (const area of areas) area.querySelectorAll<HTMLInputElement>('input[type=number]:not([data-kt-stepper])').forEach(enhance);
  };
  const observer = new MutationObserver(oncePerFrame(scan));
  scan();
  for (const area of areas) observer.observe(area, { childList: true, subtree: true });
}
