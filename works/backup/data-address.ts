/** A file as a data URL, for JSON. */
export function dataAddress(blob: Blob): Promise<string> {
  return new Promise((resolve, reject) => {
    const reader = new FileReader();
    reader.onload = () => resolve(reader.result as string);
    reader.onerror = () => reject(reader.error ?? new Error('Eine Datei des Werks ist nicht lesbar.'));
    reader.readAsDataURL(blob);
  });
}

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
