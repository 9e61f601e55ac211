import { readJson, removeKey } from '../../lib/store/key-value';
import { studioKeys } from '../../lib/store/stored-keys';
import { WorkListStore } from '../../lib/store/work-list';
import { isObject } from '../../lib/store/work-record';
import type { CoverProject } from '../published';

/** A whole cover under a name, for all works. */
export interface CustomCoverTemplate {
  name: string;
  created: number;
  state: Partial<CoverProject>;
}

const most = 30;
const olderKey = studioKeys.olderCoverTemplates.name;

const isTemplate = (value: unknown): value is CustomCoverTemplate =>
  isObject(value) && typeof value.name === 'string' && isObject(value.state);
const store = new WorkListStore({ key: () => studioKeys.coverTemplates.name, isItem: isTemplate });

function warn(error: unknown): [] {
  console.warn('[Cover] Eigene Vorlagen konnten nicht geladen werden:', error);
  return [];
}

function olderTemplates(): CustomCoverTemplate[] {
  const read = readJson(olderKey, Array.isArray);
  return read.state === 'found' ? read.value.filter(isTemplate) : read.state === 'failed' ? warn(read.error) : [];
}

/** Changes the list, which begins as that of the older key. That key goes only when the store has confirmed the move. */
async function change(edit: (list: CustomCoverTemplate[]) => CustomCoverTemplate[]) {
  let older: CustomCoverTemplate[] = [];
  await store.of().change(list => edit(list.length ? list : (older = olderTemplates())));
  if (older.length) removeKey(olderKey);
}

/** The newest first. Never rejects. */
export async function customTemplates(): Promise<CustomCoverTemplate[]> {
  const stored = await store.of().read().catch(warn);
  if (stored.length) return stored;
  const older = olderTemplates();
  if (older.length) await change(list => list).catch(warn);
  return older;
}

/** Rejects when the list could not be read or written; it is then what it was. */
export const addCustomTemplate = (template: CustomCoverTemplate) => change(list => [template, ...list].slice(0, most));
