import { asUndoStep, liveEditor } from '../../core/editor/published';
import { formatAtSelection } from './sheet-format';

let busy = false;

/** Makes the selected paragraphs a chapter heading, in the whole book also from chapter mode. Their text stays as it is. */
export async function makeChapterHeading() {
  if (busy) return;
  if (!liveEditor()) {
    console.warn('[Tintenkate] Kapitelüberschriften bitte im aktiven Schreibblatt formatieren.');
    return;
  }
  busy = true;
  try {
    // A heading divides the book anew, which one mounted chapter cannot.
    if (window.TintenkateChapterMode?.isActive() && !(await selectInWholeBook())) return;
    const isHeading = () => formatAtSelection(liveEditor()!.state).block === 'h1';
    if (!asUndoStep(() => window.EditorBridge?.applyBlockFormatPm('h1')) && !isHeading()) {
      throw new Error('Überschriftenformat konnte nicht angewendet werden.');
    }
    setTimeout(() => {
      window.scanChapters?.();
      window.TintenkateChapterMode?.refresh();
    }, 1100);
  } catch (error) {
    console.warn('[Tintenkate] Kapitelüberschrift:', error);
    window.customAlert?.('Kapitelüberschrift', (error as Error).message || 'Bitte Text erneut markieren.');
  } finally {
    busy = false;
  }
}

/** Leaves chapter mode and selects the same text in the whole book. False when the author stays in chapter mode. */
async function selectInWholeBook(): Promise<boolean> {
  const mode = window.TintenkateChapterMode!;
  const key = mode.activeKey();
  const index = window.ManuscriptCore?.listChapters().findIndex(chapter => chapter.key === key) ?? -1;
  if (index < 0) throw new Error('Aktuelles Kapitel wurde nicht gefunden.');
  const { doc, selection } = liveEditor()!.state;
  const { from, to } = selection;
  const text = doc.textBetween(from, to, '\n');
  if (!(await mode.leave())) return false;

  const editor = liveEditor();
  const range = editor && window.EditorBridge?.findChapterRanges(editor)[index];
  const kit = window.EditorKit;
  if (!editor || !range || !kit) throw new Error('Die Textauswahl konnte im Gesamtbuch nicht zugeordnet werden.');
  const start = range.from + from;
  const end = range.from + to;
  const book = editor.state.doc;
  if (end > Math.min(range.to, book.content.size) || book.textBetween(start, end, '\n') !== text) {
    throw new Error('Die Textauswahl hat sich beim Wechsel verändert. Bitte erneut markieren.');
  }
  editor.view.dispatch(editor.state.tr.setSelection(kit.TextSelection.create(book, start, end)));
  editor.view.focus();
  return true;
}
