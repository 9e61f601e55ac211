import { RequestGuard } from '../../lib/async/request-guard';
import { questionBeforeRestart } from '../../lib/long-work';
import { reasonOf } from '../../lib/text';
import { el, fill } from '../../lib/ui/dom';
import { closeModal, openModal } from '../../lib/ui/modal';
import { nativeConfirm } from '../../lib/ui/native-box';
import { session } from '../session';
import { type ActionName, actions } from './actions';
import { analyzeAll } from './analysis';
import { box, reportBoxes } from './report';
import { withDb } from './stored-work';

let isBusy = false;
const analyses = new RequestGuard();

const closeButton = el('button', { type: 'button', id: 'ktdClose', class: 'tk-icon', title: 'Schließen', onclick: close }, '✕');
const reloadNotice = el(
  'div',
  { id: 'ktdReload', class: 'ktd-box warn tk-note', hidden: true },
  'Änderungen gespeichert. ',
  el('button', { type: 'button', id: 'ktdReloadBtn', class: 'ktd-btn tk-small', onclick: reload }, 'Tintenkate neu laden'),
);
const body = el('div', { id: 'ktdBody', onclick: dispatch });
const logLines = el('div', { id: 'ktdLog', role: 'log', hidden: true });
const overlay = el(
  'div',
  { class: 'ktd-overlay char-modal-backdrop', hidden: true, onmousedown: ({ target }: Event) => target === overlay && close() },
  el(
    'div',
    { class: 'ktd-card char-modal-card tk-large', role: 'dialog', 'aria-modal': 'true', 'aria-label': 'Speicher-Doktor' },
    el('div', { class: 'tk-head' }, el('h2', {}, el('span', { class: 'tk-sign' }, '🧹'), ' Speicher-Doktor'), closeButton),
    el(
      'p',
      { class: 'ktd-intro' },
      'Findet mehrfach vorhandene Buchkopien und doppelte Abschnitte, sichert vor jeder Änderung in eine Datei und kann Werke aus dem Speicher nehmen. ',
      'Entfernt werden nur ',
      el('b', {}, 'exakt gleiche'),
      ' Wiederholungen; die erste Fassung bleibt, einmaliger Text geht nie verloren.',
    ),
    reloadNotice,
    body,
    logLines,
  ),
);

/** Shows the overlay with a new analysis. */
export async function openOverlay() {
  if (isBusy) return;
  if (!overlay.isConnected) document.body.append(overlay);
  // It decides for itself when it may close.
  openModal(overlay, { insists: true, focus: closeButton, onKey: ({ key }) => key === 'Escape' && close() });
  await refresh();
}

function close() {
  if (!isBusy) closeModal(overlay);
}

async function reload() {
  const question = questionBeforeRestart();
  if (question && !(await nativeConfirm(question))) return;
  if (session.workId && (await window.saveLocal?.()) !== true) log('❌ Das offene Werk konnte nicht gespeichert werden.');
  else location.reload();
}

async function refresh() {
  const isLatest = analyses.begin();
  const place = body.scrollTop;
  fill(body, el('p', { class: 'tk-status', role: 'status' }, 'Analysiere …'));
  const boxes = await analyzeAll().then(reportBoxes, error => [box(true, `Analyse nicht möglich: ${reasonOf(error)}`)]);
  if (!isLatest()) return;
  fill(body, ...boxes);
  body.scrollTop = place;
}

function log(message: string) {
  logLines.append(el('div', {}, `[${new Date().toLocaleTimeString('de-DE', { timeStyle: 'medium' })}] ${message}`));
  logLines.hidden = false;
  logLines.scrollTop = logLines.scrollHeight;
}

async function dispatch({ target }: Event) {
  const button = (target as Element).closest<HTMLButtonElement>('button[data-act]:enabled');
  if (!button || isBusy) return;
  isBusy = true;
  for (const each of [closeButton, ...body.querySelectorAll('button')]) each.disabled = true;
  const { label, run } = actions[button.dataset.act as ActionName];
  log(`${label} …`);
  try {
    const { message, hasChanged } = await withDb(() => run(button.dataset.id ?? '', log));
    if (hasChanged) reloadNotice.hidden = false;
    if (message) log(message);
  } catch (error) {
    console.error('[Speicher-Doktor]', error);
    log(`❌ ${reasonOf(error)}`);
  }
  isBusy = false;
  closeButton.disabled = false;
  closeButton.focus();
  await refresh();
}
