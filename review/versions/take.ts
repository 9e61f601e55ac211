import type { ManuscriptModel } from '../../core/model/published';
import { germanNumber } from '../../lib/text';
import { markDone } from '../../lib/ui/busy';
import { byId } from '../../lib/ui/dom';
import { nativeAlert } from '../../lib/ui/native-box';
import type { SnapshotRecord } from '../published';
import { addVersion, loadSnapshots, type VersionEntry } from './archive';
import { readBook } from './present';

const wholeWork = 'Gesamtes Werk';
const dateAndMinute = { day: '2-digit', month: '2-digit', year: 'numeric', hour: '2-digit', minute: '2-digit' } as const;

/** Null for a book whose photos are too much for one text. */
const readWhole = (model: ManuscriptModel) =>
  readBook(model).catch(error => {
    if (!(error instanceof RangeError)) throw error;
    return null;
  });

async function store(workId: string, version: SnapshotRecord): Promise<VersionEntry | null> {
  try {
    return await addVersion(workId, version);
  } catch (error) {
    console.error('[Tintenkate] Version konnte nicht gespeichert werden:', error);
    return null;
  }
}

async function askTitle(workId: string, wordCount: number, chapter?: string) {
  const earlier = await loadSnapshots(workId).catch(() => []);
  return window.customPrompt?.(
    'Fassung sichern',
    "Name / Notiz für diesen Schnappschuss eingeben:\n(z. B. 'Vor dem Lektorat', 'Alternatives Ende')",
    chapter ? `Kapitel-Stand: ${chapter}` : `Fassung ${earlier.length + 1} (${germanNumber(wordCount)} W.)`,
    'ZEITMASCHINE',
  );
}

/**
 * Saves the book as it is at this moment, in the work that it belongs to, and tells the author how that went. Resolves with the
 * version's id; null when there is none.
 */
export async function takeVersion(customTitle?: string, chapter?: string): Promise<string | null> {
  const model = window.ManuscriptCore?.syncFromEditor();
  if (!model) {
    await nativeAlert('Kein Manuskript vorhanden zum Sichern.');
    return null;
  }
  const book = await readWhole(model);
  if (!book) {
    await nativeAlert(
      'Mit seinen Bildern ist dein Buch zu groß für einen Schnappschuss. Sichere es stattdessen mit „Datei → Speichern unter…“; darin ist alles.',
    );
    return null;
  }
  const title = (customTitle || (await askTitle(model.workId, book.wordCount, chapter)))?.trim();
  if (!title) return null;
  const now = new Date();
  const entry = await store(model.workId, {
    id: `snap_${now.getTime()}`,
    title,
    ...book,
    chapter: chapter || wholeWork,
    timestamp: now.getTime(),
    dateStr: now.toLocaleString('de-DE', dateAndMinute),
  });
  if (!entry) {
    await nativeAlert(
      '❌ Der Schnappschuss konnte NICHT gespeichert werden (Speicher voll oder nicht verfügbar).\n\n' +
        'Bitte lösche alte Fassungen oder sichere dein Projekt über das Menü als Backup.',
    );
    return null;
  }
  markDone(byId('snapshotBtn'));
  await nativeAlert(`✓ Schnappschuss „${title}“ erfolgreich gesichert!`);
  return entry.id;
}

/** Keeps the book that a restore is about to replace. True once the store has confirmed it. */
export async function takeSafetyVersion(model: ManuscriptModel): Promise<boolean> {
  const book = await readWhole(model);
  if (!book) return false;
  const now = new Date();
  return !!(await store(model.workId, {
    id: `snap_auto_${now.getTime()}`,
    title: `Sicherheit vor Wiederherstellung (${germanNumber(book.wordCount)} W.)`,
    ...book,
    chapter: wholeWork,
    timestamp: now.getTime(),
    dateStr: now.toLocaleString('de-DE'),
  }));
}
