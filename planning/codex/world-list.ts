import { el, fill } from '../../lib/ui/dom';
import { drawRows } from '../../lib/ui/rows';
import { filterPills } from '../../lib/ui/tabs';
import { part, signButton, typed } from '../controls';
import type { CodexData, WorldEntity, WorldEntityType } from '../published';
import { categories, categoryOf } from './categories';
import { codex } from './codex-data';
import { deleteWorldEntity, worldForm } from './entries';

let currentWorldFilter = 'all';

function isListed(entry: WorldEntity, search: string): boolean {
  const text = [entry.name, entry.desc, entry.location, entry.tags].join(' ').toLowerCase();
  return (currentWorldFilter === 'all' || currentWorldFilter === categoryOf(entry)) && text.includes(search);
}

function rowOf({ id, name, type, line }: { id: string; name: string; type: WorldEntityType; line: string }): HTMLElement {
  const remove = (event: Event) => {
    event.stopPropagation();
    void deleteWorldEntity({ id, name });
  };
  return el(
    'div',
    { class: 'world-entity-item', 'data-we-id': id, 'data-type': type, onclick: () => worldForm.open(id) },
    el('button', { type: 'button', class: 'world-entity-name tk-plain' }, `${categories[type].icon} ${name}`),
    el('small', {}, line),
    signButton('🗑', 'Löschen', { class: 'btn-card-micro btn-del-we', onclick: remove }),
  );
}

/** Draws the world entries that pass filter and search. */
export function renderWorldEntitiesList({ worldEntities }: CodexData = codex.read()) {
  const list = part('worldEntitiesList');
  const search = typed('worldSearchInput').toLowerCase();
  const rows = worldEntities
    .filter(entry => isListed(entry, search))
    .map(entry => ({
      id: entry.id,
      name: entry.name,
      type: categoryOf(entry),
      line: [entry.location, entry.desc || 'Keine Beschreibung'].filter(Boolean).join(' · '),
    }));
  if (rows.length) return drawRows(list, rows, rowOf);
  const hint = el('span', {}, 'Keine Einträge gefunden. Klicke auf ', el('b', {}, '„＋ Neuer Eintrag“'), '.');
  fill(list, el('p', { class: 'tk-empty' }, hint));
}

export function installWorldList() {
  part('worldSearchInput').addEventListener('input', () => renderWorldEntitiesList());
  filterPills(part('worldCategoryFilterRow'), {
    attribute: 'data-cat',
    onChoose(category) {
      currentWorldFilter = category;
      renderWorldEntitiesList();
    },
  });
}
