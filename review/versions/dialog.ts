import { unicodeWordCount } from '../../core/model/published';
import { Pace, yieldToBrowser } from '../../lib/async/pause';
import { RequestGuard } from '../../lib/async/request-guard';
import { runInWorker } from '../../lib/async/worker-job';
import { activeWorkId } from '../../lib/store/key-value';
import { germanNumber, inWords } from '../../lib/text';
import { busy } from '../../lib/ui/busy';
import { byId, el, fill, setText } from '../../lib/ui/dom';
import { focusHome } from '../../lib/ui/focus';
import { closeModal, openModal } from '../../lib/ui/modal';
import { nativeAlert, nativeConfirm } from '../../lib/ui/native-box';
import { loadSnapshots, plainTextOf, removeVersion, type VersionEntry } from './archive';
import type { Changes } from './changes';
import { DiffView } from './diff-view';
import { readWords } from './present';
import { restoreVersion } from './restore';
import { takeVersion } from './take';
import { type DiffPiece, diffPortions } from './word-diff';

const dialog = byId('versionHistoryModal')!;
const listBox = byId('snapshotsListContainer')!;
const diffBox = byId('diffContentBox')!;
const restoreButton = byId<HTMLButtonElement>('btnRestoreFullVersion')!;
const createButton = byId<HTMLButtonElement>('btnModalCreateSnapshot')!;
const diffView = new DiffView(diffBox);
const chooseOne = diffBox.textContent!;

const loading = new RequestGuard();
const comparing = new RequestGuard();
/** The work whose versions are listed. */
let workId = '';
let versions: VersionEntry[] = [];
let selected: VersionEntry | undefined;

const wordsOf = (version: VersionEntry) => Number(version.wordCount) || 0;

function card(version: VersionEntry) {
  const remove = (event: Event) => {
    event.stopPropagation();
    void deleteVersion(version);
  };
  return el(
    'div',
    { class: 'snapshot-card-item', 'data-snap-id': version.id, onclick: () => selectSnapshot(version.id) },
    el(
      'header',
      {},
      el('button', { type: 'button', class: 'snapshot-title tk-plain' }, String(version.title ?? '')),
      el('button', { type: 'button', class: 'btn-del-snap tk-icon tk-small', title: 'Fassung löschen', onclick: remove }, '🗑'),
    ),
    el('small', {}, `🕒 ${version.dateStr ?? ''} · `, el('b', {}, germanNumber(wordsOf(version))), ' W.'),
  );
}

function renderSnapshotsList() {
  if (versions.length) return fill(listBox, ...versions.map(card));
  const hint = el('span', {}, 'Noch keine Fassungen gesichert. Klicke oben auf ', el('b', {}, '📸 Schnappschuss'), '.');
  fill(listBox, el('div', { class: 'tk-empty' }, hint));
}

function choose(version: VersionEntry | undefined, remark: string) {
  comparing.cancel();
  selected = version;
  restoreButton.hidden = !version;
  for (const item of listBox.querySelectorAll<HTMLElement>('.snapshot-card-item')) {
    const isChosen = item.dataset.snapId === version?.id;
    item.classList.toggle('active-snapshot', isChosen);
    item.querySelector('.snapshot-title')!.ariaCurrent = isChosen ? 'true' : null;
  }
  setText('diffActiveTitle', version ? `Stand: „${version.title ?? ''}“` : 'Stand auswählen');
  setText('diffActiveMeta', version ? whenAndWords(version, wordsOf(version)) : 'Wähle links eine Fassung zum Gegenüberstellen');
  diffView.say(remark);
}

const startComparison = () => new Worker(new URL('./changes-worker.ts', import.meta.url), { type: 'module' });

const whenAndWords = ({ dateStr = '' }: VersionEntry, words: number) => `Gesichert am ${dateStr} · Damals ${germanNumber(words)} W.`;

