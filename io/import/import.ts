import { sizes } from '../../frame/published';
import { whenIdle, yieldToBrowser } from '../../lib/async/pause';
import { cleanBookPages } from '../../lib/clean-html';
import { activeWorkId, writeText } from '../../lib/store/key-value';
import { LongText, longestJoined } from '../../lib/store/long-text';
import { workKeys } from '../../lib/store/stored-keys';
import { germanNumber, inWords, reasonOf } from '../../lib/text';
import { nativeAlert } from '../../lib/ui/native-box';
import { nameBesideOthers, type ProjectBundle, readProjectFile, type WorkDataRecord } from '../../works/published';
import type { ImportEditorStatus } from '../published';
import { extensionOf, kindOfFile, titleOfFile } from '../readers/file-kind';
import { decodeText } from '../readers/text';
import { askAboutLargeManuscript, refocusAfterLoad } from './large-manuscript';
import { addAndOpenWork } from './new-work';
import { type Progress, type ReadText, readDocument } from './read-document';

/** From this many words on the author is asked first. */
const largeWords = 20_000;
/** Up to this many words the text is checked by itself soon after. */
const checkedWords = 25_000;

let isRunning = false;

/** Opens a file as a new work. The open book is secured first; whatever fails, it stays as it is. */
export async function importFile(file: File | null | undefined): Promise<void> {
  if (!file) return;
  if (isRunning) {
    await nativeAlert('Ein Manuskript wird bereits importiert. Bitte erst diesen Vorgang abschließen lassen.');
    return;
  }
  isRunning = true;
  const name = file.name || 'Dokument';
  try {
    // A refused save has told the author why.
    if (!(await secureOpenWork())) return;
    window.showImportProgress?.(`Importiere „${name}“`, 'Lese Datei ein …');
    await yieldToBrowser();
    await openFile(file, name);
  } catch (error) {
    console.error('[Import]', name, error);
    window.hideImportProgress?.();
    await nativeAlert(`Fehler beim Öffnen von „${name}“: ${reasonOf(error)}`);
  } finally {
    window.hideImportProgress?.();
    isRunning = false;
  }
}

async function secureOpenWork(): Promise<boolean> {
  const session = window.TintenkateSession;
  await session?.whenFree();
  // A book that could not be loaded has nothing to save, and its author may want to go on with another one.
  return !session?.workId || !window.saveLocal || (await window.saveLocal());
}

function unsupported({ type }: File, extension: string): string {
  if (type.startsWith('image/')) {
    return 'Ein Bild lässt sich nicht als Werk öffnen. In deinen Text kommt es mit „Einfügen“ → „Bild einfügen“.';
  }
  const sentence = `Das Format .${extension} wird nicht unterstützt.`;
  return extension === 'zip'
    ? `${sentence} Entpacke das Archiv: Hast du dein Projekt als ZIP exportiert, liegt darin „Projekt_Backup.tintenkate“. Öffne diese Datei.`
    : sentence;
}

async function openFile(file: File, name: string) {
  const progress: Progress = (percent, step) => window.updateImportProgress?.(percent, step);
  if (file.size > longestJoined && extensionOf(name) === 'tintenkate') {
    progress(20, 'Lese Projekt-Backup …');
    return openProject(() => readProjectFile(file), progress);
  }
  const bytes = new Uint8Array(await file.arrayBuffer());
  const kind = kindOfFile(name, bytes);
  if (!kind) {
    window.hideImportProgress?.();
    await nativeAlert(unsupported(file, extensionOf(name)));
  } else if (kind === 'project') {
    progress(20, 'Lese Projekt-Backup …');
    await openProject(() => JSON.parse(decodeText(bytes).replace(/^\ufeff/, '')), progress);
  } else {
    await openText(await readDocument(kind, bytes, progress), name, progress);
  }
}

