import { keysStrict, readStrict } from '../../lib/store/indexed-store';
import { readText, textKeys } from '../../lib/store/key-value';
import { allWorkKeys, type WorkKey } from '../../lib/store/stored-keys';
import { isObject } from '../../lib/store/work-record';
import { dataAddress, fileOf } from './data-address';

// Every line of `workKeys` with a `project` member travels in the project file, without this room knowing what it means.
//
// - A value of the key-value store stands there as the list or object that it spells, else as its text.
// - A value of the indexed store stands there as it is, a Blob in it as `{ $file: data URL, type }`.
// - A family is an object of such values, by what follows the work's key.
// - Null says that the work has none. A file that lacks the member says nothing, and leaves the record as it is.

type Line = WorkKey & { project: string };

/** The members that every project file has; each is read and checked by its own rule. */
const fixed = ['codex', 'subplots', 'chapSubplots', 'storycards', 'timeline', 'testleser', 'research', 'comments', 'snapshots'];

export const isFixedMember = (name: string) => fixed.includes(name);

/** The lines that travel in optional further members. */
export const furtherLines = allWorkKeys.filter((line): line is Line => !!line.project && !isFixedMember(line.project));

/** The further members of a work's project file. Rejects when a store can't be read. */
export async function readFurther(workId: string, lines = furtherLines): Promise<Record<string, unknown>> {
  const members: Record<string, unknown> = {};
  for (const line of lines) {
    const key = line.key(workId);
    if (!line.family) {
      members[line.project] = await readValue(line, key);
      continue;
    }
    const family: [string, unknown][] = [];
    for (const each of await familyOf(line, key)) family.push([each.slice(key.length), await readValue(line, each)]);
    members[line.project] = family.length ? Object.fromEntries(family) : null;
  }
  return members;
}

async function familyOf({ store }: Line, key: string): Promise<string[]> {
  const keys = [...(store === 'key-value' ? [] : await keysStrict(key)), ...(store === 'indexed' ? [] : textKeys(key))];
  return [...new Set(keys)].filter(each => isTail(each.slice(key.length)) && !each.includes('.unlesbar.'));
}

const isTail = (tail: string) => /^(\.[^\p{Cc}]{1,200})?$/u.test(tail);

async function readValue({ store, holds }: Line, key: string): Promise<unknown> {
  const bulky = store === 'key-value' ? null : await readStrict(key);
  if (bulky !== null || store === 'indexed') return packFiles(bulky);
  const small = readText(key);
  if (small.state === 'failed') throw new Error(`„${holds}“ ist gerade nicht lesbar.`);
  return small.state === 'found' ? spelled(small.value) : null;
}

function spelled(text: string): unknown {
  try {
    return /^[[{]/.test(text) ? JSON.parse(text) : text;
  } catch {
    return text;
  }
}

/** Whether a member of a foreign file may be stored under its line. What it means is for its room to check when it reads. */
export function isSound(line: Line, member: unknown): boolean {
  if (member === null) return true;
  const fits = (value: unknown) => value === null || (line.isShape?.(value) ?? true);
  if (!line.family) return fits(member);
  return isObject(member) && Object.entries(member).every(([tail, value]) => isTail(tail) && fits(value));
}

/** What the two stores get of a checked project's further members; null removes an entry. */
export async function furtherEntries(workId: string, data: Readonly<Record<string, unknown>>, lines = furtherLines) {
  const bulky = new Map<string, unknown>();
  const small = new Map<string, string | null>();
  for (const line of lines) {
    const member = data[line.project];
    if (member === undefined) continue;
    const key = line.key(workId);
    const values = new Map<string, unknown>(line.family ? (await familyOf(line, key)).map(each => [each, null]) : [[key, member]]);
    if (line.family) for (const [tail, value] of Object.entries(member ?? {})) values.set(key + tail, value);
    for (const [each, value] of values) {
      if (line.store !== 'key-value') bulky.set(each, await unpackFiles(value));
      if (line.store === 'both') small.set(each, null);
      if (line.store === 'key-value') small.set(each, value === null || typeof value === 'string' ? value : JSON.stringify(value));
    }
  }
  return { bulky, small };
}

async function packFiles(value: unknown): Promise<unknown> {
  return value instanceof Blob ? { $file: await dataAddress(value), type: value.type } : changeMembers(value, packFiles);
}

async function unpackFiles(value: unknown): Promise<unknown> {
  return isObject(value) && '$file' in value ? fileOf(value.$file, String(value.type ?? '')) : changeMembers(value, unpackFiles);
}

async function changeMembers(value: unknown, change: (member: unknown) => Promise<unknown>): Promise<unknown> {
  if (Array.isArray(value)) return Promise.all(value.map(member => change(member)));
  if (!isObject(value) || value instanceof Date) return value;
  return Object.fromEntries(await Promise.all(Object.entries(value).map(async ([name, member]) => [name, await change(member)])));
}
