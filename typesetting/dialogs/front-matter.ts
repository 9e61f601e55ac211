import { asUndoStep, holdSheet, inBookQuotes, keepingPlace, liveEditor } from '../../core/editor/published';
import {
  isChapterHeading,
  type ManuscriptBlock,
  type ManuscriptCore,
  type ManuscriptModel,
  type RenewFrontMatter,
  renderBlocks,
} from '../../core/model/published';
import { dbGet, dbSet, readStrict } from '../../lib/store/indexed-store';
import { activeWorkId } from '../../lib/store/key-value';
import { workKeys } from '../../lib/store/stored-keys';
import { reasonOf } from '../../lib/text';
import { busy } from '../../lib/ui/busy';
import { byId } from '../../lib/ui/dom';
import { keepDraftWithWork, nameDraft, settleDraft } from '../../lib/ui/drafts';
import { closeModal, openModal } from '../../lib/ui/modal';
import { nativeAlert } from '../../lib/ui/native-box';
import { openTitle, untitled } from '../../works/published';
import { placeBehindTitlePages } from '../contents/table';
import { type FrontMatter, frontMatterHtml, isStoredWhole, ownPublisher, readTitlePages, unnamedAuthor } from './front-matter-pages';
import { renewTitlePages } from './renewed-pages';

const confirmButton = () => byId<HTMLButtonElement>('btnInsertTiteleiConfirm')!;
const field = (name: string) => byId<HTMLInputElement>(`titelei${name}Input`)!;

/** Opens the form that puts title pages, imprint and dedication before the manuscript, filled with what those there say. */
export function openFrontMatterDialog() {
  const dialog = byId('titeleiModal');
  if (!dialog) return;
  // While the manuscript is being changed the form stays over it, so that nobody writes in between.
  const isBusy = () => confirmButton().disabled;
  if (!dialog.dataset.wired) {
    dialog.dataset.wired = 'true';
    nameDraft(dialog, 'Angefangene Titelei');
    for (const name of ownFields) keepDraftWithWork(field(name));
    dialog.addEventListener('click', event => isBusy() && event.stopImmediatePropagation(), true);
    confirmButton().addEventListener('click', () => busy(confirmButton(), null, () => insertAndReport(dialog)));
  }
  field('Title').value = openTitle();
  const present = readTitlePages(window.ManuscriptCore?.syncFromEditor()?.blocks ?? []);
  for (const [name, text] of Object.entries(present ?? {})) field(name[0]!.toUpperCase() + name.slice(1)).value = text;
  settleDraft(dialog);
  openModal(dialog, { isForm: true, onKey: event => event.key === 'Escape' && isBusy() && event.preventDefault() });
}

/** No other book has these, while author, publisher and legal notice mostly stay the same. */
const ownFields = ['Subtitle', 'Year', 'Isbn', 'Dedication'];

function readForm(): FrontMatter {
  const text = (name: string) => field(name).value.trim();
  return {
    title: text('Title') || untitled,
    subtitle: inBookQuotes(text('Subtitle')),
    author: text('Author') || unnamedAuthor,
    year: text('Year') || '2026',
    publisher: text('Publisher') || ownPublisher,
    isbn: text('Isbn'),
    disclaimer: inBookQuotes(text('Disclaimer')),
    // It stands in quotation marks itself.
    dedication: inBookQuotes(text('Dedication').replaceAll('"', "'")),
  };
}

/** How far an insertion has come. Nothing is rolled back, so the author has to be told. */
interface Progress {
  isCopyWritten: boolean;
  isPersisted: boolean;
}

async function insertAndReport(dialog: HTMLElement) {
  const progress = { isCopyWritten: false, isPersisted: false };
  try {
    await insertFrontMatter(readForm(), progress);
  } catch (error) {
    console.error('[Tintenkate] Titelei/Impressum:', error);
    const advice = progress.isPersisted
      ? 'Die neue Fassung ist bereits gespeichert; bitte den Inhalt prüfen.'
      : 'Bitte vor einem Neustart den Manuskriptstand kontrollieren.';
    return nativeAlert(`⚠️ Titelei & Impressum: ${reasonOf(error)}\n${advice}`);
  }
  window.syncCurrentEditorToActiveWork?.();
  window.stats?.();
  closeModal(dialog);
  setTimeout(() => window.scanChapters?.());
  window.showTintenkateWritingView?.({ focus: false });
  // Focused by itself, its element would first put the caret at the start.
  liveEditor()?.view.focus();
  const copy = progress.isCopyWritten ? '\nEine Sicherheitskopie des vorherigen Manuskripts wurde angelegt.' : '';
  await nativeAlert(`✓ Titelei und Impressum wurden eingefügt und dauerhaft gespeichert.${copy}`);
}

