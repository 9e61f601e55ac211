import { Debounce } from '../../lib/async/clock';
import { activeWorkId } from '../../lib/store/key-value';
import { byId, type Child, el, fill, hide, setText, show } from '../../lib/ui/dom';
import { closeModal, openModal } from '../../lib/ui/modal';
import type { ResultState } from '../published';
import { appendToWork, tell } from './notices';

const ORIGIN_OF_ANSWER =
  '✨ KI-generierter Text · nicht verifiziert · Modell nach System-Einstellung (ggf. Cloud) · keine automatische Manuskriptänderung';
const ORIGIN_OF_STATUS = '✨ KI-Anfrage / Status · Modell nach System-Einstellung (ggf. Cloud)';
const TYPING_PAUSE = 1500;

const dialog = () => byId('dramaResultModal');
const contentBox = () => byId('dramaModalContent');

/** The work for which the shown text was made. */
let resultWorkId = '';

/** Opens the dialog. An answer may come in the middle of a sentence; it then waits for a pause, so that no key goes astray. */
function open() {
  const backdrop = dialog();
  if (!backdrop?.hidden) return;
  const isWriting = document.activeElement?.closest('.page-editor') && Date.now() - (window.lastKeystrokeTime ?? 0) < TYPING_PAUSE;
  if (isWriting) return openLater.start(TYPING_PAUSE);
  openLater.cancel();
  // Not the insert button: a key that was meant for something else must not press it.
  openModal(backdrop, { focus: contentBox() });
}
const openLater = new Debounce(open);

function setDudenModalMode(isActive: boolean) {
  const backdrop = dialog();
  backdrop?.classList.toggle('suggestion-mode', isActive);
  const kicker = backdrop?.querySelector('.char-modal-kicker');
  if (kicker) kicker.textContent = isActive ? 'KI-VORSCHLÄGE · NICHT VERIFIZIERT' : 'DRAMATURGIE & PLOT';
  (isActive ? hide : show)(byId('insertDramaResultBtn'));
  if (isActive) hide(byId('lektorAiOriginBanner'));
  hide(byId('applyDudenSelectedBtn'));
}

function present(title: string, state: ResultState, ...content: Child[]) {
  const box = contentBox();
  if (!box) return;
  setText('dramaModalTitle', title);
  fill(box, ...content);
  box.dataset.ready = state === true ? '1' : '0';
  box.ariaBusy = state === 'waiting' ? 'true' : null;
  box.classList.toggle('is-bad', state === 'failed');
  open();
  box.scrollTop = 0;
}

/** Shows plain text in the dialog's normal form. */
export function showDramaResult(title: string, content: string, state: ResultState = false, workId = activeWorkId()) {
  resultWorkId = workId;
  setDudenModalMode(false);
  present(title, state, content);
}

/** The same for the desk's own tools, which say above the text where it comes from. */
export function showLektorModal(title: string, content: string, state: ResultState, workId?: string) {
  const banner = byId('lektorAiOriginBanner') ?? el('div', { id: 'lektorAiOriginBanner', class: 'lektor-ai-origin-banner' });
  banner.textContent = state === true ? ORIGIN_OF_ANSWER : ORIGIN_OF_STATUS;
  contentBox()?.before(banner);
  show(banner);
  showDramaResult(title, content, state, workId);
}

/** Shows the dialog in its wide form for correction suggestions, from which nothing can be appended. */
export function showSuggestionMode(title: string, state: Exclude<ResultState, true>, ...content: Child[]) {
  setDudenModalMode(true);
  present(title, state, ...content);
}

/** Hides the dialog and leaves its content as it is. */
export function closeLektorModal() {
  openLater.cancel();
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
