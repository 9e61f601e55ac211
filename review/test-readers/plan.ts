import { AiTool } from '../../ai/published';
import { yieldToBrowser } from '../../lib/async/pause';
import { readStrict } from '../../lib/store/indexed-store';
import { activeWorkId } from '../../lib/store/key-value';
import { workKeys } from '../../lib/store/stored-keys';
import { reasonOf } from '../../lib/text';
import { busy } from '../../lib/ui/busy';
import { byId } from '../../lib/ui/dom';
import { closeModal, openModal } from '../../lib/ui/modal';
import { nativeAlert, nativeConfirm } from '../../lib/ui/native-box';
import { sheetText } from '../desk/sheet-text';
import type { FeedbackRecord } from '../published';
import { type BookPart, getBookSections, splitSections } from './book-parts';
import { compareWithBook, systemPrompt } from './comparison';

const dialog = byId('testleserPlanModal')!;
const content = byId('testleserPlanContent')!;
const compareButton = byId<HTMLButtonElement>('compareFeedbackWithBookBtn')!;
const noteButton = byId<HTMLButtonElement>('savePlanAsNoteBtn')!;

/** Above so many parts the author is asked first. */
const manyParts = 12;
const overtaken = 'Analyse abgebrochen, weil das Fenster geschlossen oder das Werk gewechselt wurde.';

const tool = new AiTool();
let plan: { text: string; workId: string } | null = null;
let isPreparing = false;

function show(text: string, state: 'waiting' | 'ready' | 'failed' | 'idle') {
  content.textContent = text;
  content.ariaBusy = state === 'waiting' ? 'true' : null;
  content.classList.toggle('is-bad', state === 'failed');
  noteButton.classList.toggle('tk-primary', state === 'ready');
  compareButton.disabled = state === 'waiting';
}

/** The request that is under way runs on, but its answer is dropped and no other follows. */
function cancel() {
  tool.cancel();
  plan = null;
  if (content.ariaBusy) show(overtaken, 'idle');
  noteButton.classList.remove('tk-primary');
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

/** Compares the open work with this feedback and shows progress and plan in the dialog. */
export async function startComparison(feedback: readonly FeedbackRecord[]) {
  if (isPreparing) return;
  const workId = activeWorkId();
  isPreparing = true;
  const parts = await prepare(feedback).finally(() => (isPreparing = false));
  if (!parts || activeWorkId() !== workId) return;
  // Before the run begins: opening closes a dialog that is still open, and that cancels.
  openModal(dialog, { focus: byId('closeTestleserModalBtn'), onClose: cancel, insists: true, onKey: closeByEscape });
  await tool.run({
    wait: () => show('Abgleich wird durchgeführt …', 'waiting'),
    ask: (ask, isWanted) =>
      compareWithBook(feedback, parts, async (progress, prompt) => {
        if (!isWanted()) throw new Error(overtaken);
        show(progress, 'waiting');
        await yieldToBrowser();
        return ask('lektor', prompt, systemPrompt);
      }),
    show(text) {
      plan = { text, workId };
      show(text, 'ready');
    },
    fail: message => show(`❌ Fehler beim Buchabgleich: ${message}`, 'failed'),
    drop() {
      if (content.ariaBusy) show(overtaken, 'idle');
    },
  });
}

/** Closing throws away what may have taken an hour, so a stray click beside the card does not do it. */
function closeByEscape(event: KeyboardEvent) {
  if (event.key !== 'Escape') return;
  event.preventDefault();
  closeModal(dialog);
}

async function storeNote(text: string, workId: string) {
  if (!window.addResearchNote) throw new Error('Recherche-Datenbank ist nicht verfügbar.');
  const id = `note_todo_${Date.now()}`;
  const isStored = await window.addResearchNote({ id, type: 'note', title: 'Testleser To-Do-Plan', text }, workId);
  if (!isStored) throw new Error('Datenbank hat das Speichern abgelehnt.');
  const stored = await readStrict(workKeys.research.key(workId)).catch(() => null);
  const isThere = Array.isArray(stored) && stored.some(item => item?.id === id);
  if (!isThere) throw new Error('Notiz konnte nach dem Speichern nicht bestätigt werden.');
}

async function keepPlanAsNote() {
  if (!plan) return nativeAlert('Bitte zuerst den vollständigen Buchabgleich abschließen.');
  if (plan.workId !== activeWorkId()) return nativeAlert('Das Werk wurde gewechselt. Bitte den Buchabgleich erneut durchführen.');
  try {
    await storeNote(plan.text, plan.workId);
  } catch (error) {
    return nativeAlert(`❌ To-Do-Plan konnte nicht gesichert werden: ${reasonOf(error)}`);
  }
  await nativeAlert('✓ To-Do-Plan wurde erfolgreich in deiner Recherche als Notiz gesichert!');
  closeModal(dialog);
}

noteButton.addEventListener('click', () => void busy(noteButton, null, keepPlanAsNote));
window.addEventListener('tintenkate:work-changed', cancel);
