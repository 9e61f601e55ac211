import { readText, textOr, writeText } from '../lib/store/key-value';
import { studioKeys } from '../lib/store/stored-keys';
import { byId } from '../lib/ui/dom';
import type { WorkRecord } from './published';

/** The settings of the open book that have a control in the window, by its id and their line in `studioKeys`. */
const controls = ['goal', 'pageSize', 'orientation'] as const;

type Control = HTMLInputElement | HTMLSelectElement;

const control = (name: string) => byId<Control>(name);

/** Stores what the controls show. */
export function keepViewSettings() {
  for (const name of controls) {
    const key = studioKeys[name].name;
    const value = control(name)?.value;
    const stored = readText(key);
    if (value !== undefined && !(stored.state === 'found' && stored.value === value)) writeText(key, value);
  }
}

/** Shows the stored settings in the controls. A page format that doesn't exist leaves its control as it is. */
export function showViewSettings() {
  for (const name of controls) {
    const stored = textOr(studioKeys[name].name, '');
    const element = control(name);
    if (!stored || !element) continue;
    if (element instanceof HTMLSelectElement && ![...element.options].some(option => option.value === stored)) continue;
    element.value = stored;
  }
}

/** What the controls show now, as members of a library entry; what they don't show is left out. */
export function shownSettings(): Partial<Pick<WorkRecord, 'goal' | 'pageSize' | 'orientation'>> {
  const goal = Number(control('goal')?.value);
  const pageSize = control('pageSize')?.value as WorkRecord['pageSize'] | undefined;
  const orientation = control('orientation')?.value as WorkRecord['orientation'] | undefined;
  return { ...(goal && { goal }), ...(pageSize && { pageSize }), ...(orientation && { orientation }) };
}

const settingsOf = (work: Partial<WorkRecord>): [key: string, value: string][] => [
  [studioKeys.goal.name, String(work.goal || 80000)],
  [studioKeys.pageSize.name, work.pageSize || 'a5'],
  [studioKeys.orientation.name, work.orientation || 'portrait'],
];

/** Makes a library entry's settings those of the open book. Nothing of the book before shows through. */
export function storeSettingsOf(work: Partial<WorkRecord>) {
  for (const [key, value] of settingsOf(work)) writeText(key, value);
}

/** The same for a book that was open before: its own settings are newer than those of its entry. */
export function fillMissingSettings(work: Partial<WorkRecord>) {
  for (const [key, value] of settingsOf(work)) if (readText(key).state === 'missing') writeText(key, value);
}
