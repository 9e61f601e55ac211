import { fileName } from '../text';

type Host = NonNullable<Window['desktopAPI']>;

/** So much of a file is in the page's memory at a time. */
const pieceSize = 4 * 1024 * 1024;

/**
 * Gives the author a generated file of any size. The desktop program asks where it goes and writes it; an ordinary browser gets it
 * as a download. True when the file exists or the browser has taken it, false when the author cancelled. Rejects with a sentence
 * for the author when it could not be written; an earlier file of that name is then untouched.
 */
export async function downloadFile(
  name: string,
  content: Blob | string | Uint8Array<ArrayBuffer>,
  type = 'application/octet-stream',
): Promise<boolean> {
  const file = content instanceof Blob ? content : new Blob([content], { type });
  const host = window.desktopAPI;
  if (!host?.beginFile) {
    handToBrowser(name, file);
    return true;
  }
  const path = await host.showSaveDialog(dialogFor(name));
  if (path) await writeInPieces(host, path, file);
  return !!path;
}

function handToBrowser(name: string, file: Blob) {
  const address = URL.createObjectURL(file);
  const link = document.createElement('a');
  link.href = address;
  link.download = name;
  link.hidden = true;
  document.body.append(link);
  link.click();
  link.remove();
  setTimeout(() => URL.revokeObjectURL(address), 5000);
}

/** A name is made of a book's title, and a slash in that must not lead into another folder. */
function dialogFor(name: string) {
  const [, stem = name, ending] = /^(.*)\.([a-z0-9]{1,15})$/is.exec(name) ?? [];
  const title = 'Datei speichern';
  if (!ending) return { title, defaultPath: fileName(stem) };
  return { title, defaultPath: `${fileName(stem)}.${ending}`, filters: [{ name: `${ending.toUpperCase()}-Datei`, extensions: [ending] }] };
}

/** Writes a file of any size to a path that the author has chosen. Rejects when there is no room for it; an earlier file is then untouched. */
export async function writeInPieces(host: Host, path: string, file: Blob) {
  const id = await host.beginFile(path);
  try {
    for (let at = 0; at < file.size; at += pieceSize) await host.appendFile(id, await pieceOf(file, at));
    await host.finishFile(id);
  } catch (error) {
    await host.discardFile(id).catch(() => {});
    throw error;
  }
}

async function pieceOf(file: Blob, at: number): Promise<Uint8Array> {
  try {
    return new Uint8Array(await file.slice(at, at + pieceSize).arrayBuffer());
  } catch (cause) {
    throw new Error('Für die Datei reicht der Speicher dieses Rechners nicht aus.', { cause });
  }
}

/** Lets the author pick a file through the page; null when nothing was chosen. */
export function pickFile(accept: string): Promise<File | null> {
  return new Promise(resolve => {
    const input = document.createElement('input');
    input.type = 'file';
    input.accept = accept;
    input.addEventListener('change', () => resolve(input.files?.[0] ?? null));
    input.addEventListener('cancel', () => resolve(null));
    input.click();
  });
}
