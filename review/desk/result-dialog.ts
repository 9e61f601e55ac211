/** The dialog for what a model says about the text. It opens when the author asks for something, never because an answer has come. */
import type { Job, JobView } from '../../ai/published';
import { activeWorkId } from '../../lib/store/key-value';
import { byId, el, fill, hide, setText, show } from '../../lib/ui/dom';
import { closeModal, openModal } from '../../lib/ui/modal';
import { writingPause } from '../../lib/ui/writing-pause';
import type { ResultState } from '../published';
import { appendToWork, tell } from './notices';

const ORIGIN_OF_ANSWER =
  '✨ KI-generierter Text · nicht verifiziert · Modell nach System-Einstellung (ggf. Cloud) · keine automatische Manuskriptänderung';
const ORIGIN_OF_STATUS = '✨ KI-Anfrage / Status · Modell nach System-Einstellung (ggf. Cloud)';
const OTHER_WORK = 'Diese Antwort gehört zu einem anderen Werk als dem geöffneten.';

const DRAMA = 'DRAMATURGIE & PLOT';

const dialog = () => byId('dramaResultModal');
const contentBox = () => byId('dramaModalContent');

/** The job that the dialog shows; null while it shows something that was handed in as text. */
let shownJob: Job | null = null;
const shownActions: HTMLElement[] = [];
/** The work for which the shown text was made. */
let resultWorkId = '';

function setDudenModalMode(isActive: boolean, source: string) {
  const backdrop = dialog();
  backdrop?.classList.toggle('suggestion-mode', isActive);
  const kicker = backdrop?.querySelector('.char-modal-kicker');
  if (kicker) kicker.textContent = isActive ? 'KI-VORSCHLÄGE · NICHT VERIFIZIERT' : source;
  (isActive ? hide : show)(byId('insertDramaResultBtn'));
}

function present({ title, content, notes, state, workId, actions }: JobView, source: string) {
  const box = contentBox();
  if (!box) return;
  resultWorkId = workId;
  setDudenModalMode(!!actions, source);
  setText('dramaModalTitle', title);
  setText('lektorAiOriginBanner', state === 'ready' ? ORIGIN_OF_ANSWER : ORIGIN_OF_STATUS);
  fill(box, ...content);
  box.dataset.ready = state === 'ready' && !actions ? '1' : '0';
  box.ariaBusy = state === 'waiting' ? 'true' : null;
  box.classList.toggle('is-bad', state === 'failed');
  const remarks = workId === activeWorkId() ? notes : [OTHER_WORK, ...notes];
  fill(byId('dramaModalNotes')!, ...remarks.map(note => el('p', {}, note)));
  for (const button of shownActions.splice(0, Infinity, ...(actions ?? []))) button.remove();
  byId('insertDramaResultBtn')?.before(...shownActions);
}

function open() {
  const backdrop = dialog();
  // Not the insert button: a key that was meant for something else must not press it.
  if (backdrop?.hidden) openModal(backdrop, { focus: contentBox() });
}

/** Draws a job, as its `draw` promises. */
export function showJob(job: Job, isAsked: boolean): boolean {
  const isShown = shownJob === job && !dialog()?.hidden;
  if (!isAsked && !isShown) return false;
  if (!job.view) {
    closeLektorModal();
    return false;
  }
  const isAnother = !isShown || contentBox()?.dataset.ready !== '1';
  shownJob = job;
  present(job.view, job.task === 'lektor' ? 'LEKTORAT' : DRAMA);
  const ender = byId('endJobBtn')!;
  ender.hidden = !job.isRunning;
  ender.onclick = () => job.end();
  open();
  if (isAnother) contentBox()!.scrollTop = 0;
  return true;
}

/** Shows a plain text that is no job's. One that comes while the author types waits for a pause. */
export async function showDramaResult(title: string, content: string, state: ResultState = false, workId = activeWorkId()) {
  shownJob = null;
  present({ title, content: [content], notes: [], state: state === true ? 'ready' : state || 'failed', workId }, DRAMA);
  contentBox()?.classList.toggle('is-bad', state === 'failed');
  hide(byId('endJobBtn'));
  await writingPause();
  open();
}

/** Hides the dialog and leaves its content as it is. */
export function closeLektorModal() {
  closeModal(dialog());
}

function insertResult(event: Event) {
  event.preventDefault();
  event.stopImmediatePropagation();
  const text = contentBox()?.textContent.trim();
  if (!text || contentBox()?.dataset.ready !== '1') {
    const message =
      'Es liegt noch keine fertige KI-Antwort vor, die eingefügt werden kann. Bitte warte, bis die Analyse abgeschlossen ist.';
    return void tell('Noch kein Ergebnis', message, '⚠️', 'LEKTORAT');
  }
  if (!appendToWork(`\n${text}\n`, resultWorkId, 'LEKTORAT')) return;
  closeLektorModal();
  void tell('Eingefügt', '✓ Text wurde erfolgreich an dein Manuskript angehängt!', '✓', 'LEKTORAT');
}

/** Gives the dialog its one way into the manuscript. */
export function installResultDialog() {
  byId('insertDramaResultBtn')?.addEventListener('click', insertResult);
}
