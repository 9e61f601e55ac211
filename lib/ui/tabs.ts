import { hide, show } from './dom';

/** A row of buttons of which one is chosen. */
export interface Choice<T extends string> {
  readonly value: T;
  /** Chooses as a click would, and tells of it also when it was chosen already. */
  choose(value: T): void;
}

interface ChoiceOptions<T extends string> {
  /** The attribute that holds a button's value: "data-backuptab". */
  attribute: string;
  onChoose?: (value: T) => void;
}

/** Listens at the container, so buttons may be drawn anew at any time. The one with the class `active` is the chosen one. */
function oneOf<T extends string>(
  container: HTMLElement,
  { attribute, onChoose }: ChoiceOptions<T>,
  mark: (button: HTMLElement, isChosen: boolean) => void,
): Choice<T> {
  const buttons = () => [...container.querySelectorAll<HTMLElement>(`[${attribute}]`)];
  const valueIn = (button: Element | null | undefined) => button?.getAttribute(attribute) as T;
  let value = valueIn(buttons().find(button => button.classList.contains('active')) ?? buttons()[0]);
  const markAll = () => {
    for (const button of buttons()) {
      button.classList.toggle('active', valueIn(button) === value);
      mark(button, valueIn(button) === value);
    }
  };
  const choose = (chosen: T) => {
    value = chosen;
    markAll();
    onChoose?.(chosen);
  };
  container.addEventListener('click', event => {
    const button = (event.target as Element).closest(`[${attribute}]`);
    if (button && container.contains(button)) choose(valueIn(button));
  });
  markAll();
  return {
    get value() {
      return value;
    },
    choose,
  };
}

/** Pills that filter a list. */
export function filterPills<T extends string>(row: HTMLElement, options: ChoiceOptions<T>): Choice<T> {
  return oneOf(row, options, (pill, isChosen) => pill.setAttribute('aria-pressed', String(isChosen)));
}

interface TabOptions<T extends string> extends ChoiceOptions<T> {
  /** The content that belongs to a tab. */
  panel: (value: T) => HTMLElement | null;
}

/** Tabs that each show one panel. `list` holds nothing but them; arrow keys lead from one to the next. */
export function tabs<T extends string>(list: HTMLElement, options: TabOptions<T>): Choice<T> {
  list.role = 'tablist';
  list.addEventListener('keydown', event => {
    const step = { ArrowLeft: -1, ArrowRight: 1 }[event.key];
    if (!step) return;
    event.preventDefault();
    const all = [...list.querySelectorAll<HTMLElement>('[role=tab]:not([hidden],:disabled)')];
    const next = all.at((all.indexOf(event.target as HTMLElement) + step) % all.length);
    next?.focus();
    next?.click();
  });
  return oneOf(list, options, (tab, isChosen) => {
    tab.role = 'tab';
    tab.setAttribute('aria-selected', String(isChosen));
    tab.tabIndex = isChosen ? 0 : -1;
    const panel = options.panel(tab.getAttribute(options.attribute) as T);
    panel?.classList.toggle('active', isChosen);
    if (isChosen) show(panel);
    else hide(panel);
  });
}
