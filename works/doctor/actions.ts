import type { ManuscriptBlock } from '../../core/model/published';
import { activeWorkId } from '../../lib/store/key-value';
import { counted, inWords } from '../../lib/text';
import { nativeConfirm } from '../../lib/ui/native-box';
import { missingText, projectFile, projectName } from '../backup/bundle-file';
import { saveThroughPage, saveThroughProgram } from '../backup/save-file';
import { findCopy } from '../recovery/recovery';
import { findLeftovers } from './analysis';
import { findDuplicateRuns } from './duplicates';
import {
  applyClean,
  buildBundle,
  leftoverParts,
  refuseOpenWork,
  removeLeftovers,
  removeRepairBackups,
  removeSnapshots,
  removeWorkFromStorage,
  returnToLibrary,
} from './operations';
import { entryOf, type LoadedWorkBlocks, loadBlocks, loadLatest } from './stored-work';

// Nothing of a work changes before a file holds it as it was.

type Log = (message: string) => void;

interface Action {
  label: string;
  /** Resolves with its last line for the log, if it has one, and rejects with a sentence for the author. */
  run(id: string, log: Log): Promise<Outcome>;
}

interface Outcome {
  message?: string;
  /** Whether a work is no longer what the window may have read of it. */
  hasChanged?: true;
}

const cancelled: Outcome = { message: 'Abgebrochen.' };
const unreadable = 'Kein lesbares Manuskript.';

const ask = (...paragraphs: (string | false)[]) => nativeConfirm(paragraphs.filter(Boolean).join('\n\n'));

const saveDialog = { title: 'Sicherung speichern unter…', fileType: 'Tintenkate Projekt' };

async function writeFile(name: string, file: Blob, log: Log) {
  const place = await (window.desktopAPI ? saveThroughProgram(name, file, saveDialog) : saveInBrowser(name, file));
  if (!place) throw new Error('Speichern abgebrochen – es wurde nichts verändert.');
  log(`✓ Datei gespeichert: ${place}`);
}

/** Only the author can see whether a download has arrived. */
async function saveInBrowser(name: string, file: Blob): Promise<string | null> {
  const saved = await saveThroughPage(name, file, saveDialog);
  if (!saved) return null;
  if (saved.handle) return saved.handle.name || name;
  const place = `${name} (Downloads-Ordner)`;
  const isThere = await ask(
    `Die Sicherungsdatei wurde zum Download angeboten:\n${place}`,
    'Ist sie wirklich gespeichert? Nur dann „OK“ – sonst wird nichts verändert.',
  );
  if (!isThere) throw new Error('Sicherung nicht bestätigt – es wurde nichts verändert.');
  return place;
}

interface FileOptions {
  cleaned?: readonly ManuscriptBlock[];
  /** What is in the file will be removed, so nothing may be missing in it. */
  isWhole?: boolean;
}

async function writeBundle(id: string, loaded: LoadedWorkBlocks, suffix: string, log: Log, { cleaned, isWhole }: FileOptions = {}) {
  const entry = entryOf(id);
  const bundle = await buildBundle(id, entry, loaded, cleaned);
  const missing = missingText(bundle);
  if (missing && isWhole) throw new Error('Die Datei wäre zu groß, um sie wieder einzuspielen – es wurde nichts verändert.');
  await writeFile(`${projectName(entry.title) || 'Werk'}${suffix}.tintenkate`, await projectFile(bundle), log);
  if (missing) log(missing);
}

/** Opening the work asks the author about a copy that is newer than its text. What is done here would take its place. */
const hasNewerCopy = async (id: string, { model }: LoadedWorkBlocks) => !!(await findCopy(id, model));

async function refuseNewerCopy(id: string, loaded: LoadedWorkBlocks) {
  if (!(await hasNewerCopy(id, loaded))) return;
  throw new Error('Von diesem Werk gibt es einen neueren Notfallstand. Öffne es zuerst und entscheide, ob du ihn übernimmst.');
}

async function doBackup(id: string, log: Log): Promise<Outcome> {
  const loaded = await loadLatest(id);
  await writeBundle(id, loaded, '_Sicherung', log);
  if (id !== activeWorkId() && (await hasNewerCopy(id, loaded))) {
    return { message: '⚠️ Es gibt einen neueren Notfallstand, der nicht in der Datei ist. Öffne das Werk, um ihn zu übernehmen.' };
  }
  return loaded.blocks || loaded.pages ? {} : { message: '⚠️ Die Datei enthält kein Manuskript, weil keines lesbar ist.' };
}

async function doClean(id: string, log: Log): Promise<Outcome> {
  refuseOpenWork(id);
  const loaded = await loadBlocks(id);
  if (!loaded.blocks) throw new Error(unreadable);
  await refuseNewerCopy(id, loaded);
  const found = findDuplicateRuns(loaded.blocks);
  if (!found.runs.length) return { message: 'Keine Dubletten gefunden.' };
  const doubled = counted(found.removedWords, 'doppeltes Wort', 'doppelte Wörter');
  const isSure = await ask(
    `„${entryOf(id).title}“`,
    `Entfernen: ${doubled} (${counted(found.runs.length, 'Abschnitt', 'Abschnitte')})\nBleibt: ca. ${inWords(found.keptWords)}`,
    'Zuerst wird eine Sicherung des UNVERÄNDERTEN Werks als Datei gespeichert. Fortfahren?',
  );
  if (!isSure) return cancelled;
  await writeBundle(id, loaded, '_ORIGINAL_vor_Bereinigung', log);
  await applyClean(id, loaded, found);
  return {
    message: `✓ Bereinigt: ${counted(found.removedBlocks, 'Absatz', 'Absätze')} / ${inWords(found.removedWords)} entfernt.`,
    hasChanged: true,
  };
}

