import { activeWorkId, removeKey } from '../../lib/store/key-value';
import { allWorkKeys, studioKeys } from '../../lib/store/stored-keys';
import { escapeXml } from '../../lib/text';
import { busy, markDone } from '../../lib/ui/busy';
import { openCard } from '../../lib/ui/card';
import { byId, el } from '../../lib/ui/dom';
import { closeModal, openModal } from '../../lib/ui/modal';
import { dropCover } from '../covers/covers';
import { changeWork, findWork, loadAllWorks, saveAllWorks } from '../library/library';
import { syncEntry } from '../library/open-entry';
import { removeRecords } from '../library/records';
import { initFirstWorkIfEmpty } from '../opening/welcome-work';
import { beginBook } from '../position/position';
import type { WorkRecord } from '../published';
import { session } from '../session';
import { getWorkStatusInfo } from './figures';

const kicker = 'BIBLIOTHEK';
const sameId = (id: unknown) => (work: WorkRecord) => String(work.id) === String(id);

/** Runs a change of the library; one that the store refuses has changed nothing, and the author is told. */
function inLibrary(change: () => void): boolean {
  try {
    change();
    return true;
  } catch (error) {
    console.error('[Tintenkate] Bibliothek nicht gespeichert:', error);
    const message =
      'Die Änderung wurde nicht gespeichert, weil der Speicher sie nicht angenommen hat. Deine Bibliothek ist, wie sie war. ' +
      'Der Speicher-Doktor zeigt, was Platz braucht.';
    void window.customAlert?.('Bibliothek nicht gespeichert', message, '⚠️', kicker);
    return false;
  }
}

export function toggleStatus(id: string) {
  inLibrary(() =>
    changeWork(id, work => {
      work.status = getWorkStatusInfo(work.status).next;
    }),
  );
}

// A new work.

const newWorkDialog = () => byId('newWorkModal');
const fieldText = (id: string) => byId<HTMLInputElement>(id)?.value.trim() ?? '';

/** Opens the dialog for a new work. Genre and goal keep what they held the last time. */
export function openCreateWorkModal() {
  const dialog = newWorkDialog();
  const title = byId<HTMLInputElement>('newWorkTitleInput');
  if (!dialog || !title) return;
  title.value = '';
  openModal(dialog, { focus: title });
}

function newWork(now = Date.now()): WorkRecord {
  const title = fieldText('newWorkTitleInput') || 'Neuer Roman';
  const random = Array.from(crypto.getRandomValues(new Uint8Array(6)), byte => (byte % 36).toString(36)).join('');
  return {
    id: `work_${now}_${random}`,
    title,
    genre: fieldText('newWorkGenreInput') || 'Belletristik',
    goal: Number(fieldText('newWorkGoalInput')) || 50000,
    coverImage: null,
    createdAt: now,
    updatedAt: now,
    pages: [`<h2>--- ${escapeXml(title)} ---</h2><p><br></p>`],
    pageSize: 'a5',
    orientation: 'portrait',
    status: 'draft',
  };
}

/** Makes a work of what stands in the dialog, and opens it. One at a time: a double click makes one book. */
export async function handleConfirmCreateWork() {
  await busy(byId<HTMLButtonElement>('confirmNewWorkBtn'), null, async () => {
    syncEntry();
    const work = newWork();
    if (!inLibrary(() => saveAllWorks([work, ...loadAllWorks()]))) return;
    closeModal(newWorkDialog());
    // The focus is back on the button that opened the dialog; a second Enter would open it again.
    if (document.activeElement instanceof HTMLElement) document.activeElement.blur();
    await window.openWorkById?.(work.id);
  });
}

// Another title.

/** Asks for a title. Resolves with it, trimmed, or with null when the author left it. */
function openRenameWorkModal(currentTitle: string): Promise<string | null> {
  return new Promise(resolve => {
    let title: string | null = null;
    const input = el('input', { id: 'renameWorkTitleInput', type: 'text', maxlength: 160, autocomplete: 'off', 'aria-label': 'Titel' });
    input.value = currentTitle;
    const close = openCard({
      kicker,
      title: 'Werk umbenennen',
      content: [el('p', { class: 'tk-message' }, 'Gib deinem Werk einen neuen Titel.'), input],
      actions: [
        el('button', { type: 'button', id: 'renameWorkCancelBtn', 'data-close': true }, 'Abbrechen'),
        el('button', { type: 'submit', id: 'renameWorkConfirmBtn', class: 'tk-primary' }, '✓ Übernehmen'),
      ],
      onSubmit() {
        title = input.value.trim();
        close();
      },
      onClose: () => resolve(title),
      isProposal: true,
    });
  });
}

export async function renameWork(id: string) {
  const work = findWork(id);
  if (!work) return;
  const title = await openRenameWorkModal(work.title ?? '');
  const now = findWork(id);
  if (!title || !now || now.title === title) return;
  inLibrary(() =>
    changeWork(id, work => {
      work.title = title;
      work.updatedAt = Date.now();
    }),
  );
}

// Taking a work away.

const leaving = allWorkKeys.filter(line => line.deleted);

/** What belongs to a work and to nothing else. Its manuscript stays: the storage doctor can bring it back. */
async function removeDataOf({ id, coverImage }: WorkRecord) {
  await removeRecords(id, leaving);
  await dropCover(coverImage);
}

async function mayDelete({ title }: WorkRecord) {
  const question = `Möchtest du „${title}“ wirklich unwiderruflich aus deiner Bibliothek löschen?`;
  return window.customConfirm?.('Werk löschen', question, '🗑️ Unwiderruflich löschen', 'Abbrechen', true, kicker);
}

/** Deletes a work when the author confirms it, and opens another one if it was the open one. */
export async function deleteWork(id: string) {
  const asked = findWork(id);
  if (!asked || !(await mayDelete(asked))) return;
  // Under the lock no save and no timer brings the deleted work back.
  const lock = await session.acquire('delete');
  let next: WorkRecord | undefined;
  try {
    const work = findWork(id);
    if (!work) return;
    const remaining = loadAllWorks().filter(each => !sameId(id)(each));
    const wasOpen = activeWorkId() === String(id);
    // First the library: when the store refuses that, the work still has everything.
    if (remaining.length && !inLibrary(() => saveAllWorks(remaining))) return;
    await removeDataOf(work);
    // Its text stands in the sheet but belongs to no work any more.
    if (wasOpen) session.mounted(String(id), false);
    if (remaining.length) {
      if (wasOpen) next = remaining[0];
    } else {
      removeKey(studioKeys.works.name);
      removeKey(studioKeys.activeWork.name);
      await initFirstWorkIfEmpty(lock, String(id));
      beginBook();
    }
    window.renderWorksList?.();
  } finally {
    lock.release();
  }
  if (next) await window.openWorkById?.(next.id, true);
}

/** Saves the open work from its menu. Another one has nothing that is not saved. */
export async function saveFromMenu(id: string, entry: HTMLElement) {
  if (activeWorkId() === String(id)) {
    // The library shows the new time at once, which closes the menu; the toolbar says that it is done.
    await window.smartSave?.();
    return;
  }
  markDone(entry, '✓', 900);
}
