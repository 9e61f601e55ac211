import { el } from '../../lib/ui/dom';
import { setTick, tickWhenWritten } from '../../lib/ui/written';

/** One control of a form, named after the member of the record that it edits. Without further details it is a checkbox. */
export type Field<Name extends string = string> = readonly [name: Name, label: string, details?: Details];

type Details =
  | { min: number; max: number; step: number; unit?: string }
  | { lines: number; wide?: true; placeholder?: string; maxlength?: number }
  | { options: Record<string, string> };

export interface FieldGroup<Name extends string = string> {
  title: string;
  fields: readonly Field<Name>[];
}

type Control = HTMLInputElement | HTMLTextAreaElement | HTMLSelectElement;

const isFlag = (control: Control): control is HTMLInputElement => control.type === 'checkbox';

/** The controls of one record. Each names its member in an attribute: one for checkboxes, one for all others. */
export class RecordFields<Values extends object> {
  readonly #controls = new Map<string, Control>();

  constructor(
    private readonly flagAttribute: string,
    private readonly valueAttribute: string,
  ) {}

  /** Builds labelled controls, two in a row where there is room. */
  build(fields: readonly Field<keyof Values & string>[]): HTMLElement {
    return el('div', { class: 'tk-fields setting-fields' }, ...fields.map(field => this.#labelled(field)));
  }

  control(name: keyof Values & string): Control {
    return this.#controls.get(name)!;
  }

  fill(values: Partial<Values>) {
    for (const [name, control] of this.#controls) {
      const value: unknown = Reflect.get(values, name);
      if (isFlag(control)) setTick(control, !!value);
      else control.value = String(value ?? '');
    }
  }

  /** What the controls show, disabled ones too. An empty number field counts as 0. */
  read(): Partial<Values> {
    const shownBy = (control: Control) =>
      isFlag(control) ? control.checked : control.type === 'number' ? Number(control.value) : control.value;
    return Object.fromEntries([...this.#controls].map(([name, control]) => [name, shownBy(control)])) as Partial<Values>;
  }

  #labelled([name, label, details]: Field): HTMLElement {
    const control = details ? controlFor(details) : el('input', { type: 'checkbox' });
    control.setAttribute(details ? this.valueAttribute : this.flagAttribute, name);
    this.#controls.set(name, control);
    // Whoever writes a text wants to see it in the book.
    const box = name.endsWith('Text') && this.#controls.get(name.replace(/Text$/, 'Enabled'));
    if (box && isFlag(box)) tickWhenWritten(control, box);
    if (!details) return el('label', { class: 'tk-check' }, control, label);
    const unit = 'unit' in details && details.unit;
    return el(
      'label',
      { class: 'wide' in details ? 'tk-field tk-full' : 'tk-field' },
      el('span', {}, label),
      unit ? el('span', { class: 'setting-measure' }, control, unit) : control,
    );
  }
}

function controlFor(details: Details): Control {
  if ('options' in details) {
    return el('select', {}, ...Object.entries(details.options).map(([value, text]) => el('option', { value }, text)));
  }
  if ('min' in details) return el('input', { type: 'number', min: details.min, max: details.max, step: details.step });
  const { lines, placeholder, maxlength } = details;
  return lines > 1 ? el('textarea', { rows: lines, placeholder }) : el('input', { type: 'text', placeholder, maxlength });
}
