import { downloadFile } from '../../../lib/ui/download';

/** The text of a project file in pieces, so that it is never needed as one. */
export function bundleParts({ data, ...head }: { data: Record<string, unknown> }): string[] {
  const members = Object.entries(data).flatMap(([name, value], index) => [
    `${index ? ',' : ''}${JSON.stringify(name)}:`,
    JSON.stringify(value ?? null),
  ]);
  return [JSON.stringify(head).slice(0, -1), ',"data":{', ...members, '}}'];
}

const lengthOf = (parts: readonly string[]) => parts.reduce((sum, part) => sum + part.length, 0);

export function fileNameOf(title: string, suffix: string): string {
  return `${title.replace(/[^a-zA-Z0-9äöüÄÖÜß_ -]/g, '_').trim() || 'Werk'}${suffix}.tintenkate`;
}

/** Ends the place of a file whose arrival the program can't see. */
export const downloadsFolder = ' (Downloads-Ordner)';

/** The host takes a file as one text only below this many characters. */
const longestText = 150_000_000;

type SavePicker = (options: object) => Promise<FileSystemFileHandle>;

/** Saves a file outside the program and says where; null when the author cancelled. Rejects when it could not be written. */
export async function saveFile(name: string, parts: string[]): Promise<string | null> {
  const host = window.desktopAPI;
  if (host && lengthOf(parts) < longestText) {
    const filters = [
      { name: 'Tintenkate Projekt (*.tintenkate)', extensions: ['tintenkate'] },
      { name: 'JSON Datei (*.json)', extensions: ['json'] },
    ];
    if (name.endsWith('.json')) filters.shift();
    const path = await host.showSaveDialog({ title: 'Sicherung speichern unter…', defaultPath: name, filters });
    if (path) await host.writeFile(path, parts.join(''));
    return path || null;
  }
  const file = new Blob(parts, { type: 'application/json;charset=utf-8' });
  if (host) return (await downloadFile(name, file)) ? name : null;
  try {
    const types = [{ description: 'Tintenkate Projekt', accept: { 'application/json': ['.tintenkate', '.json'] } }];
    const chosen = await (window as { showSaveFilePicker?: SavePicker }).showSaveFilePicker?.({ suggestedName: name, types });
    if (chosen) {
      const stream = await chosen.createWritable();
      await stream.write(file);
      await stream.close();
      return chosen.name || name;
    }
  } catch (error) {
    if (error instanceof DOMException && error.name === 'AbortError') return null;
  }
  await downloadFile(name, file);
  return name + downloadsFolder;
}
