import { asUndoStep, type EditorFacade, liveEditor, titleReached } from '../../core/editor/published';
import { saveChange } from '../../frame/published';
import { publish } from '../../lib/publish';
import { byId, el } from '../../lib/ui/dom';
import { closeModal } from '../../lib/ui/modal';
import { type ContentsChoice, openContentsDialog } from './dialog';
import { findTable, headingsIn, newTableId, placeBefore, placeOfContents, tableParagraphs } from './table';

const choice: ContentsChoice = { level: 3, placement: 'start' };

/** Offers a table of contents: as paragraphs of the manuscript, or with page numbers before the set book. */
export function installContents() {
  publish({
    TintenkateTOC: {
      open,
      headings() {
        const editor = liveEditor();
        return editor ? headingsIn(editor.state.doc, choice.level) : [];
      },
      insert: () => write('insert'),
      update: () => write('update'),
    },
  });
  if (byId('tkTocRibbonBtn')) return;
  const title = 'Kapitelüberschriften erkennen und ein Inhaltsverzeichnis einfügen oder aktualisieren';
  const entry = { type: 'button', id: 'tkTocRibbonBtn', class: 'layout-btn insert-btn', title, onclick: open };
  (byId('chapterHeadingBtn') ?? byId('openTiteleiModalBtn'))?.after(
    el('button', entry, el('i', { 'aria-hidden': 'true' }, '📑'), ' Inhaltsverzeichnis erstellen …'),
  );
}

/** The editor, when it holds more than one section of the book. */
const wholeBook = (): EditorFacade | null => (window.TintenkateChapterMode?.isActive() ? null : liveEditor());

const openWholeBook = 'Bitte zuerst die Gesamtbuchansicht im Schreibblatt öffnen.';
const tell = (message: string) => void window.customAlert?.('Inhaltsverzeichnis', message, '📑', 'EINFÜGEN');

function open() {
  openContentsDialog(wholeBook()?.state.doc ?? null, choice, {
    insert: () => write('insert'),
    update: () => write('update'),
    showWithPages,
  });
}

function write(deed: 'insert' | 'update') {
  const editor = wholeBook();
  if (!editor) return tell(openWholeBook);
  const { doc, selection, tr } = editor.state;
  const headings = headingsIn(doc, choice.level);
  if (!headings.length) return tell('Keine formatierten Überschriften 1–3 gefunden.');
  const table = findTable(doc);
  if (deed === 'update' && !table) return tell('Noch kein eingefügtes Inhaltsverzeichnis gefunden.');
  if (deed === 'insert' && table) return tell('Ein Inhaltsverzeichnis ist bereits vorhanden. Verwende „Aktualisieren“.');

  const paragraphs = tableParagraphs(doc, headings, table?.id ?? newTableId());
  if (table) tr.replaceWith(table.from, table.to, paragraphs);
  else if (choice.placement === 'cursor') tr.insert(placeBefore(doc, titleReached(editor.state) ?? selection.from), paragraphs);
  else {
    const place = doc.resolve(placeOfContents(doc));
    const pageBreak = doc.type.schema.node('pageBreak');
    const isPageBegun = !/^(pageBreak|blankPage)$/.test(place.nodeBefore?.type.name ?? 'pageBreak');
    tr.insert(place.pos, [...(isPageBegun ? [pageBreak] : []), ...paragraphs, pageBreak]);
  }
  closeModal(byId('tkTocModal'));
  editor.view.focus();
  asUndoStep(() => editor.view.dispatch(tr.scrollIntoView()));
  if (!table) switchAutomaticTable(false);
  void saveChange();
}

function switchAutomaticTable(tocEnabled: boolean) {
  window.TintenkateBookMatter?.load();
  window.TintenkateBookMatter?.save({ tocEnabled });
}

function showWithPages() {
  const editor = wholeBook();
  if (!editor) return tell(openWholeBook);
  if (findTable(editor.state.doc)) {
    return tell(
      'Im Schreibblatt steht bereits ein Inhaltsverzeichnis. Entferne es zuerst, bevor du ein separates Verzeichnis mit Seitenzahlen in der Buchvorschau erzeugst.',
    );
  }
  switchAutomaticTable(true);
  closeModal(byId('tkTocModal'));
  const pageView = byId('menuViewPages');
  if (pageView) pageView.click();
  else tell('Inhaltsverzeichnis aktiviert. Öffne die Buch-Seitenansicht, um es mit Seitenzahlen zu sehen.');
}
