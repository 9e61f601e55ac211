import { journalTrouble, watchJournal } from '../../lib/store/key-journal';
import { byId, setText } from '../../lib/ui/dom';
import { askFor, confirmDeletion, onClick, part } from '../controls';
import { freshId, removeFrom } from '../plan';
import type { CodexCharacter, WorldEntity } from '../published';
import { categories, categoryOf } from './categories';
import { codex } from './codex-data';
import { EntryForm } from './entry-form';
import { characterTabs, worldTabs } from './form-fields';
import { freePlace } from './free-place';
import { addRelationFrom, touches } from './relations';

export const characterForm = new EntryForm<CodexCharacter>({
  prefix: 'char',
  dialog: 'charDetailModal',
  title: 'modalCharName',
  tabs: characterTabs,
  entries: ({ chars }) => chars,
  head({ role, age }) {
    setText('modalCharRoleDot', `● ${role || 'Figur'}`);
    setText('modalCharAgeBadge', age || '–');
    showSaveState();
  },
  relationList: 'charRelationsList',
  noRelations: 'Noch keine Beziehungen verknüpft.',
});

export const worldForm = new EntryForm<WorldEntity>({
  prefix: 'world',
  dialog: 'worldEntityModal',
  title: 'modalWorldTitle',
  tabs: worldTabs,
  entries: ({ worldEntities }) => worldEntities,
  head(entry) {
    const { icon, label } = categories[categoryOf(entry)];
    setText('modalWorldCatDot', `${icon} ${label}`);
    setText('modalWorldLocBadge', entry.location || '–');
    showSaveState();
  },
  shown: entry => ({ type: categoryOf(entry) }),
  relationList: 'worldRelationsList',
  noRelations: 'Noch keine Beziehungen auf dem Denkbrett verknüpft.',
});

function showSaveState() {
  const isRefused = codex.hasRefusedChange || journalTrouble() !== null;
  setText('charSaveIndicator', isRefused ? '⚠️ Nicht gespeichert' : '✓ Automatisch gespeichert');
  part('charSaveIndicator').className = isRefused ? 'tk-status is-bad' : 'tk-status is-ok';
  part('worldSaveIndicator').hidden = !isRefused;
}

/** New cards lie near the board's corner, each a little elsewhere and on no other. */
function nearCorner(least: number, spread: number) {
  const scatter = () => least + Math.floor(Math.random() * spread);
  const { chars, worldEntities } = codex.read();
  const width = Math.max(part('denkbrettBoard').clientWidth, part('pinnedDenkbrettBoard').clientWidth);
  return freePlace({ x: scatter(), y: scatter() }, [...chars, ...worldEntities], width);
}

/** Most new cards lie below a board's edge, and in a small window that lies below the panel's. They are drawn in the next frame. */
function showOnBoards(id: string) {
  requestAnimationFrame(() => {
    for (const board of ['denkbrettBoard', 'pinnedDenkbrettBoard']) byId(`node_${board}_${id}`)?.scrollIntoView({ block: 'nearest' });
  });
}

async function addNewChar() {
  const name = (await askFor('Figuren-Steckbrief', 'Name der neuen Figur:', 'Neue Figur', 'FIGURENWELT'))?.trim();
  if (!name) return;
  const id = freshId('c_', codex.read().chars);
  codex.change(({ chars }) => chars.push({ id, name, role: 'Nebenfigur', age: '–', desc: '', ...nearCorner(20, 60) }));
  showOnBoards(id);
  characterForm.open(id);
}

/** Asks for a name and opens the form of the new world entry. False when the author gave none. */
export async function createNewWorldEntity(): Promise<boolean> {
  const name = (await askFor('Welten- & Schauplatz-Kodex', 'Name des Schauplatzes / Eintrags:', 'Neuer Schauplatz', 'WELTENBAU'))?.trim();
  if (!name) return false;
  const id = freshId('we_', codex.read().worldEntities);
  const senses = { smell: '', light: '', sound: '', touch: '' };
  const texts = { location: '', desc: '', tags: '', senses, history: '', secrets: '', rules: '', leader: '' };
  codex.change(({ worldEntities }) => worldEntities.push({ id, type: 'place', name, ...texts, ...nearCorner(40, 80) }));
  showOnBoards(id);
  worldForm.open(id);
  return true;
}

function deleteObject(list: 'chars' | 'worldEntities', id: string) {
  codex.change(data => {
    removeFrom<{ id: string }>(data[list], object => object.id === id);
    removeFrom(data.relations, touches(id));
  });
}

async function deleteCharacter() {
  const character = characterForm.entry;
  if (!character) return;
  const question = `Möchtest du die Figur „${character.name}“ wirklich unwiderruflich löschen?`;
  if (!(await confirmDeletion('Figur löschen', question, 'Figur löschen', 'FIGURENWELT'))) return;
  deleteObject('chars', character.id);
  characterForm.close();
}

/** Deletes a world entry with its relations, after asking. */
export async function deleteWorldEntity(entry: Pick<WorldEntity, 'id' | 'name'> | undefined) {
  if (!entry) return;
  const question = `Möchtest du „${entry.name}“ wirklich unwiderruflich aus dem Kodex löschen?`;
  if (!(await confirmDeletion('Schauplatz löschen', question, 'Eintrag löschen', 'WELTENBAU'))) return;
  deleteObject('worldEntities', entry.id);
  worldForm.close();
}

async function addRelation() {
  const id = characterForm.entry?.id;
  if (id && (await addRelationFrom(id))) characterForm.open(id, 'beziehungen');
}

/** Lets the author make and delete characters and world entries. */
export function installEntries() {
  codex.onChange(showSaveState);
  watchJournal(showSaveState);
  onClick({
    addCharacterBtn: addNewChar,
    pinnedAddCharBtn: addNewChar,
    addWorldNodeBtn: createNewWorldEntity,
    btnModalAddRel: addRelation,
    deleteCharModalBtn: deleteCharacter,
    deleteWorldEntityBtn: () => deleteWorldEntity(worldForm.entry),
  });
}