async function doArchive(id: string, log: Log): Promise<Outcome> {
  refuseOpenWork(id);
  const { title } = entryOf(id);
  const loaded = await loadBlocks(id);
  if (!loaded.blocks && !loaded.pages) throw new Error(unreadable);
  await refuseNewerCopy(id, loaded);
  const found = findDuplicateRuns(loaded.blocks ?? []);
  const repeats = found.runs.length > 0;
  const isSure = await ask(
    `„${title}“ wird in eine Datei gesichert und danach aus dem Speicher der Tintenkate entfernt.`,
    repeats &&
      `Es werden zwei Dateien geschrieben: das unveränderte Original und eine bereinigte Fassung (ohne ${counted(found.removedWords, 'doppeltes Wort', 'doppelte Wörter')}).`,
    'Wiederherstellen kannst du das Werk später über „Backup einspielen“. Cover-Bild und Tresor sind nicht in der Datei und bleiben im Speicher.',
    'Fortfahren?',
  );
  if (!isSure) return cancelled;
  await writeBundle(id, loaded, repeats ? '_ORIGINAL' : '_Archiv', log, { isWhole: true });
  if (repeats) await writeBundle(id, loaded, '_bereinigt', log, { cleaned: found.keptBlocks, isWhole: true });
  const isSafe = await ask(
    'Wurde die Sicherungsdatei wirklich gespeichert und lässt sie sich im Datei-Explorer finden?',
    'Erst dann „OK“: das Werk wird jetzt aus dem Speicher entfernt.',
  );
  if (!isSafe) return { message: 'Nicht entfernt – Werk bleibt im Speicher.' };
  await removeWorkFromStorage(id);
  return { message: `✓ „${title}“ aus dem Speicher entfernt.`, hasChanged: true };
}

async function doSnaps(id: string, log: Log): Promise<Outcome> {
  refuseOpenWork(id);
  const loaded = await loadBlocks(id);
  const question = `Alle gesicherten Fassungen („Zeitmaschine“) von „${entryOf(id).title}“ werden zuerst in eine Datei geschrieben und danach aus dem Speicher entfernt. Fortfahren?`;
  if (!(await ask(question))) return cancelled;
  await writeBundle(id, loaded, '_mit_Fassungen', log, { isWhole: true });
  await removeSnapshots(id);
  return { message: '✓ Fassungen entfernt (sie stehen in der Datei).', hasChanged: true };
}

async function doRepairBackups(): Promise<Outcome> {
  const question =
    'Die internen Reparatur-Sicherungen aus früheren Reparaturen werden gelöscht. Sicherst du deine Werke vorher als Datei, ist das unbedenklich. Fortfahren?';
  return (await ask(question))
    ? { message: `✓ ${counted(await removeRepairBackups(), 'Reparatur-Sicherung', 'Reparatur-Sicherungen')} gelöscht.` }
    : cancelled;
}

async function doReturn(id: string): Promise<Outcome> {
  return { message: `✓ „${await returnToLibrary(id, await loadBlocks(id))}“ steht wieder in deiner Bibliothek.` };
}

async function doLeftovers(_id: string, log: Log): Promise<Outcome> {
  const leftovers = await findLeftovers();
  if (!leftovers.length) return { message: 'Keine Reste gefunden.' };
  const isSure = await ask(
    'Die Reste werden zuerst in eine Datei geschrieben und danach aus dem Speicher entfernt. Dazu gehören auch Tresor und Cover von Werken, die du gelöscht oder aus dem Speicher genommen hast.',
    'Die Datei ist zum Nachlesen; einspielen lässt sie sich nicht. Fortfahren?',
  );
  if (!isSure) return cancelled;
  await writeFile('Tintenkate_Reste.json', new Blob(await leftoverParts(leftovers), { type: 'application/json;charset=utf-8' }), log);
  await removeLeftovers(leftovers);
  return { message: '✓ Reste entfernt (sie stehen in der Datei).' };
}

/** What the overlay's buttons do, by their `data-act`. */
export const actions = {
  backup: { label: 'Sichere Werk', run: doBackup },
  clean: { label: 'Bereinige Werk', run: doClean },
  archive: { label: 'Archiviere Werk', run: doArchive },
  snaps: { label: 'Entferne Fassungen', run: doSnaps },
  repairBackups: { label: 'Lösche Reparatur-Sicherungen', run: doRepairBackups },
  return: { label: 'Hole Werk zurück', run: doReturn },
  leftovers: { label: 'Entferne Reste', run: doLeftovers },
} satisfies Record<string, Action>;

export type ActionName = keyof typeof actions;
