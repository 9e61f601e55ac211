/**
 * A picture stands in a book as a data address, a text of many million characters. The store keeps each in an entry of its own
 * beside the value that holds it: saving then writes only new pictures, and no value grows beyond what the browser stores.
 */

/** Shorter ones stay where they are. */
const smallest = 100_000;
/** Never part of a text or a key. */
const sign = '\u0001';

/** Names of the pictures met lately, so that one that is stored already is known again. */
const names = new Map<string, string>();
const mostNames = 64;

export const isPictureKey = (key: string) => key.includes(sign);
const pictureKey = (key: string, name: string) => key + sign + name;
export const picturesOf = (key: string) => IDBKeyRange.bound(pictureKey(key, ''), pictureKey(key, '\uffff'));

/** The value with its large pictures replaced by their names, and those pictures by their key. */
export function takeOutPictures(key: string, value: unknown): { value: unknown; pictures: Map<string, string> } {
  const pictures = new Map<string, string>();
  const light = changeTexts(value, text => {
    if (text.length < smallest) return text;
    let rest = '';
    let done = 0;
    for (let start = 0; (start = text.indexOf('data:image/', start)) >= 0; ) {
      const quote = text.indexOf('"', start);
      const end = quote < 0 ? text.length : quote;
      if (end - start >= smallest) {
        const picture = text.slice(start, end);
        const name = nameOf(picture);
        pictures.set(pictureKey(key, name), picture);
        rest += text.slice(done, start) + sign + name + sign;
        done = end;
      }
      start = end;
    }
    return done ? rest + text.slice(done) : text;
  });
  return { value: light, pictures };
}

/** The value as it was before its pictures were taken out. */
export function putInPictures(key: string, value: unknown, pictures: ReadonlyMap<string, string>): unknown {
  if (!pictures.size) return value;
  for (const [at, picture] of pictures) remember(picture, at.slice(key.length + 1));
  return changeTexts(value, text =>
    text.includes(sign) ? text.replace(/\u0001([\w-]+)\u0001/g, (named, name) => pictures.get(pictureKey(key, name)) ?? named) : text,
  );
}

function nameOf(picture: string): string {
  const known = names.get(picture);
  if (known) return known;
  const name = crypto.randomUUID();
  // A copy, because a piece of a text keeps the whole of it in memory.
  remember(` ${picture}`.slice(1), name);
  return name;
}

function remember(picture: string, name: string) {
  if (names.has(picture)) return;
  names.set(picture, name);
  if (names.size > mostNames) names.delete(names.keys().next().value!);
}

/** A copy with every text changed; what holds no changed text is taken over as it is. */
function changeTexts(value: unknown, change: (text: string) => string): unknown {
  if (typeof value === 'string') return change(value);
  if (typeof value !== 'object' || value === null) return value;
  const isList = Array.isArray(value);
  if (!isList && Object.getPrototypeOf(value) !== Object.prototype) return value;
  const members = value as Record<string, unknown>;
  let copy: Record<string, unknown> | null = null;
  for (const name of Object.keys(members)) {
    const changed = changeTexts(members[name], change);
    if (changed === members[name]) continue;
    copy ??= (isList ? [...value] : { ...value }) as Record<string, unknown>;
    copy[name] = changed;
  }
  return copy ?? value;
}