/** Compares a version with the book as it is now. */
async function selectSnapshot(id: string | undefined, withoutOne = chooseOne) {
  const version = versions.find(each => each.id === id);
  choose(version, version ? 'Vergleiche mit dem heutigen Stand …' : withoutOne);
  if (!version) return;
  const isCurrent = comparing.begin();
  try {
    const model = window.ManuscriptCore?.syncFromEditor() ?? window.ManuscriptCore?.getState();
    const [then, now] = await Promise.all([plainTextOf(workId, version), model ? readWords(model) : { fullText: '', wordCount: 0 }]);
    const portions: DiffPiece[][] = [];
    const pace = new Pace();
    const changes = await runInWorker<Changes>(startComparison, [then, now.fullText]);
    if (!isCurrent()) return;
    for (const portion of diffPortions(then, now.fullText, changes)) {
      portions.push(portion);
      await pace.next();
      if (!isCurrent()) return;
    }
    await yieldToBrowser();
    if (!isCurrent()) return;
    // An earlier version of the program has counted by another rule.
    const words = unicodeWordCount(then) || wordsOf(version);
    const more = now.wordCount - words;
    fill(listBox.querySelector('.active-snapshot small b')!, germanNumber(words));
    setText('diffActiveMeta', `${whenAndWords(version, words)} (${more < 0 ? '' : '+'}${inWords(more)} Unterschied zu heute)`);
    if (portions.length) diffView.show(portions);
    else diffView.say('✓ Identisch mit dem aktuellen Stand (keine Unterschiede).');
  } catch (error) {
    console.error('[Tintenkate] Versionen konnten nicht geladen werden:', error);
    if (isCurrent()) diffView.say('❌ Diese Fassung lässt sich gerade nicht lesen. Bitte versuche es gleich noch einmal.');
  }
}

/** Reads and draws the list of the open work. False when a later call or another work has overtaken it. */
async function readList(): Promise<boolean> {
  const id = activeWorkId();
  const isCurrent = loading.begin(id);
  const list = await loadSnapshots(id).catch(error => console.error('[Tintenkate] Versionen konnten nicht geladen werden:', error));
  if (!isCurrent(activeWorkId())) return false;
  workId = id;
  versions = list ?? [];
  if (list) renderSnapshotsList();
  else fill(listBox, el('div', { class: 'tk-empty' }, '❌ Deine Fassungen lassen sich gerade nicht lesen. Es wurde nichts verändert.'));
  return true;
}

/** Brings an open dialog up to date, with this version chosen if it is there and else the newest. */
async function refresh(id?: string, withoutOne?: string) {
  if (dialog.hidden || !(await readList()) || dialog.hidden) return;
  if (!dialog.contains(document.activeElement)) createButton.focus();
  void selectSnapshot((versions.find(each => each.id === id) ?? versions[0])?.id, withoutOne);
}

async function deleteVersion({ id }: VersionEntry) {
  const owner = workId;
  if (!(await nativeConfirm('Diesen Schnappschuss wirklich aus dem Archiv löschen?'))) return;
  try {
    await removeVersion(owner, id);
  } catch (error) {
    console.error('[Tintenkate] Version konnte nicht gespeichert werden:', error);
    return nativeAlert('❌ Die Fassung konnte nicht gelöscht werden: Der Speicher hat die Änderung nicht angenommen.');
  }
  await refresh(selected?.id, 'Keine Fassungen vorhanden.');
}

async function restoreSelected() {
  if (!selected) return;
  const { id } = selected;
  if (!(await restoreVersion(workId, selected))) return refresh(id);
  closeModal(dialog);
  // The sheet that had the keyboard before is gone.
  focusHome();
}

export async function createNewSnapshot(title?: string, chapter?: string) {
  const id = await takeVersion(title, chapter);
  if (id) await refresh(id);
}

export async function openVersionsModal() {
  if (!(await readList())) return;
  // The comparison of a novel is not kept in memory behind a closed dialog.
  openModal(dialog, { onClose: () => choose(undefined, chooseOne) });
  void selectSnapshot(versions[0]?.id);
}

createButton.addEventListener('click', () => void window.createNewSnapshot?.());
restoreButton.addEventListener('click', () => void busy(restoreButton, null, restoreSelected));
window.addEventListener('tintenkate:work-changed', ({ detail }) => {
  if (detail.workId !== workId) void refresh();
});
