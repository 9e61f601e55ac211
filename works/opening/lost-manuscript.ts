import { isReadableManuscript } from '../../core/model/published';
import { cleanBookPages } from '../../lib/clean-html';
import { dbDelete, readStrict, writeStrict } from '../../lib/store/indexed-store';
import { activeWorkId, jsonOr, readText, writeText } from '../../lib/store/key-value';
import { workKeys } from '../../lib/store/stored-keys';
import { inWords } from '../../lib/text';
import { germanTime, latestInVault } from '../backup/vault';
import { countWordsInHtml } from '../library/library';
import { asPages, hasManuscript, legacyPagesKey, readOpenPages } from '../page-copies';
import type { RecoveryCheckpoint, RecoveryMirror, WorkRecord } from '../published';

/** A copy of a book's text that has outlived its manuscript. */
interface Survivor {
  pages: string[];
  /** As in "Geöffnet ist …". */
  name: string;
  at?: number;
}

/** A work that had a manuscript and has none. */
export interface Loss {
  /** The best copy of its text; null when there is none. */
  pages: readonly string[] | null;
  /** For the author. */
  message: string;
}

/** Notes, in the other store, that the work has a manuscript. From now on it is no new work when that is missing. */
export function noteManuscript(workId: string) {
  if (!hadManuscript(workId)) writeText(workKeys.hasManuscript.key(workId), '1');
}

export const hadManuscript = (workId: string) => readText(workKeys.hasManuscript.key(workId)).state === 'found';

/** The text that a work came with. Rejects when the store can't be read. */
export async function readFirstText(work: WorkRecord): Promise<string[] | null> {
  const record = (await readStrict(workKeys.firstText.key(work.id))) as Partial<WorkRecord> | null;
  // Older programs have kept a text in the library itself, and they took it as it came.
  const inLibrary = asPages(work.pages);
  return asPages(record?.pages) ?? (inLibrary && cleanBookPages(inLibrary));
}

/**
 * Null for a work that has its manuscript, and for a new one. Of any other the surviving copies are put aside, since opening it writes
 * over them. Rejects when the store can't be read or refuses that.
 */
export async function findLoss(work: WorkRecord): Promise<Loss | null> {
  const id = String(work.id);
  if ((await hasManuscript(id)) || (await readStrict(workKeys.manuscript.key(id)))) return null;
  const first = await readFirstText(work);
  if (!hadManuscript(id) && (first || !work.wordCount)) return null;
  const survivors = await survivorsOf(id, first);
  if (survivors.length) await writeStrict(`${workKeys.beforeRecovery.key(id)}.${Date.now()}`, { workId: id, survivors });
  const best = bestOf(survivors, work.wordCount ?? 0) ?? (first && { pages: first, name: 'der Text, mit dem das Werk angelegt wurde' });
  return { pages: best?.pages ?? null, message: describe(work, best) };
}

/** Removes a manuscript of which nothing can be read, so that the work counts as having lost it. Never rejects. */
export async function dropUnreadable(workId: string): Promise<boolean> {
  const key = workKeys.manuscript.key(workId);
  try {
    if (!(await hasManuscript(workId))) return false;
    const stored = await readStrict(key);
    if (isReadableManuscript(stored)) return false;
    if (stored !== null) await writeStrict(`${workKeys.beforeRecovery.key(workId)}.${Date.now()}`, { workId, model: stored });
  } catch {
    return false;
  }
  noteManuscript(workId);
  return dbDelete(key);
}

async function survivorsOf(id: string, first: readonly string[] | null): Promise<Survivor[]> {
  const checkpointKey = workKeys.checkpoint.key(id);
  const checkpoints = [await readStrict(checkpointKey), jsonOr(checkpointKey, null)] as (Partial<RecoveryCheckpoint> | null)[];
  const small = jsonOr<Partial<RecoveryMirror> | null>(workKeys.smallCopy.key(id), null);
  const vault = await latestInVault(id);
  // The copies of the open book are those of the active work alone. A switch fills them with the first text, or with a mere heading.
  const open = activeWorkId() === id ? [await readOpenPages(), jsonOr(legacyPagesKey, null)] : [];
  const isStandIn = (pages: unknown) => String(pages) === String(first) || /^<h2>--- [^<]* ---<\/h2><p><br><\/p>$/.test(String(pages));
  const copies = [
    ...checkpoints.map(copy => ({ pages: copy?.pages, name: 'der Notfallstand', at: copy?.capturedAt })),
    { pages: small?.pages, name: 'die Notfallkopie', at: small?.savedAt },
    { pages: vault?.pages, name: 'die Tresor-Sicherung', at: vault?.at },
    ...open.filter(pages => !isStandIn(pages)).map(pages => ({ pages, name: 'die Kopie des offenen Buchs' })),
  ];
  return copies.flatMap(copy => {
    const pages = asPages(copy.pages);
    return pages ? { ...copy, pages } : [];
  });
}

/** The newest, unless one without a time comes closer to the words that the work had. */
function bestOf(survivors: readonly Survivor[], words: number): Survivor | undefined {
  const [newest] = survivors.filter(copy => copy.at).sort((a, b) => b.at! - a.at!);
  const distance = ({ pages }: Survivor) => Math.abs(countWordsInHtml(pages) - words);
  return [...(newest ? [newest] : []), ...survivors.filter(copy => !copy.at)].sort((a, b) => distance(a) - distance(b))[0];
}

function describe({ title, wordCount }: WorkRecord, best: Survivor | null): string {
  const missing = `Das Manuskript von „${title}“${wordCount ? ` (zuletzt ${inWords(wordCount)})` : ''} fehlt im Speicher.`;
  const way = 'Datei → Backup & Synchronisations-Zentrale';
  if (!best) {
    return (
      `${missing} Auch eine Kopie des Textes ist hier nicht mehr vorhanden, deshalb wird das Werk nicht geöffnet. ` +
      `Eine Projektdatei holst du über „${way}“ als neues Projekt zurück.`
    );
  }
  const from = best.at ? ` vom ${germanTime(new Date(best.at))}` : '';
  return (
    `${missing} Geöffnet ist ${best.name}${from} (${inWords(countWordsInHtml(best.pages))}). ` +
    `Bitte prüfe, ob etwas fehlt. Eine neuere Projektdatei holst du über „${way}“ zurück.`
  );
}