/** What a new work has unless its file says more. */
function newWork(): Omit<WorkDataRecord, 'title' | 'pages'> {
  const now = Date.now();
  return {
    id: `work_${now}`,
    genre: 'Importiertes Dokument',
    goal: 50_000,
    createdAt: now,
    updatedAt: now,
    wordCount: 0,
    pageSize: 'a5',
    orientation: 'portrait',
    status: 'draft',
  };
}

async function openText({ pages, words, remarks }: ReadText, name: string, progress: Progress) {
  if (words >= largeWords && !(await mayImportLarge(name, words))) return;
  const work = { ...newWork(), ...nameBesideOthers(titleOfFile(name)), pages, wordCount: words };
  progress(85, `Sichere ${inWords(words)} …`);
  await yieldToBrowser();
  await openWork(work, progress);
  // Else a comma corrected in one chapter would give this one alone an initial.
  if (hasPlainChapters(pages)) {
    writeText(workKeys.initials.key(work.id), 'off');
    window.TintenkateKapitelinitialen?.refresh();
  }
  if (words <= checkedWords) checkSoon(work.id);
  await report(name, words, remarks);
}

const hasPlainChapters = (pages: readonly string[]) =>
  pages.some(page => /<h[1-3]\b/.test(page)) && !pages.some(page => page.includes('class="drop-cap"'));

async function mayImportLarge(name: string, words: number): Promise<boolean> {
  window.hideImportProgress?.();
  const isConfirmed = await askAboutLargeManuscript({
    title: 'Großes Manuskript',
    message: [
      `„${name}“ hat ca. ${germanNumber(words)} Wörter.`,
      'Der Import kann einen Moment dauern. Falls die Tintenkate danach nicht auf Eingaben reagiert, beende sie bitte einmal ' +
        'vollständig und starte sie neu. Das Manuskript ist dann bereits gespeichert und lässt sich normal bearbeiten.',
      'Bitte das Werk nicht ein zweites Mal importieren.',
    ].join('\n\n'),
    okText: 'Import starten',
    cancelText: 'Abbrechen',
  });
  if (isConfirmed) window.showImportProgress?.(`Importiere „${name}“`, 'Sichere Manuskript …');
  return isConfirmed;
}

async function openWork(work: WorkDataRecord, progress: Progress) {
  window.__tintenkateBulkImportReflow = true;
  try {
    progress(90, 'Baue Schreibblatt auf …');
    await addAndOpenWork(work);
    progress(100, 'Manuskript vollständig übernommen ✓');
    await yieldToBrowser();
    await yieldToBrowser();
    window.hideImportProgress?.();
  } finally {
    window.__tintenkateBulkImportReflow = false;
  }
}

function checkSoon(workId: string) {
  setTimeout(() => {
    whenIdle(() => {
      if (activeWorkId() === workId) window.runAllWatchers?.();
    }, 5000);
  }, 2000);
}

async function report(name: string, words: number, remarks: readonly string[]) {
  const notes = remarks.map(remark => `\n\n${remark}`).join('');
  const status = editorStatus();
  const count = inWords(words);
  if (!status.editorEditierbar || !status.schreibmodusAktiv) {
    console.warn('[Import]', status);
    await nativeAlert(
      `⚠️ „${name}“ wurde als neues Werk angelegt (${count}).\n\n` +
        'Der Schreibeditor konnte nach dem Import nicht als editierbar bestätigt werden.\n\n' +
        'Bitte das Werk NICHT erneut importieren. Beende die Tintenkate vollständig, starte sie neu und öffne das importierte Buch. ' +
        'Prüfe danach die Bearbeitung und erstelle ein Backup.' +
        notes,
    );
  } else if (words >= largeWords) {
    await askAboutLargeManuscript({
      title: 'Import abgeschlossen',
      message: [
        `„${name}“ wurde importiert (${count}).${notes}`,
        'Bei langen Büchern ist zum Bearbeiten zunächst nur ein Kapitel geladen (Kapitelmodus). Das ganze Buch ist gespeichert. ' +
          'Mit „Gesamtbuch öffnen“ am unteren Rand siehst du alle Seiten.',
        'Wenn du jetzt nicht tippen kannst, beende die Tintenkate vollständig und starte sie neu.',
        'Bitte das Werk nicht noch einmal importieren.',
      ].join('\n\n'),
      okText: 'Verstanden',
    });
    refocusAfterLoad();
  } else {
    await nativeAlert(
      `✓ „${name}“ erfolgreich als neues Werk angelegt!\n\n` +
        `${count} übernommen. Die Druckseiten werden bei Bedarf in der Seitenansicht berechnet.${notes}`,
    );
  }
}

