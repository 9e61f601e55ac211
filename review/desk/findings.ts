import { type Child, el } from '../../lib/ui/dom';

// The parts that the desk's reports are made of.

/** A small button in a report. */
export function findingAction(label: Child, onclick: (event: MouseEvent) => unknown, more: Record<string, string | number> = {}) {
  return el('button', { type: 'button', ...more, class: `tk-quiet tk-small ${more.class ?? ''}`.trim(), onclick }, label);
}

/** The row of such buttons at the foot of a finding. */
export const findingActions = (...buttons: Child[]) => el('div', { class: 'finding-actions' }, ...buttons);

/** The green box for a check that found nothing. */
export const findingClear = (headline: string, text: string) =>
  el('div', { class: 'finding-clear' }, el('b', {}, headline), el('span', {}, text));
