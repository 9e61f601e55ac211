import { readStrict } from '../../lib/store/indexed-store';
import { activeWorkId, readText } from '../../lib/store/key-value';
import { allWorkKeys } from '../../lib/store/stored-keys';
import { counted, escapeXml, fileName } from '../../lib/text';
import { downloadFile } from '../../lib/ui/download';
import { nativeAlert } from '../../lib/ui/native-box';
import { openTitle, type PackedItem, projectFile, requireOpenWork } from '../../works/published';
import { packArchive } from '../archive';
import type { ArchiveEntry } from '../archive-now';
import { addressBytes } from '../pictures';
import { toNormseiten } from './normseiten';
import { exportName, takeTexts } from './source';

/** The whole book's plain text as standard manuscript pages. */
export async function writeNormseiten() {
  const title = openTitle();
  const { text, pages } = toNormseiten((await takeTexts()).text, title);
  if (!(await downloadFile(exportName(title, 'Manuskript', '_Normseite_30x60.txt'), text, 'text/plain;charset=utf-8'))) return;
  await window.customAlert?.(
    'Normseiten exportiert',
    `${counted(pages, 'Normseite', 'Normseiten')} erstellt.\n\nJede Seite enthält exakt 30 Zeilen; jede Zeile maximal 60 Anschläge.`,
    '📜',
    '30 × 60',
  );
}

/** A browser that opens the file by itself must know its signs. */
const htmlFile = (title: string, elements: readonly string[]) => {
  const head = `<!doctype html>\n<html lang="de"><head><meta charset="utf-8"><title>${escapeXml(title)}</title></head><body>\n`;
  return new Blob([head, ...elements, '\n</body></html>\n']);
};

const json = (value: unknown) => JSON.stringify(value, null, 2);

/** Everything that belongs to the work as one archive that any program can open. */
export async function writeProjectArchive() {
  const title = openTitle();
  const workId = activeWorkId();
  const { text, html } = await takeTexts(true);
  const entries: ArchiveEntry[] = [
    { name: 'Manuskript.txt', content: text },
    { name: 'Manuskript.html', content: new Uint8Array(await htmlFile(title, html).arrayBuffer()) },
  ];
  const project = await window.buildFullBackupBundle?.();
  requireOpenWork(workId);
  for (const { archive: name, key, store, family, project: member } of allWorkKeys) {
    if (!name) continue;
    // Only the project has the entries of a family put together.
    const bulky = family && member ? project?.data[member] : store !== 'key-value' && (await readStrict(key(workId)));
    const small = readText(key(workId));
    if (bulky) entries.push({ name, content: json(bulky) });
    else if (small.state === 'found') entries.push({ name, content: small.value });
  }
  entries.push(...researchEntries(project?.data.research ?? []));
  if (project) {
    const file = await projectFile(project);
    entries.push({ name: 'Projekt_Backup.tintenkate', content: new Uint8Array(await file.arrayBuffer()) });
  }
  const isWritten = await downloadFile(`${title.replace(/\s+/g, '_')}_Projekt_Komplett.zip`, await packArchive(entries), 'application/zip');
  const missing = isWritten && project && window.missingInProject?.(project);
  if (missing) await nativeAlert(missing);
}

/** The list of the research, and its files as files. */
function researchEntries(items: readonly PackedItem[]): ArchiveEntry[] {
  const files: ArchiveEntry[] = [];
  const list = items.map((item, index) => {
    const bytes = 'content' in item && item.content ? addressBytes(item.content) : null;
    if (!('name' in item) || !bytes) return item;
    const { content, ...rest } = item;
    const file = `Recherche/${index + 1} ${fileName(String(item.name ?? ''), 'Datei')}`;
    files.push({ name: file, content: bytes, stored: true });
    return { ...rest, file };
  });
  return [{ name: 'Recherche.json', content: json(list) }, ...files];
}
