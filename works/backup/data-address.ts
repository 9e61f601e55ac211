import { readDataUrl } from '../../lib/data-url';

/** A file as a data URL, for JSON. */
export const dataAddress = (blob: Blob) => readDataUrl(blob, 'Eine Datei des Werks ist nicht lesbar.');

/** The file of a data address; null when it is none. */
export async function fileOf(address: unknown, mime: string): Promise<Blob | null> {
  if (typeof address !== 'string' || !address.startsWith('data:')) return null;
  try {
    const file = await (await fetch(address)).blob();
    return file.slice(0, file.size, mime);
  } catch {
    return null;
  }
}
