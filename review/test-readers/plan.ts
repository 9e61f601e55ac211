import { Job, readNote } from '../../ai/published';
import { readStrict } from '../../lib/store/indexed-store';
import { activeWorkId } from '../../lib/store/key-value';
import { workKeys } from '../../lib/store/stored-keys';
import { reasonOf } from '../../lib/text';
import { busy } from '../../lib/ui/busy';
import { byId, el, fill } from '../../lib/ui/dom';
import { closeModal, openModal } from '../../lib/ui/modal';
import { nativeAlert, nativeConfirm } from '../../lib/ui/native-box';
import { sheetText } from '../desk/sheet-text';
import type { FeedbackRecord } from '../published';
import { type BookPart, getBookSections, splitSections } from './book-parts';
import { compareWithBook } from './comparison';

const dialog = byId('testleserPlanModal')!;
const content = byId('testleserPlanContent')!;
const endButton = byId<HTMLButtonElement>('endComparisonBtn')!;
const noteButton = byId<HTMLButtonElement>('savePlanAsNoteBtn')!;

/** Above so many parts the author is asked first. */
const manyParts = 12;

const job = new Job({ buttonId: 'compareFeedbackWithBookBtn', task: 'lektor', draw });
let isPreparing = false;

/** Draws the job, as its `draw` promises. */
function draw({ view, isRunning }: Job, isAsked: boolean): boolean {
  if (!isAsked && dialog.hidden) return false;
  if (!view) closeModal(dialog);
  if (!view) return false;
  fill(content, ...view.content);
  fill(byId('testleserPlanNotes')!, ...view.notes.map(note => el('p', {}, note)));
  content.ariaBusy = isRunning ? 'true' : null;
  content.classList.toggle('is-bad', view.state === 'failed');
  noteButton.classList.toggle('tk-primary', view.state === 'ready');
  endButton.hidden = !isRunning;
  if (dialog.hidden) openModal(dialog, { focus: byId('closeTestleserModalBtn') });
  return true;
}

async function partsOfBook(): Promise<BookPart[]> {
  await window.saveLocal?.().catch(error => console.warn('[Testleser] Vorab-Sicherung:', error));
  const blocks = window.ManuscriptCore?.getState()?.blocks;
  if (blocks?.length) return splitSections(getBookSections(blocks));
  const text = sheetText();
  return splitSections(text.trim() ? [{ title: 'Manuskript (ohne Kapitelmodell)', text }] : []);
}

const refuse = (message: string) => nativeAlert(message).then(() => null);

/** The parts to compare; null when there is nothing to do or the author declined. */
async function prepare(feedback: readonly FeedbackRecord[]): Promise<BookPart[] | null> {
  if (!feedback.length) return refuse('Bitte hinterlege zuerst Testleser-Feedback.');
  if (!window.callAiTask) return refuse('KI-Zentrale nicht geladen. Bitte KI-Modell prüfen.');
  const parts = await partsOfBook();
  if (!parts.length) return refuse('Kein Manuskript zum Abgleichen vorhanden.');
  const question =
    `Für den vollständigen Buchabgleich werden etwa ${parts.length + 1} KI-Anfragen benötigt. ` +
    'Dies kann je nach Modell längere Zeit dauern und Kosten verursachen. Fortfahren?';
  return parts.length <= manyParts || (await nativeConfirm(question)) ? parts : null;
}

/** Compares the open work with this feedback and shows progress and plan in the dialog. It outlasts a change of the work. */
export async function startComparison(feedback: readonly FeedbackRecord[]) {
  if (isPreparing || job.reopen()) return;
  const workId = activeWorkId();
  isPreparing = true;
  const parts = await prepare(feedback).finally(() => (isPreparing = false));
  if (!parts || activeWorkId() !== workId) return;
  await job.start({
    title: 'Testleser To-Do-Plan',
    waiting: 'Abgleich wird durchgeführt …',
    async work(steps) {
      const length = parts.reduce((sum, { text }) => sum + text.length, 0);
      const plan = await compareWithBook(feedback, parts, steps);
      return { title: 'Testleser To-Do-Plan', content: [plan], notes: [readNote(length, length, '')] };
    },
    failure: message => `❌ Fehler beim Buchabgleich: ${message}`,
  });
}

async function storeNote(text: string, workId: string) {
  if (!window.addResearchNote) throw new Error('Die Recherche ist gerade nicht verfügbar.');
  const id = `note_todo_${Date.now()}`;
  const isStored = await window.addResearchNote({ id, type: 'note', title: 'Testleser To-Do-Plan', text }, workId);
  if (!isStored) throw new Error('Der Speicher hat die Notiz nicht angenommen.');
  const stored = await readStrict(workKeys.research.key(workId)).catch(() => null);
  const isThere = Array.isArray(stored) && stored.some(item => item?.id === id);
  if (!isThere) throw new Error('Notiz konnte nach dem Speichern nicht bestätigt werden.');
}

async function keepPlanAsNote() {
  const { view } = job;
  if (view?.state !== 'ready') return nativeAlert('Bitte zuerst den vollständigen Buchabgleich abschließen.');
  if (view.workId !== activeWorkId()) return nativeAlert('Dieser Plan gehört zu einem anderen Werk. Öffne es, um ihn dort zu sichern.');
  try {
    await storeNote(content.textContent, view.workId);
  } catch (error) {
    return nativeAlert(`❌ To-Do-Plan konnte nicht gesichert werden: ${reasonOf(error)}`);
  }
  await nativeAlert('✓ To-Do-Plan wurde erfolgreich in deiner Recherche als Notiz gesichert!');
  closeModal(dialog);
}

noteButton.addEventListener('click', () => void busy(noteButton, null, keepPlanAsNote));
endButton.addEventListener('click', () => job.end());
