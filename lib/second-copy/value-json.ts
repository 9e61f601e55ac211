// IndexedDB takes more than JSON does. What JSON lacks stands in it as an object with one marked member, which holds kind and content.

const mark = '\u0001';

const views = { Uint8Array, Uint8ClampedArray, Int8Array, Uint16Array, Int16Array, Uint32Array, Int32Array, Float32Array, Float64Array };

/** A stored value as JSON. Its Blobs and byte arrays are named there by their place in `files`. */
export function toJson(value: unknown): { json: string; files: Blob[] } {
  const files: Blob[] = [];
  const file = (content: Blob) => files.push(content) - 1;
  const marked = (...content: unknown[]) => ({ [mark]: content });
  const json = JSON.stringify(value, function (this: Record<string, unknown>, name, plain) {
    const part = this[name];
    if (typeof part === 'number' && !Number.isFinite(part)) return marked('Number', String(part));
    if (typeof part !== 'object' || part === null || Array.isArray(part)) return plain;
    if (part instanceof File) return marked('File', file(part), part.type, part.name, part.lastModified);
    if (part instanceof Blob) return marked('Blob', file(part), part.type);
    if (part instanceof Date) return marked('Date', part.getTime());
    if (part instanceof Map) return marked('Map', [...part]);
    if (part instanceof Set) return marked('Set', [...part]);
    if (part instanceof ArrayBuffer || ArrayBuffer.isView(part)) return marked(part.constructor.name, file(new Blob([part as BlobPart])));
    return mark in part ? marked('Object', Object.entries(part)) : plain;
  });
  return { json, files };
}

/** The value that `toJson` was given. */
export async function fromJson(json: string, files: readonly Blob[]): Promise<unknown> {
  if (!json.includes(JSON.stringify(mark))) return JSON.parse(json);
  const buffers = new Map<number, ArrayBuffer>();
  for (const [, index] of json.matchAll(/\{"\\u0001":\["(?:\w+Array|ArrayBuffer|DataView)",(\d+)\]/g))
    buffers.set(Number(index), await files[Number(index)]!.arrayBuffer());
  return JSON.parse(json, (_, part) => {
    if (typeof part !== 'object' || part === null || !(mark in part)) return part;
    const [kind, content, type, name, lastModified] = part[mark];
    if (kind === 'Number') return Number(content);
    if (kind === 'File') return new File([files[content]!], name, { type, lastModified });
    if (kind === 'Blob') return new Blob([files[content]!], { type });
    if (kind === 'Date') return new Date(content);
    if (kind === 'Map') return new Map(content);
    if (kind === 'Set') return new Set(content);
    if (kind === 'Object') return Object.fromEntries(content);
    const buffer = buffers.get(content)!;
    return kind in views ? Reflect.construct(views[kind as keyof typeof views], [buffer]) : buffer;
  });
}
