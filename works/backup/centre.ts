import { RequestGuard } from '../../lib/async/request-guard';
import { activeWorkId } from '../../lib/store/key-value';
import { counted, inWords, reasonOf } from '../../lib/text';
import { busy } from '../../lib/ui/busy';
import { byId, el, fill, isShown, show } from '../../lib/ui/dom';
import { downloadFile } from '../../lib/ui/download';
import { openModal } from '../../lib/ui/modal';
import { nativeAlert, nativeConfirm } from '../../lib/ui/native-box';
import { type Choice, tabs } from '../../lib/ui/tabs';
import { findWork, openName } from '../library/library';
import { syncEntry } from '../library/open-entry';
import type { BackupTab, ProjectBundle } from '../published';
import { buildFullBackupBundle } from './bundle';
import { isProject } from './bundle-check';
import { missingText, projectFile, projectName, readProjectFile, wordsInPages } from './bundle-file';
import { applyRestoreDirect } from './restore';
import { germanTime, keepInVault, projectIn, readVault, type VaultEntry, watchVault } from './vault';

const dialog = () => byId('backupSyncModal');
const button = (id: string) => byId<HTMLButtonElement>(id);

let shownTab: Choice<BackupTab> | undefined;

export function openBackupSyncDirect(tab: BackupTab = 'export') {
  const centre = dialog();
  if (!centre) return;
  window.closeAllMenus?.();
  const info = byId('backupCurrentWorkInfo');
  if (info) info.textContent = `Aktives Werk: „${openName()}“`;
  shownTab?.choose(tab);
  openModal(centre, { focus: centre.querySelector<HTMLElement>('.backup-tab.active') });
}

/** Gives the author the whole project as a file. */
async function triggerBackupDownload() {
  await busy(button('btnDownloadFullBackup'), '⏳ Erstelle Backup …', async () => {
    try {
      const name = openName();
      const bundle = await buildFullBackupBundle();
      if (!(await downloadFile(`${projectName(name)}_Backup.tintenkate`, await projectFile(bundle)))) return;
      await nativeAlert(missingText(bundle) || `✓ Vollständiges Backup für „${name}“ erfolgreich gesichert!`);
    } catch (error) {
      await nativeAlert(`Fehler beim Backup: ${reasonOf(error)}`);
    }
  });
}

/** The project that was read last. It stays until another one is read, also when the dialog is closed. */
let pending: ProjectBundle | null = null;
const reading = new RequestGuard();

async function readBackupFileDirect(file: File | null | undefined) {
  if (!file) return;
  const isLatest = reading.begin();
  let project: unknown;
  try {
    project = await readProjectFile(file);
  } catch (error) {
    await nativeAlert(`Fehler beim Lesen der Datei: ${reasonOf(error)}`);
    return;
  }
  if (!isLatest()) return;
  if (!isProject(project)) {
    await nativeAlert('Ungültiges Backup-Format. Bitte wähle eine echte .tintenkate-Datei.');
    return;
  }
  pending = project;
  const lines = byId('backupPreviewLines');
  if (lines) fill(lines, ...previewOf(project));
  show(byId('backupPreviewBox'));
}

/** When a project file was written; empty where it does not say so. */
function timeOfFile({ exportedAt }: ProjectBundle): string {
  const time = new Date(exportedAt);
  return Number.isNaN(time.getTime()) ? '' : germanTime(time);
}

function previewOf(project: ProjectBundle): HTMLElement[] {
  const { work, data } = project;
  const count = (list: unknown) => (Array.isArray(list) ? list.length : 0);
  const line = (sign: string, label: string, text: string) => el('p', {}, `${sign} `, el('b', {}, label), ` ${text}`);
  const contents = [
    inWords(wordsInPages(data.pages)),
    counted(count(data.codex?.chars), 'Figur', 'Figuren'),
    counted(count(data.codex?.worldEntities), 'Schauplatz', 'Schauplätze'),
    counted(count(data.timeline), 'Timeline-Event', 'Timeline-Events'),
    counted(count(data.research), 'Notiz', 'Notizen'),
  ];
  return [
    line('📖', 'Titel:', `„${work.title}“ (${work.genre || 'Belletristik'})`),
    line('🕒', 'Gesichert am:', timeOfFile(project) || 'unbekannt'),
    line('📊', 'Enthält:', contents.join(' · ')),
  ];
}

async function restorePending(asNewWork: boolean) {
  if (!pending) return;
  const project = pending;
  // The file may have been read while another work was open.
  const question = `Möchtest du „${openName()}“ wirklich mit dem Backup von „${project.work.title}“ überschreiben?`;
  const saved = timeOfFile(project);
  const compared = againstPresent(`Im Backup${saved && ` vom ${saved}`}`, wordsInPages(project.data.pages));
  if (asNewWork || (await nativeConfirm(question + compared))) await applyRestoreDirect(project, asNewWork);
}

