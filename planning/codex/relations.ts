import { askFor, tell } from '../controls';
import { removeFrom } from '../plan';
import type { CodexRelation } from '../published';
import { codex } from './codex-data';
import { namesById } from './world-context';

type Named = { id: string; name: string };

const usualLabel = 'Verbunden mit';

const joins = (one: string, other: string) => (relation: CodexRelation) =>
  (relation.from === one && relation.to === other) || (relation.from === other && relation.to === one);

/** Whether a relation has the object at either end. */
export const touches = (id: string) => (relation: CodexRelation) => relation.from === id || relation.to === id;

/** Removes this relation alone; of several that say the same, one. */
export function deleteOneRelation({ from, to, label }: CodexRelation) {
  codex.change(({ relations }) => {
    const index = relations.findIndex(each => each.from === from && each.to === to && each.label === label);
    if (index >= 0) relations.splice(index, 1);
  });
}

/** Removes what the board shows as one line: a pair's relations with the same label, also when one was made from either end. */
function deleteLine({ from, to, label }: CodexRelation) {
  codex.change(({ relations }) => removeFrom(relations, each => each.label === label && joins(from, to)(each)));
}

/** Asks what joins two objects, and names, makes or deletes their one relation. */
export async function connect(first: Named, second: Named) {
  const existing = codex.read().relations.find(joins(first.id, second.id));
  const pair = `zwischen „${first.name}“ und „${second.name}“`;
  const question = existing
    ? `Verbindung ${pair} anpassen (Leer lassen zum Löschen):`
    : `Beziehung ${pair} (z. B. Ermittelt gegen, Besitzt, Feind von):`;
  const label = (await askFor('Beziehung verknüpfen', question, existing?.label ?? usualLabel, 'DENKBRETT'))?.trim();
  if (label === '' && existing) deleteLine(existing);
  if (!label) return;
  codex.change(({ relations }) => {
    const relation = relations.find(joins(first.id, second.id));
    if (relation) relation.label = label;
    else relations.push({ from: first.id, to: second.id, label });
  });
}

/** Lets the author rename or delete the relation whose line was clicked. */
export async function handleRelationClick({ from, to, label }: CodexRelation) {
  const names = namesById(codex.read());
  const pair = `zwischen „${names.get(from) ?? 'Objekt 1'}“ und „${names.get(to) ?? 'Objekt 2'}“`;
  const answer = (
    await askFor('Verbindung bearbeiten', `Beziehung ${pair} anpassen:\n(Leer lassen zum Löschen)`, label, 'DENKBRETT')
  )?.trim();
  if (answer === '') deleteLine({ from, to, label });
  if (!answer) return;
  codex.change(({ relations }) => {
    const relation = relations.find(each => each.from === from && each.to === to && each.label === label);
    if (relation) relation.label = answer;
  });
}

/** Asks for a partner by name and adds a relation to it, also a second one. False when the author added none. */
export async function addRelationFrom(id: string): Promise<boolean> {
  const { chars, worldEntities } = codex.read();
  const candidates = [...chars, ...worldEntities].filter(object => object.id !== id);
  if (!candidates.length) {
    await tell('Keine Partner', 'Es sind keine weiteren Figuren oder Orte im Kodex vorhanden.', 'ℹ️');
    return false;
  }
  const question = 'Mit welcher Figur oder welchem Ort soll diese Figur verbunden werden? (Namen exakt eingeben):';
  const name = await askFor('Beziehung hinzufügen', question, '', 'BEZIEHUNGEN');
  if (!name?.trim()) return false;
  const partner = candidates.find(object => object.name.toLowerCase() === name.trim().toLowerCase());
  if (!partner) {
    await tell('Nicht gefunden', `Es wurde kein Objekt mit dem Namen „${name}“ gefunden.`, '⚠️');
    return false;
  }
  const kind = `Art der Beziehung zu „${partner.name}“ (z.B. Mentor, Feind, Verwandt):`;
  const label = await askFor('Beziehung benennen', kind, usualLabel, 'BEZIEHUNGEN');
  if (label === null) return false;
  codex.change(({ relations }) => relations.push({ from: id, to: partner.id, label: label.trim() || usualLabel }));
  return true;
}
