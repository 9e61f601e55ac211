import { showPosition } from '../../chapters/published';
import { asUndoStep, holdSheet, liveEditor } from '../../core/editor/published';
import { frontBlock, type ManuscriptCore, type ManuscriptModel, replacedTitlePages } from '../../core/model/published';
import { dbGet, dbSet, readStrict } from '../../lib/store/indexed-store';
import { activeWorkId } from '../../lib/store/key-value';
import { workKeys } from '../../lib/store/stored-keys';
import { reasonOf } from '../../lib/text';
import { busy } from '../../lib/ui/busy';
import { byId } from '../../lib/ui/dom';
import { closeModal, openModal } from '../../lib/ui/modal';
import { nativeAlert } from '../../lib/ui/native-box';
import { openTitle, untitled } from '../../works/published';
import { frontNode } from '../front-nodes';
import { type FrontMatter, frontMatterHtml, hasBlankPage, isStoredWhole, readTitlePages, unnamedAuthor } from './front-matter-pages';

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
    dialog.addEventListener('click', event => isBusy() && event.stopImmediatePropagation(), true);
    confirmButton().addEventListener('click', () => busy(confirmButton(), null, () => insertAndReport(dialog)));
  }
  field('Title').value = openTitle();
  const present = readTitlePages(window.ManuscriptCore?.syncFromEditor()?.blocks ?? []);
  for (const [name, text] of Object.entries(present ?? {})) field(name[0]!.toUpperCase() + name.slice(1)).value = text;
  openModal(dialog, { onKey: event => event.key === 'Escape' && isBusy() && event.preventDefault() });
}

function readForm(): FrontMatter {
  const text = (name: string) => field(name).value.trim();
  return {
    title: text('Title') || untitled,
    subtitle: text('Subtitle'),
    author: text('Author') || unnamedAuthor,
    year: text('Year') || '2026',
    publisher: text('Publisher') || 'Selbstverlag',
    isbn: text('Isbn'),
    disclaimer: text('Disclaimer'),
    dedication: text('Dedication'),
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
  const view = liveEditor()?.view;
  if (view) showPosition(view, 1, { block: 'center' });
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

  const html = frontMatterHtml({ ...pages, blankPage: hasBlankPage(before.blocks) });
  const kept = without(before.blocks, replacedTitlePages(before.blocks, frontBlock));
  if (window.TintenkateChapterMode?.isActive()) {
    await insertIntoModel(core, html, before.workId, kept.length);
    progress.isPersisted = true;
    await mountFirstSection(core);
  } else {
    insertIntoSheet(html);
    if (!(await saveLocal())) {
      throw new Error('Die Titelei ist im Editor sichtbar, konnte aber nicht gespeichert werden. Bitte die App nicht schließen.');
    }
    progress.isPersisted = true;
  }

  const stored = (await dbGet(workKeys.manuscript.key(workId))) as Partial<ManuscriptModel> | null;
  if (!Array.isArray(stored?.blocks) || !isStoredWhole(stored.blocks, kept, pages.title)) {
    throw new Error('Die gespeicherte Titelei konnte nicht sicher bestätigt werden. Die Vor-Titelei-Sicherung ist vorhanden.');
  }
}

const without = <T>(items: readonly T[], places: ReadonlySet<number>) => items.filter((_, index) => !places.has(index));

/** The copy always holds the book before its first title pages. True when it was written now. */
async function keepFirstCopy(model: ManuscriptModel): Promise<boolean> {
  const key = workKeys.beforeFrontMatter.key(model.workId);
  const failure = 'Sicherheitskopie konnte nicht geschrieben werden. Die Titelei wurde nicht eingefügt.';
  const earlier = await readStrict(key).catch(cause => Promise.reject(new Error(failure, { cause })));
  if (earlier != null) return false;
  if (!(await dbSet(key, { ...model, reason: 'pre-titelei-backup', backedUpAt: Date.now() }))) throw new Error(failure);
  return true;
}

/** In chapter mode the sheet holds a section from somewhere in the book, which must not get the pages. */
async function insertIntoModel(core: ManuscriptCore, html: string, workId: string, kept: number) {
  const { originalBlocks, insertedBlocks } = core.prependFrontMatterHtml(html, workId);
  if (originalBlocks !== kept || core.getState()?.blocks.length !== originalBlocks + insertedBlocks) {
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

function insertIntoSheet(html: string) {
  const editor = liveEditor();
  if (!editor) throw new Error('Schreibeditor ist nicht bereit. Das Manuskript wurde nicht verändert.');
  const { content } = editor._parseHtml(html);
  if (!content.size) throw new Error('Titelei konnte nicht vorbereitet werden.');
  const { doc, tr } = editor.state;
  const replaced = replacedTitlePages(doc.children, frontNode);
  doc.forEach((node, position, index) => {
    if (replaced.has(index)) tr.delete(tr.mapping.map(position), tr.mapping.map(position + node.nodeSize));
  });
  const keptSize = tr.doc.content.size;
  asUndoStep(() => editor.view.dispatch(tr.insert(0, content)));
  if (editor.state.doc.content.size < keptSize + content.size) throw new Error('Titelei-Einfügung wurde nicht vollständig übernommen.');
}
