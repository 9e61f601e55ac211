import { byId } from '../lib/dom';
import { dbSet, keysStrict, readStrict } from '../lib/indexed-store';
import { readText, removeKey, writeJson, writeText } from '../lib/key-value';
import type { LongText } from '../lib/long-text';
import type { RecoveryMirror, WorkRecord } from './published';

// What the stores hold of the open book beside its manuscript: a copy of its pages, and what its controls show.

/** Above this many characters a copy in the key-value store would freeze the window and fill the store. */
export const smallBook = 180000;

const pagesKey = 'tintenkate.currentPages';
export const legacyPagesKey = 'tintenkate.pages';

/** The pages of a book that is only to be stored. */
export type Pages = readonly (string | LongText)[];

export const lengthOf = (pages: Pages) => pages.reduce((sum, page) => sum + page.length, 0);

/** The copy of the open book's pages, null when there is none. Rejects when it can't be read. */
export async function readOpenPages(): Promise<string[] | null> {
  return asPages(await readStrict(pagesKey));
}

/** True only after the store has confirmed it. */
export function writeOpenPages(pages: Pages): Promise<boolean> {
  return dbSet(pagesKey, pages);
}

/** Whether the store holds a manuscript of the work; its pages are copies then, and nothing is lost with them. */
export async function hasManuscript(workId: string): Promise<boolean> {
  const key = `tintenkate.manuscriptModel.${workId}`;
  return (await keysStrict(key)).includes(key);
}

/** A list of HTML texts with at least one entry, or null. */
export function asPages(value: unknown): string[] | null {
  return Array.isArray(value) && value.length && value.every(page => typeof page === 'string') ? value : null;
}

export const smallCopyKey = (workId: string) => `tintenkate.recovery.${workId}`;

/** Keeps a second copy of a small book, in one go. A larger one leaves the latest small copy in place. */
export function keepSmallCopy(workId: string, pages: Pages, savedAt = Date.now()) {
  if (lengthOf(pages) > smallBook) return;
  writeJson(smallCopyKey(workId), { version: 1, savedAt, pages: pages.map(String) } satisfies RecoveryMirror);
}

/** The settings of the open book that have a control in the window: the control's id is the last part of the key. */
const controls = ['goal', 'pageSize', 'orientation'] as const;

type Control = HTMLInputElement | HTMLSelectElement;

const control = (name: string) => byId<Control>(name);

/** Stores what the controls show. */
export function keepViewSettings() {
  for (const name of controls) {
    const key = `tintenkate.${name}`;
    const value = control(name)?.value;
    const stored = readText(key);
    if (value !== undefined && !(stored.state === 'found' && stored.value === value)) writeText(key, value);
  }
}

/** Shows the stored settings in the controls. A page format that doesn't exist leaves its control as it is. */
export function showViewSettings() {
  for (const name of controls) {
    const stored = readText(`tintenkate.${name}`);
    const element = control(name);
    if (stored.state !== 'found' || !stored.value || !element) continue;
    if (element instanceof HTMLSelectElement && ![...element.options].some(option => option.value === stored.value)) continue;
    element.value = stored.value;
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
  ['tintenkate.goal', String(work.goal || 80000)],
  ['tintenkate.pageSize', work.pageSize || 'a5'],
  ['tintenkate.orientation', work.orientation || 'portrait'],
];

/** Makes a library entry's settings those of the open book. Nothing of the book before shows through. */
export function storeSettingsOf(work: Partial<WorkRecord>) {
  for (const [key, value] of settingsOf(work)) writeText(key, value);
}

/** The same for a book that was open before: its own settings are newer than those of its entry. */
export function fillMissingSettings(work: Partial<WorkRecord>) {
  for (const [key, value] of settingsOf(work)) if (readText(key).state === 'missing') writeText(key, value);
}

/** Stores the copy of the pages that older readers look for, or removes it when the book is too long for it. */
export function writeLegacyPages(pages: readonly string[]) {
  if (lengthOf(pages) > smallBook || !writeJson(legacyPagesKey, pages)) removeKey(legacyPagesKey);
}
