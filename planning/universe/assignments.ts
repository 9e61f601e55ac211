import { el, fill } from '../../lib/ui/dom';
import type { Field } from '../controls';
import { storedText } from '../plan';
import type { UniverseData } from '../published';
import { libraryWorks } from './universe-data';
import { type Assignment, assignmentOf } from './universe-file';

/** Stores the changed members of a work's assignment. */
type Assign = (workId: string, change: Assignment) => void;

/** The options of a choice among things with names, after one for none of them. */
export function namedOptions(none: string | null, things: readonly { id: string; name: string }[], chosen?: string): HTMLOptionElement[] {
  const options = things.map(({ id, name }) => new Option(name, id, false, id === chosen));
  return none === null ? options : [new Option(none, ''), ...options];
}

function rowOf({ id, title }: { id: string; title: string }, data: UniverseData, assign: Assign): HTMLElement {
  const place = assignmentOf(data, id);
  const seriesOf = (universeId?: string) => data.universes.find(universe => universe.id === universeId)?.series ?? [];
  const named = (member: keyof Assignment, name: string) => ({ 'data-field': member, 'aria-label': `${name} für ${title}` });
  const series = el('select', named('seriesId', 'Reihe'), ...namedOptions('Ohne Reihe', seriesOf(place.universeId), place.seriesId));
  const fields = [
    el('select', named('universeId', 'Universum'), ...namedOptions('Nicht zugeordnet', data.universes, place.universeId)),
    series,
    el('input', { ...named('position', 'Band'), type: 'number', min: 1, step: 1, value: storedText(place.position) }),
    el('input', { ...named('year', 'Handlungsjahr'), type: 'number', step: 1, value: storedText(place.year) }),
  ];
  const onchange = (event: Event) => {
    const { dataset, value } = event.target as Field;
    if (dataset.field !== 'universeId') return assign(id, { [dataset.field!]: value });
    fill(series, ...namedOptions('Ohne Reihe', seriesOf(value)));
    assign(id, { universeId: value, seriesId: '' });
  };
  return el('tr', { 'data-uv-work': id, onchange }, el('td', {}, title), ...fields.map(each => el('td', {}, each)));
}

/** The table in which every work of the library is given its universe, series, volume and year. */
export function assignmentTable(data: UniverseData, assign: Assign): HTMLElement {
  const heads = ['Werk', 'Universum', 'Reihe', 'Band', 'Handlungsjahr'].map(name => el('th', { scope: 'col' }, name));
  const rows = libraryWorks().map(work => rowOf(work, data, assign));
  return el('div', { class: 'uv-table' }, el('table', {}, el('thead', {}, el('tr', {}, ...heads)), el('tbody', {}, ...rows)));
}
