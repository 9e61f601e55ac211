import { type Child, el, fill } from '../../lib/ui/dom';
import { filterPills } from '../../lib/ui/tabs';
import type { ChangeSuggestion } from '../published';
import { findingAction, findingActions } from './findings';

type Filter = 'all' | ChangeSuggestion['type'];

const filters: [Filter, string][] = [
  ['all', 'Alle'],
  ['fehler', '🔴 Mögliche Fehler'],
  ['stil', '🟣 Stil-Vorschläge'],
];
const tags = { fehler: '🔴 Möglicher Fehler (KI)', stil: '🟣 Stilidee (KI, optional)' };

function card({ id, type, original, correction, rule }: ChangeSuggestion, selected: Set<string>) {
  const box = el('input', {
    type: 'checkbox',
    checked: selected.has(id),
    onchange: () => (box.checked ? selected.add(id) : selected.delete(id)),
  });
  return el(
    'label',
    { class: `duden-change ${type}` },
    box,
    el('span', { class: 'finding-head' }, tags[type]),
    el('span', { class: 'finding-quote' }, el('del', { class: 'diff-del' }, original), ' → ', el('ins', { class: 'diff-ins' }, correction)),
    rule ? el('small', {}, rule) : null,
  );
}

/** The suggestions with their filters and tick boxes. The ids that the author ticks go into `selected`, also when a filter hides them. */
export function suggestionList(changes: readonly ChangeSuggestion[], scope: string, selected: Set<string>): Child[] {
  const matching = (filter: Filter) => changes.filter(({ type }) => filter === 'all' || type === filter);
  const cards = el('div', { class: 'duden-changes' });
  const pills = el(
    'div',
    { class: 'tk-pills' },
    ...filters.map(([filter, label]) =>
      el('button', { type: 'button', class: 'tk-pill', 'data-filter': filter }, `${label} (${matching(filter).length})`),
    ),
  );
  const filter = filterPills<Filter>(pills, { attribute: 'data-filter', onChoose: draw });
  function draw() {
    const shown = matching(filter.value).map(change => card(change, selected));
    fill(cards, ...shown, !shown.length && el('small', {}, 'Keine Einträge in diesem Filter.'));
  }
  const selecting = (label: string, wanted: readonly ChangeSuggestion[]) =>
    findingAction(label, () => {
      selected.clear();
      for (const { id } of wanted) selected.add(id);
      draw();
    });
  const bulk = [
    selecting('Alle auswählen', changes),
    selecting('Nur Fehler auswählen', matching('fehler')),
    selecting('Alle abwählen', []),
  ];
  draw();
  return [
    el('div', { class: 'duden-tools' }, pills, findingActions(...bulk)),
    el(
      'small',
      {},
      `✨ Quelle: KI · Modell nach System-Einstellung (ggf. Cloud). ${scope} `,
      'Alle Vorschläge sind unbestätigt und standardmäßig abgewählt. Nur eindeutige, unveränderte Textstellen dürfen übernommen werden.',
    ),
    cards,
  ];
}
