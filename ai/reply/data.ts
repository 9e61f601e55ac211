/** Reads what a model sent when it was asked for JSON. A reply is foreign input: unreadable is an error, never "nothing found". */
import { isObject } from '../../lib/store/work-record';
import { withoutForm } from './form';
import { type Found, jsonIn } from './json';

/** The reply holds nothing of the wanted shape. Its message can be shown. */
export class UnreadableReply extends Error {
  constructor() {
    super('Die Antwort der KI war nicht lesbar. Bitte versuche es noch einmal oder wähle ein anderes Modell.');
  }
}

/** The answer itself is longer than an example of the format or a footnote beside it. */
const longestFirst = (found: Found[]) => found.toSorted((a, b) => b.length - a.length);

/** The value itself and what it merely wraps: `[{…}]`, `{"ergebnis": {…}}`. */
function unwrapped(value: unknown): unknown[] {
  const members = typeof value === 'object' && value ? Object.values(value) : [];
  return members.length === 1 ? [value, ...unwrapped(members[0])] : [value];
}

/**
 * The object in a reply, as `shape` makes it; `shape` answers null for one that is not what was asked for. What stands in the `form` that
 * the prompt showed is no value. Throws `UnreadableReply`.
 */
export function readObject<T>(reply: string, shape: (fields: Record<string, unknown>) => T | null, form?: unknown): T {
  const found = jsonIn(reply);
  if (found.some(({ isCut }) => isCut)) throw new UnreadableReply();
  for (const fields of longestFirst(found).flatMap(({ value }) => unwrapped(value).filter(isObject))) {
    const result = shape(withoutForm(fields, form) as Record<string, unknown>);
    if (result !== null) return result;
  }
  throw new UnreadableReply();
}

/** The value when it is a list, else the lists that it holds. */
function listsIn(value: unknown): unknown[][] {
  if (Array.isArray(value)) return [value];
  return isObject(value) && !value.error ? Object.values(value).flatMap(listsIn) : [];
}

function saysNothingFound({ value, isCut }: Found): boolean {
  const lists = listsIn(value);
  return !isCut && lists.length > 0 && lists.every(list => !list.length);
}

/**
 * The list in a reply, also one that is wrapped in an object or is a single entry. Entries for which `entry` answers null are left
 * out, and so is one that breaks off or is a copy of the `form` that the prompt showed. Empty only when the model sent an empty list;
 * throws `UnreadableReply` when nothing of it can be used.
 */
export function readList<T>(reply: string, entry: (value: unknown) => T | null, form?: unknown): T[] {
  const usable = (values: unknown[]) => values.map(value => entry(withoutForm(value, form, true))).filter(each => each !== null);
  const isLoose = (value: unknown) => isObject(value) && !(Object.keys(value).length === 1 && listsIn(value).length);
  const found = jsonIn(reply);
  for (const { value } of longestFirst(found)) {
    // Entries without a list around them may be several, one below the other.
    if (isLoose(value) && usable([value]).length) return usable(found.map(each => each.value).filter(isLoose));
    const entries = listsIn(value)
      .map(usable)
      .find(list => list.length);
    if (entries) return entries;
  }
  if (found.every(saysNothingFound) && found.some(({ endsLine }) => endsLine)) return [];
  throw new UnreadableReply();
}

/** A member of a reply as trimmed text: numbers are written out, lists joined by ", ", anything else is empty. */
export function replyText(value: unknown): string {
  if (Array.isArray(value)) return value.map(replyText).filter(Boolean).join(', ');
  return typeof value === 'string' || typeof value === 'number' ? String(value).trim() : '';
}

/** A member of a reply as a number, also when it came as "7" or "7,5"; null when it is none. */
export function replyNumber(value: unknown): number | null {
  const text = replyText(value).replace(',', '.');
  return /^-?\d+(\.\d+)?$/.test(text) ? Number(text) : null;
}
