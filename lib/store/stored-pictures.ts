import { LongText, longestText } from './long-text';

/**
 * A picture stands in a book as a data address, a text of many million characters. The store keeps each in an entry of its own
 * beside the value that holds it: saving then writes only new pictures, and no value grows beyond what the browser stores.
 */

/** Shorter ones stay where they are. */
const smallest = 100_000;
/** Never part of a text or a key. */
const sign = '\u0001';

export const isPictureKey = (key: string) => key.includes(sign);
export const pictureKey = (key: string, name: string) => key + sign + name;
export const picturesOf = (key: string) => IDBKeyRange.bound(pictureKey(key, ''), pictureKey(key, '\uffff'));

/** The value with its large pictures replaced by their names, and those pictures by their key. */
export function takeOutPictures(key: string, value: unknown): { value: unknown; pictures: Map<string, string> } {
  const pictures = new Map<string, string>();
  const light = changeTexts(value, (text, holder) => {
    if (text.length < smallest) return text;
    const known = taken.get(holder);
    if (known?.text === text) {
      for (const [name, picture] of known.found) pictures.set(pictureKey(key, name), picture);
      return known.light;
    }
    const found: [string, string][] = [];
    let rest = '';
    let done = 0;
    for (let start = 0; (start = text.indexOf('data:image/', start)) >= 0; ) {
      const quote = text.indexOf('"', start);
      const end = quote < 0 ? text.length : quote;
      if (end - start >= smallest) {
        const picture = text.slice(start, end);
        const name = nameOf(picture, holder);
        pictures.set(pictureKey(key, name), picture);
        found.push([name, picture]);
        rest += text.slice(done, start) + sign + name + sign;
        done = end;
      }
      start = end;
    }
    if (!done) return text;
    const light = rest + text.slice(done);
    taken.set(holder, { text, light, found });
    return light;
  });
  return { value: light, pictures };
}

/** What was taken out of a block or page last time, so that its millions of characters are not searched again at every save. */
const taken = new WeakMap<object, { text: string; light: string; found: [name: string, picture: string][] }>();

/** The value as it was before its pictures were taken out. A text that is too long with them comes as a `LongText`. */
export function putInPictures(key: string, value: unknown, pictures: ReadonlyMap<string, string>, longest = longestText): unknown {
  if (!pictures.size) return value;
  const sizeOf = (name: string) => pictures.get(pictureKey(key, name))?.length ?? 0;
  return changeTexts(value, (text, _, copy) => {
    if (!text.includes(sign)) return text;
    const putIn = (part: string, holder: () => object) =>
      part.replace(named, (stand, name) => {
        const picture = pictures.get(pictureKey(key, name));
        if (!picture) return stand;
        remember(picture, name, holder());
        return picture;
      });
    const length = Array.from(text.matchAll(named), ([, name]) => sizeOf(name!)).reduce((sum, size) => sum + size, text.length);
    if (length <= longest) return putIn(text, copy);
    return new LongText(
      text.split(/(\u0001[\w-]+\u0001)/).map(part => {
        const own = { html: '' };
        own.html = putIn(part, () => own);
        return own;
      }),
    );
  });
}

const named = /\u0001([\w-]+)\u0001/g;

// A picture that is stored already has to be known again by its text alone. Its name is kept with the block or page that holds
// it and goes with that: nothing here may keep the pictures of a closed book in memory.
const names = new WeakMap<object, Map<string, string>>();
let holders: WeakRef<object>[] = [];

function nameOf(picture: string, holder: object): string {
  const own = names.get(holder)?.get(picture);
  if (own) return own;
  let name: string | undefined;
  holders = holders.filter(each => {
    const other = each.deref();
    name ??= other && names.get(other)?.get(picture);
    return other;
  });
  name ??= crypto.randomUUID();
  remember(picture, name, holder);
  return name;
}

function remember(picture: string, name: string, holder: object) {
  const own = names.get(holder);
  if (own) own.set(picture, name);
  else {
    names.set(holder, new Map([[picture, name]]));
    holders.push(new WeakRef(holder));
  }
}

type Change = (text: string, holder: object, copy: () => object) => string | LongText;

/**
 * A copy with every text changed; what holds no changed text is taken over as it is. `change` also gets what holds the text, and
 * the copy that will hold it.
 */
function changeTexts(value: unknown, change: Change): unknown {
  if (typeof value === 'string') return change(value, {}, () => ({}));
  if (value instanceof LongText) return value.parts.map(part => change(part.html, part, () => part)).join('');
  if (typeof value !== 'object' || value === null) return value;
  const isList = Array.isArray(value);
  if (!isList && Object.getPrototypeOf(value) !== Object.prototype) return value;
  const members = value as Record<string, unknown>;
  let changed: Record<string, unknown> | null = null;
  const copy = () => (changed ??= (isList ? [...value] : { ...value }) as Record<string, unknown>);
  for (const name of Object.keys(members)) {
    const before = members[name];
    const after = typeof before === 'string' ? change(before, members, copy) : changeTexts(before, change);
    if (after !== before) copy()[name] = after;
  }
  return changed ?? value;
}
