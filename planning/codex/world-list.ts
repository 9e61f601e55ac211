import { holdsSearched } from '../../lib/text';
import { el, fill } from '../../lib/ui/dom';
import { drawRows } from '../../lib/ui/rows';
import { type Choice, filterPills } from '../../lib/ui/tabs';
import { emptyFields, onClick, part, signButton, typed } from '../controls';
import type { CodexData, WorldEntity, WorldEntityType } from '../published';
import { categories, categoryOf } from './categories';
import { codex } from './codex-data';
import { createNewWorldEntity, deleteWorldEntity, worldForm } from './entries';

let categoryFilter: Choice<string>;

function isListed(entry: WorldEntity, search: string): boolean {
  const text = [entry.name, entry.desc, entry.location, entry.tags].join(' ');
  return ['all', categoryOf(entry)].includes(categoryFilter.value) && holdsSearched(text, search);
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
  const search = typed('worldSearchInput');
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

/** A new entry is seen, whatever the list was filtered by. */
async function addEntry() {
  if (!(await createNewWorldEntity())) return;
  emptyFields('worldSearchInput');
  categoryFilter.choose('all');
  part('worldEntitiesList').lastElementChild?.scrollIntoView({ block: 'nearest' });
}

export function installWorldList() {
  part('worldSearchInput').addEventListener('input', () => renderWorldEntitiesList());
  categoryFilter = filterPills(part('worldCategoryFilterRow'), { attribute: 'data-cat', onChoose: () => renderWorldEntitiesList() });
  onClick({ createWorldEntityBtn: addEntry });
}