/** What the author has and what she would have instead: she may have taken an older text than she thinks. */
function againstPresent(name: string, words: number): string {
  syncEntry();
  const present = inWords(findWork(activeWorkId())?.wordCount ?? 0);
  return `\n\nJetzt: ${present}\n${name}: ${inWords(words)}\n\nDer jetzige Stand kommt vorher in den Auto-Backup-Tresor.`;
}

async function keepNow() {
  try {
    const missing = await keepInVault();
    await renderAutoVaultList();
    await nativeAlert(missing || '✓ Sicherung im Tresor abgelegt!');
  } catch (error) {
    await nativeAlert(`Die Sicherung wurde nicht abgelegt: ${reasonOf(error)}`);
  }
}

/** Lists the copies of the active work. */
async function renderAutoVaultList() {
  const list = byId('autoBackupVaultList')!;
  try {
    const entries = await readVault();
    const empty = el('p', { class: 'tk-empty' }, 'Noch keine automatischen Tresor-Sicherungen vorhanden.');
    fill(list, ...(entries.length ? entries.map(vaultRow) : [empty]));
  } catch (error) {
    fill(list, el('p', { class: 'tk-note is-bad' }, `Der Tresor ist gerade nicht lesbar: ${reasonOf(error)}`));
  }
}

const wordsOf = ({ words, bundle }: VaultEntry) => words ?? (bundle && wordsInPages(bundle.data?.pages));

function vaultRow(entry: VaultEntry): HTMLElement {
  const words = wordsOf(entry);
  return el(
    'div',
    { class: 'tk-row' },
    el(
      'div',
      { class: 'tk-grow' },
      '🕒 ',
      el('b', {}, entry.timeStr),
      el(
        'small',
        {},
        `${words === undefined ? 'Manuskript' : inWords(words)} gesichert${entry.replaced ? ' vor dem Wiederherstellen' : ''}`,
      ),
    ),
    el('button', { type: 'button', onclick: () => void restoreFromVault(entry) }, '↺ Einspielen'),
  );
}

async function restoreFromVault(entry: VaultEntry) {
  const question = `Möchtest du die Tresor-Sicherung vom ${entry.timeStr} wiederherstellen?`;
  const words = wordsOf(entry);
  if (!(await nativeConfirm(question + (words === undefined ? '' : againstPresent('In der Sicherung', words))))) return;
  try {
    const project = await projectIn(entry);
    if (!isProject(project)) throw new Error('Sie ist beschädigt.');
    await applyRestoreDirect(project);
  } catch (error) {
    await nativeAlert(`Die Sicherung kann nicht gelesen werden: ${reasonOf(error)}`);
  }
}

function watchDropzone(zone: HTMLElement) {
  const mark = (on: boolean) => (event: DragEvent) => {
    event.preventDefault();
    zone.classList.toggle('drag-over', on);
  };
  zone.addEventListener('dragover', mark(true));
  zone.addEventListener('dragleave', mark(false));
  zone.addEventListener('drop', event => {
    mark(false)(event);
    void readBackupFileDirect(event.dataTransfer?.files[0]);
  });
}

const actions: [id: string, act: () => unknown][] = [
  ['btnDownloadFullBackup', triggerBackupDownload],
  ['backupRestoreDropzone', () => byId('backupFileInput')?.click()],
  ['btnConfirmRestoreNew', () => restorePending(true)],
  ['btnConfirmRestoreOverwrite', () => restorePending(false)],
  ['btnCreateAutoBackupNow', () => busy(button('btnCreateAutoBackupNow'), null, keepNow)],
];

export function installBackupCentre() {
  window.openBackupSyncDirect = openBackupSyncDirect;
  window.buildFullBackupBundle = () => buildFullBackupBundle();
  window.missingInProject = missingText;
  window.applyRestoreDirect = applyRestoreDirect;
  const centre = dialog()!;
  shownTab = tabs<BackupTab>(centre.querySelector('.backup-tab')!.parentElement!, {
    attribute: 'data-backuptab',
    panel: tab => centre.querySelector(`[data-backuppanel="${tab}"]`),
    onChoose: tab => tab === 'vault' && renderAutoVaultList(),
  });
  for (const [id, act] of actions) byId(id)?.addEventListener('click', () => isShown(centre) && act());
  const input = byId<HTMLInputElement>('backupFileInput');
  input?.addEventListener('change', () => {
    const file = input.files?.[0];
    input.value = '';
    void readBackupFileDirect(file);
  });
  const zone = byId('backupRestoreDropzone');
  if (zone) watchDropzone(zone);
  watchVault();
}
