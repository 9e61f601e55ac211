import { Pace } from '../../lib/async/pause';

// IndexedDB copies a text on the window's thread, in one go, and a novel is too long for that. A Blob it only hands on.

const sliceLength = 100_000;

/** A long text as a Blob, made in slices. */
export async function toFile(text: string): Promise<Blob> {
  const pace = new Pace();
  const slices: Blob[] = [];
  for (let start = 0, end = 0; start < text.length; start = end) {
    end = start + sliceLength;
    if (text.codePointAt(end - 1)! > 0xffff) end++;
    slices.push(new Blob([text.slice(start, end)]));
    await pace.next();
  }
  return new Blob(slices);
}

/** The text of such a Blob. A text stays what it is, and anything else counts as empty. */
export async function toText(stored: unknown): Promise<string> {
  if (!(stored instanceof Blob)) return typeof stored === 'string' ? stored : '';
  const bytes = new Uint8Array(await stored.arrayBuffer());
  const decoder = new TextDecoder();
  const pace = new Pace();
  let text = '';
  for (let start = 0; start < bytes.length; start += sliceLength) {
    text += decoder.decode(bytes.subarray(start, start + sliceLength), { stream: true });
    await pace.next();
  }
  return text;
}
