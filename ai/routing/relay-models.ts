/** The models that the relay offers, as far as this window knows them. */
import { jsonOr, writeJson } from '../../lib/store/key-value';
import { studioKeys } from '../../lib/store/stored-keys';
import { GEMINI_DEFAULT } from './routes';

export interface RelayModelEntry {
  id: string;
  label: string;
}

export const relayModels = {
  /** In the order of the selects. Always holds the standard model. */
  geminiModels: [{ id: GEMINI_DEFAULT, label: 'Gemini 4 Duriziva' }] as RelayModelEntry[],
  /** Whether the relay has named its models since the window opened. Until then a route to an unknown one is kept. */
  geminiCatalogConfirmed: false,
};

function validGeminiEntry(entry: unknown): entry is RelayModelEntry {
  const { id, label } = (entry ?? {}) as Record<string, unknown>;
  return typeof id === 'string' && /^gemini-[a-z0-9.-]{1,100}$/.test(id) && typeof label === 'string' && label.length <= 100;
}

function validEntries(entries: unknown[]): RelayModelEntry[] {
  const valid = entries.filter(validGeminiEntry).map(({ id, label }) => ({ id, label }));
  return valid.filter(({ id }, index) => valid.findIndex(entry => entry.id === id) === index);
}

/** Adds the models of the last catalogue that was loaded, so that they are offered without a network. */
export function mergeCachedCatalogue() {
  const cached = jsonOr<unknown>(studioKeys.relayCatalogue.name, []);
  if (Array.isArray(cached)) relayModels.geminiModels = validEntries([...relayModels.geminiModels, ...cached]);
}

/** Makes the relay's answer the list of models. Throws and changes nothing when it is no catalogue or lacks the standard model. */
export function acceptCatalogue(answer: unknown) {
  const { models } = (answer ?? {}) as { models?: unknown };
  if (!Array.isArray(models)) throw new Error('Ungültiger Modellkatalog.');
  const geminiModels = validEntries(models);
  if (!geminiModels.some(({ id }) => id === GEMINI_DEFAULT)) throw new Error('Standardmodell fehlt im Katalog.');
  Object.assign(relayModels, { geminiModels, geminiCatalogConfirmed: true });
  writeJson(studioKeys.relayCatalogue.name, geminiModels);
}