/** What the author can do with the writing sheet right now. */
export function editorStatus(): ImportEditorStatus {
  const view = window.EditorBridge?.getEditor()?.view;
  const isInSheet = !!view?.dom.isConnected && !!view.dom.closest('#pagesStack');
  const dialog = document.getElementById('importProgressModal');
  return {
    werkId: activeWorkId(),
    editorVorhanden: !!view,
    editorMitSchreibblattVerbunden: isInSheet,
    editorEditierbar: isInSheet && view.editable && view.dom.isContentEditable,
    schreibmodusAktiv: document.body.classList.contains('continuous-writing-mode'),
    fortschrittsdialogSichtbar: !!dialog && !dialog.hidden && getComputedStyle(dialog).display !== 'none',
  };
}

const isPages = (value: unknown): value is string[] => Array.isArray(value) && value.every(page => typeof page === 'string');
const isText = (value: unknown) => Array.isArray(value) && isPages(value.filter(page => !(page instanceof LongText)));

/** A project file of the program, or the single work that its first versions wrote. */
async function openProject(read: () => unknown, progress: Progress) {
  let project: Partial<ProjectBundle & WorkDataRecord> | null;
  try {
    project = (await read()) as typeof project;
  } catch {
    throw new Error('Die Datei enthält kein gültiges Tintenkate-Projekt.');
  }
  if (project?.work && typeof project.work === 'object' && isText(project.data?.pages)) {
    progress(80, 'Stelle vollständiges Projekt wieder her …');
    if (!window.applyRestoreDirect) throw new Error('Projekte können in diesem Fenster nicht wiederhergestellt werden.');
    // Checks and cleans everything itself, tells the author how it went, and starts the window anew.
    await window.applyRestoreDirect(project as ProjectBundle, true);
  } else if (project?.title && typeof project.title === 'string' && isPages(project.pages)) {
    progress(80, 'Stelle Buchseiten wieder her …');
    await openWork(await singleWork(project.title, project.pages, project), progress);
    await nativeAlert(`✓ Projekt „${project.title}“ erfolgreich geladen!`);
  } else {
    throw new Error('Die Datei ist kein unterstütztes Tintenkate-Projekt.');
  }
}

/** Takes from the file only what a work can have. */
async function singleWork(title: string, pages: readonly string[], file: Partial<WorkDataRecord>): Promise<WorkDataRecord> {
  const positive = (value: unknown, fallback: number) => (typeof value === 'number' && value > 0 ? value : fallback);
  const work = newWork();
  const clean = await cleanBookPages(pages);
  return {
    ...work,
    title,
    ...(typeof file.author === 'string' && { author: file.author }),
    genre: typeof file.genre === 'string' && file.genre ? file.genre : 'Belletristik',
    goal: positive(file.goal, 80_000),
    createdAt: positive(file.createdAt, work.createdAt),
    wordCount: positive(file.wordCount, 0),
    pageSize: file.pageSize && Object.hasOwn(sizes, file.pageSize) ? file.pageSize : 'a5',
    orientation: file.orientation === 'landscape' ? 'landscape' : 'portrait',
    pages: clean.length ? clean : ['<p><br></p>'],
  };
}
