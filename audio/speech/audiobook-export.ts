/*
 * Runs one audiobook export, from reading the open work's chapters to saving the ZIP archive. The
 * recorder does the voicing and calls back for each request, for progress and for packing. One
 * AbortController, created per export, carries the author's cancellation through these callbacks.
 * Errors from any step end in a single catch, which shows them unless the export was cancelled,
 * and the overlay is taken down in every case.
 */
import { Pace } from '../../lib/async/pause';
import { endsWithWindow } from '../../lib/long-work';
import { counted, reasonOf } from '../../lib/text';
import { setText } from '../../lib/ui/dom';
import { downloadFile } from '../../lib/ui/download';
import { openWork, titleInBook } from '../../works/published';
import { audiobookFileName, type Progress, recordAudiobook, type SpokenChapter } from './audiobook';
import { getAudiobookChapters, htmlToSpokenText } from './book-text';
import { isAudible, pronounceable } from './pronounce';

const say = (text: string) => setText('audiobookProgressInfo', text);

/** A window that is out of sight has nothing to draw, and the browser would stretch each of its pauses to a second. */
const breathe = () => (document.hidden ? Promise.resolve() : new Promise(resolve => setTimeout(resolve, 10)));

async function spokenChapters(): Promise<SpokenChapter[]> {
  const pace = new Pace();
  const spoken: SpokenChapter[] = [];
  for (const { title, html } of await getAudiobookChapters()) {
    await pace.next();
    const text = pronounceable(htmlToSpokenText(html));
    // Chapters without audible text drop out here, so later chapter numbers count only the spoken
    // ones.
    if (isAudible(text)) spoken.push({ title, text });
  }
  if (!spoken.length) throw new Error('Keine Kapitel mit Text gefunden. Es wird keine leere ZIP-Datei heruntergeladen.');
  return spoken;
}

/**
 * Without a title the name becomes Hoerbuch_WAV_Hoerbuch.zip.
 */
const archiveName = () => `${audiobookFileName(titleInBook(openWork()) ?? '')}_WAV_Hoerbuch.zip`;

function showProgress({ chapter, chunk, chunks }: Progress, chapters: number) {
  // Counts finished chunks only: chapter 2 of 4 at chunk 3 of 5 gives (1 + 2/5) / 4 = 0.35, shown
  // as 33 percent. The factor 95 leaves room for the 99 of packing.
  const done = (chapter - 1 + (chunk - 1) / chunks) / chapters;
  window.updateManuscriptLoadingOverlay?.(`Vertone Kapitel ${chapter} von ${chapters} …`, Math.round(done * 95));
  say(`Kapitel ${chapter}/${chapters}: Abschnitt ${chunk}/${chunks} …`);
}

/** The work of a night is not thrown away for a full disk or a wrong click. False when the author gives it up. */
async function save(name: string, archive: Blob): Promise<boolean> {
  for (;;) {
    // Set anew on each round, so an earlier error doesn't explain a later dialog that was merely
    // closed.
    let reason = 'Du hast keinen Speicherort gewählt.';
    try {
      if (await downloadFile(name, archive)) return true;
    } catch (error) {
      reason = reasonOf(error);
    }
    const message = `${reason}\n\nDas Hörbuch ist fertig vertont, aber noch nicht gespeichert. Wenn du es verwirfst, muss es neu vertont werden.`;
    // Only an explicit false, the button for saving again, repeats the loop. A missing dialog
    // yields undefined and gives up, since otherwise a failing save would loop forever.
    if (
      (await window.customConfirm?.('Hörbuch nicht gespeichert', message, 'Hörbuch verwerfen', 'Erneut speichern', true, 'AUDIO')) !== false
    )
      return false;
  }
}

function record(chapters: readonly SpokenChapter[], cancelling: AbortController, began: (chapter: number) => void): Promise<Blob> {
  // A request can't be taken back, and the first one may wait minutes for a download: it is left to itself.
  let leaveRequest = (_reason: unknown) => {};
  async function askToCancel() {
    const message = 'Was bisher vertont wurde, geht dabei verloren.';
    if (!(await window.customConfirm?.('Hörbuch-Export abbrechen?', message, 'Export abbrechen', 'Weiter vertonen', true, 'AUDIO'))) return;
    cancelling.abort();
    // Rejecting the pending promise ends the recording at once. The answer that still arrives
    // later meets a settled promise and has no effect.
    leaveRequest(cancelling.signal.reason);
  }
  window.showManuscriptLoadingOverlay?.('Prüfe lokales KI-Sprachmodell (beim ersten Export einmaliger Download) …', askToCancel);

  return recordAudiobook(chapters, {
    synthesize: text =>
      new Promise((resolve, reject) => {
        leaveRequest = reject;
        window.desktopAudio!.synthesizeText(text).then(resolve, reject);
      }),
    progress(now) {
      // Catches a cancellation that fell between two requests, when the last promise was already
      // settled and rejecting it did nothing.
      cancelling.signal.throwIfAborted();
      began(now.chapter);
      showProgress(now, chapters.length);
    },
    breathe,
    packing() {
      window.showManuscriptLoadingOverlay?.('Verpacke WAV-Dateien …');
      window.updateManuscriptLoadingOverlay?.(undefined, 99);
      say(`Verpacke ${counted(chapters.length, 'WAV-Datei', 'WAV-Dateien')} …`);
    },
  });
}

async function run(cancelling: AbortController) {
  if (!window.desktopAudio?.synthesizeText)
    throw new Error('Hörbücher entstehen nur in der Desktop-App. Bitte starte die Tintenkate als Desktop-App.');
  say('Lese vollständige Kapiteltexte …');
  // Read before the first await, so the name comes from the work that is open when the run starts.
  const name = archiveName();
  const chapters = await spokenChapters();
  let chapter = 1;
  // Passed as a function, so the text names the chapter reached when it is asked for. It stays
  // registered until saving has ended too.
  const hasEnded = endsWithWindow(() => `Hörbuch (Kapitel ${chapter} von ${chapters.length})`);
  try {
    const archive = await record(chapters, cancelling, begun => (chapter = begun));
    // No progress call follows the last chunk, so a cancellation confirmed during packing is
    // noticed only here.
    cancelling.signal.throwIfAborted();
    if (!(await save(name, archive))) return;
  } finally {
    hasEnded();
  }
  const message = `${counted(chapters.length, 'WAV-Datei wurde', 'WAV-Dateien wurden')} erstellt und in das ZIP-Archiv gelegt.`;
  await window.customAlert?.('Hörbuch fertig', message, '🎧', 'AUDIO');
}

/** Turns the open work into an archive of WAV files, and resolves when the author has closed the notice about it. Never rejects. */
export async function exportAudiobook() {
  const cancelling = new AbortController();
  try {
    await run(cancelling);
  } catch (error) {
    // Once cancelled, whatever was thrown is a consequence of that and gets no dialog.
    if (cancelling.signal.aborted) return;
    console.error('Audiobook Export Error:', error);
    await window.customAlert?.('Fehler beim Audio-Export', reasonOf(error), '❌', 'FEHLER');
  } finally {
    window.hideManuscriptLoadingOverlay?.();
  }
}