/** Saves, keeps a copy, inserts, saves again and reads back what arrived. Rejects with a sentence for the author. */
async function insertFrontMatter(pages: FrontMatter, progress: Progress) {
  const { ManuscriptCore: core, saveLocal } = window;
  const workId = activeWorkId();
  const isSameSheet = holdSheet();
  const otherWork = 'Manuskriptquelle und aktives Werk stimmen nicht überein. Nichts wurde eingefügt.';
  if (!core || !saveLocal) {
    throw new Error('Die sichere Manuskriptverwaltung ist nicht vollständig geladen. Bitte die aktuellen Dateien installieren.');
  }
  if (!(await saveLocal())) throw new Error('Das vorhandene Manuskript konnte nicht gesichert werden. Keine Änderung durchgeführt.');
  const before = core.getState();
  if (!before?.blocks.length || before.workId !== workId) throw new Error(otherWork);
  progress.isCopyWritten = await keepFirstCopy(before);
  if (!isSameSheet()) throw new Error(otherWork);

  const html = frontMatterHtml(pages);
  const renewed = renewTitlePages(before.blocks, core.modelFromHtml(html), pages);
  const { front, end } = renewed;
  const chapterMode = window.TintenkateChapterMode;
  const section = chapterMode?.isActive() ? (chapterMode.mountedBlocks() ?? []) : null;
  const start = section ? before.blocks.indexOf(section[0]!) : 0;
  // A section from somewhere in the book must not get the pages, nor one that begins with its heading, which would stay before them.
  if (!section || (start === 0 && end <= section.length && !isChapterHeading(section[0]!))) {
    insertIntoSheet(front, before.blocks);
    if (!(await saveLocal())) {
      throw new Error('Die Titelei ist im Editor sichtbar, konnte aber nicht gespeichert werden. Bitte die App nicht schließen.');
    }
    progress.isPersisted = true;
  } else {
    await insertIntoModel(core, html, workId, () => renewed);
    progress.isPersisted = true;
    // A section behind the title pages stays as it is, with the author's place in it.
    if (start < end) await mountFirstSection(core);
    else chapterMode?.refresh();
  }

  const stored = (await dbGet(workKeys.manuscript.key(workId))) as Partial<ManuscriptModel> | null;
  if (!Array.isArray(stored?.blocks) || !isStoredWhole(stored.blocks, [...front, ...before.blocks.slice(end)])) {
    throw new Error('Die gespeicherte Titelei konnte nicht sicher bestätigt werden. Die Vor-Titelei-Sicherung ist vorhanden.');
  }
}

/** The copy always holds the book before its first title pages. True when it was written now. */
async function keepFirstCopy(model: ManuscriptModel): Promise<boolean> {
  const key = workKeys.beforeFrontMatter.key(model.workId);
  const failure = 'Sicherheitskopie konnte nicht geschrieben werden. Die Titelei wurde nicht eingefügt.';
  const earlier = await readStrict(key).catch(cause => Promise.reject(new Error(failure, { cause })));
  if (earlier != null) return false;
  if (!(await dbSet(key, { ...model, reason: 'pre-titelei-backup', backedUpAt: Date.now() }))) throw new Error(failure);
  return true;
}

async function insertIntoModel(core: ManuscriptCore, html: string, workId: string, renew: RenewFrontMatter) {
  const { originalBlocks, insertedBlocks } = core.prependFrontMatterHtml(html, workId, renew);
  if (core.getState()?.blocks.length !== originalBlocks + insertedBlocks) {
    throw new Error('Interne Prüfung des Manuskriptbestands fehlgeschlagen.');
  }
  if (!(await core.persistNow())) throw new Error('Die Titelei konnte nicht dauerhaft gespeichert werden.');
}

async function mountFirstSection(core: ManuscriptCore) {
  const first = core.listEditingSections()[0];
  if (!first || !(await window.TintenkateChapterMode?.enter(first.key, { skipSave: true }))) {
    throw new Error('Titelei gespeichert, aber die neue Editoransicht konnte nicht geöffnet werden. Bitte das Werk neu öffnen.');
  }
}

/** Puts the title pages before the text on the sheet. An author who is writing in them stays in her line. */
function insertIntoSheet(front: readonly ManuscriptBlock[], earlier: readonly ManuscriptBlock[]) {
  const editor = liveEditor();
  if (!editor) throw new Error('Schreibeditor ist nicht bereit. Das Manuskript wurde nicht verändert.');
  const now = editor._parseHtml(renderBlocks(front)).children;
  if (!now.length) throw new Error('Titelei konnte nicht vorbereitet werden.');
  const { doc, tr, selection } = editor.state;
  const end = placeBehindTitlePages(doc);
  tr.replaceWith(0, end, now);
  const caretBlock = earlier[selection.$from.index(0)];
  const line = front.findIndex(({ id }) => id === caretBlock?.id);
  if (selection.from < end && now[line]) {
    const start = now.slice(0, line).reduce((size, { nodeSize }) => size + nodeSize, 1);
    const place = start + Math.min(selection.$from.parentOffset, now[line].content.size);
    tr.setSelection(window.EditorKit!.Selection.near(tr.doc.resolve(place), -1));
  }
  keepingPlace(() => asUndoStep(() => editor.view.dispatch(tr)));
  if (editor.state.doc.content.size < tr.doc.content.size) throw new Error('Titelei-Einfügung wurde nicht vollständig übernommen.');
}
