/** Reads what a model sent when it was asked for JSON. A reply is foreign input: unreadable is an error, never "nothing found". */

/** The reply holds nothing of the wanted shape. Its message can be shown. */
export class UnreadableReply extends Error {
  constructor() {
    super('Die Antwort der KI war nicht lesbar. Bitte versuche es noch einmal oder wähle ein anderes Modell.');
  }
}

function jsonIn(reply: string): unknown {
  const stretch = /[[{].*[\]}]/s.exec(reply.replace(/<think>.*?<\/think>/gs, ''))?.[0];
  try {
    return JSON.parse(stretch ?? '');
  } catch {
    throw new UnreadableReply();
  }
}

const isFields = (value: unknown): value is Record<string, unknown> => typeof value === 'object' && !!value && !Array.isArray(value);

/** The object in a reply, as `shape` makes it; `shape` answers null for one that is not what was asked for. Throws `UnreadableReply`. */
export function readObject<T>(reply: string, shape: (fields: Record<string, unknown>) => T | null): T {
  const value = jsonIn(reply);
  const result = isFields(value) ? shape(value) : null;
  if (result === null) throw new UnreadableReply();
  return result;
}

/**
 * The list in a reply, also one that is wrapped in an object or is a single entry. Entries for which `entry` answers null are left
 * out. Empty only when the model sent an empty list; throws `UnreadableReply` when nothing of it can be used.
 */
export function readList<T>(reply: string, entry: (value: unknown) => T | null): T[] {
  const value = jsonIn(reply);
  const single = isFields(value) ? entry(value) : null;
  if (single !== null) return [single];
  const list = isFields(value) ? Object.values(value).find(Array.isArray) : value;
  if (!Array.isArray(list)) throw new UnreadableReply();
  const entries = list.map(entry).filter(each => each !== null);
  if (list.length && !entries.length) throw new UnreadableReply();
  return entries;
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
