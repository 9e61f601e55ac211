import { workKeys } from '../../lib/store/stored-keys';
import type { WorkRecordHandle } from '../../lib/store/work-record';
import { DeletedCards } from '../../lib/ui/deleted-cards';
import { byId, el, fill } from '../../lib/ui/dom';
import { keepDraftWithWork, nameDraft, settleDraft } from '../../lib/ui/drafts';
import { Drawer } from '../../lib/ui/drawer';
import { leaveForm } from '../../lib/ui/focus';
import { nativeAlert } from '../../lib/ui/native-box';
import { endClick } from '../../lib/ui/second-click';
import type { FeedbackRecord } from '../published';
import { changeNotes, noteStore } from '../work-notes';

type FeedbackList = WorkRecordHandle<FeedbackRecord[]>;

const blank: FeedbackRecord = { id: 'fb_', name: 'Testleser', chapter: 'Gesamtes Werk', text: '', date: '' };
const feedbacks = noteStore(workKeys.testReaders.key, blank);

const field = (id: string) => byId<HTMLInputElement>(id)!;

function saveFeedbacks(list: FeedbackList, change: (all: FeedbackRecord[]) => FeedbackRecord[]): boolean {
  const isStored = changeNotes(list, change, 'Feedback', '[Tintenkate] Testleser-Feedback konnte nicht gespeichert werden:');
  renderFeedbackList();
  return isStored;
}

const deleted = new DeletedCards<FeedbackRecord>(({ name }) => `Feedback von „${name}“`, saveFeedbacks);

function card(list: FeedbackList, feedback: FeedbackRecord) {
  const { id, name, chapter, text } = feedback;
  const onclick = () => deleted.delete(list, feedback);
  return el(
    'article',
    { class: 'testleser-item-card', 'data-fb-id': id },
    el(
      'header',
      {},
      el('b', {}, `💬 ${name} `, el('small', {}, `(${chapter})`)),
      el('button', { type: 'button', class: 'btn-del-fb tk-icon tk-small', title: 'Feedback löschen', onclick }, '✕'),
    ),
    el('p', { class: 'testleser-item-body' }, text),
  );
}

function emptyHint() {
  const words = [
    'Noch keine Rückmeldungen hinterlegt. Klicke auf 🗎 ',
    el('b', {}, 'Feedback'),
    ', um Antworten aus Forms oder Foren einzufügen.',
  ];
  return el('div', { class: 'testleser-empty-hint' }, el('span', {}, ...words));
}

function renderFeedbackList() {
  const list = feedbacks.of();
  const rows = deleted.rows(list, feedback => card(list, feedback));
  fill(byId('testleserFeedbackList')!, ...rows, !list.read().length && emptyHint());
}

function showForm(isShown: boolean) {
  endClick();
  const form = byId('testleserInputWrap')!;
  const button = byId('addTestleserFeedbackBtn')!;
  if (!isShown && form.contains(document.activeElement)) leaveForm(button);
  form.hidden = !isShown;
  button.ariaExpanded = String(isShown);
  if (isShown) field('testleserTextInput').focus();
}

/** The fields keep their text until the store has it. */
function addFeedback() {
  const fields = ['testleserNameInput', 'testleserKapitelInput', 'testleserTextInput'].map(field);
  const [name, chapter, text] = fields.map(({ value }) => value.trim());
  if (!text) return nativeAlert('Bitte gib das Feedback der Testleser ein.');
  const now = new Date();
  const feedback = {
    id: `fb_${now.getTime()}`,
    name: name || blank.name,
    chapter: chapter || blank.chapter,
    text,
    date: now.toLocaleDateString('de-DE'),
  };
  if (!saveFeedbacks(feedbacks.of(), all => [feedback, ...all])) return;
  for (const each of fields) each.value = '';
  showForm(false);
}

/** Its text stays in the fields, but nobody waits for it any more. */
function giveUpFeedback() {
  settleDraft(byId('testleserInputWrap')!);
  showForm(false);
}

export function installTestReaders() {
  new Drawer(byId('testleserDrawer')!, {
    bodyClass: 'testleser-open',
    toggle: byId('testleserToggleBtn'),
    onOpen: renderFeedbackList,
    onClose() {
      deleted.forget();
      showForm(false);
    },
  });
  const actions = {
    addTestleserFeedbackBtn: () => showForm(!!byId('testleserInputWrap')!.hidden),
    cancelFeedbackBtn: giveUpFeedback,
    saveFeedbackBtn: addFeedback,
    compareFeedbackWithBookBtn: async () => (await import('./plan')).startComparison(feedbacks.of().read()),
  };
  for (const [id, action] of Object.entries(actions)) byId(id)!.addEventListener('click', action);
  keepDraftWithWork(byId('testleserInputWrap')!);
  nameDraft(byId('testleserInputWrap')!, 'Angefangenes Feedback');
  window.addEventListener('tintenkate:work-changed', () => {
    renderFeedbackList();
    showForm(false);
  });
  renderFeedbackList();
}
