import { workKeys } from '../../lib/store/stored-keys';
import { isObject, WorkRecordStore } from '../../lib/store/work-record';
import type { ParkedText } from '../published';

const wordsIn = (text: string) => text.match(/\S+/g)?.length ?? 0;

const isList = (stored: unknown) => Array.isArray(stored) && stored.every(item => isObject(item) && typeof item.text === 'string');

/** A list may come from a project file, or from a time when two items could share an id. */
function normalise(stored: unknown): ParkedText[] {
  const ids = new Set<string>();
  return ((stored ?? []) as ParkedText[]).map((item, index) => {
    let id = String(item.id ?? 'park');
    while (ids.has(id)) id += `_${index}`;
    ids.add(id);
    const wordCount = Number.isInteger(item.wordCount) ? item.wordCount : wordsIn(item.text);
    const verses = Array.isArray(item.verses) ? item.verses : undefined;
    return { ...item, id, wordCount, dateStr: String(item.dateStr ?? ''), verses };
  });
}

/** The parked texts of each work, newest first. Whoever writes tells the author of a refusal. */
export const parkedTexts = new WorkRecordStore<ParkedText[]>({ key: workKeys.parkedText.key, isShape: isList, normalise });

/** An item for this text, with an id that none of the others has. */
export function newItem(text: string, others: readonly ParkedText[], verses: number[] = [], now = Date.now()): ParkedText {
  let free = now;
  while (others.some(({ id }) => id === `park_${free}`)) free++;
  const dateStr = new Date(now).toLocaleString('de-DE', { day: '2-digit', month: '2-digit', hour: '2-digit', minute: '2-digit' });
  return { id: `park_${free}`, text, wordCount: wordsIn(text), timestamp: now, dateStr, ...(verses.length && { verses }) };
}

/** The change of a list that takes one item out. */
export const without = (id: string) => (items: ParkedText[]) => items.filter(item => item.id !== id);
