/** What a JSON file holds. Throws a sentence for the author when it breaks off or is damaged. */
export function parseFile(text: string): unknown {
  try {
    return JSON.parse(text.replace(/^\ufeff/, ''));
  } catch (cause) {
    throw new Error('Die Datei ist unvollständig oder beschädigt. Versuche es mit einer anderen Kopie.', { cause });
  }
}

/** Text made of such a record would call what is no function, in every room that shows it. */
const traps = new Set(['toString', 'valueOf', '__proto__']);

/** No record of the program is nested nearly as deep. */
const deepest = 40;

/** A copy of foreign JSON that can be handled like the program's own. What lies deeper than any record of it becomes null. */
export function plainData<T>(value: T, depth = 0): T {
  if (typeof value !== 'object' || value === null) return value;
  if (depth === deepest) return null as T;
  if (Array.isArray(value)) return value.map(member => plainData(member, depth + 1)) as T;
  const members = Object.entries(value).filter(([name]) => !traps.has(name));
  return Object.fromEntries(members.map(([name, member]) => [name, plainData(member, depth + 1)])) as T;
}
