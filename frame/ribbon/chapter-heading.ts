import type { Selection } from 'prosemirror-state';
import { asUndoStep, chapterLevel, liveEditor } from '../../core/editor/published';
import { renderBlocks } from '../../core/model/published';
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
    const { state } = liveEditor()!;
    const level = `h${chapterLevel(state, state.selection.from, 1)}` as const;
    const isHeading = () => formatAtSelection(liveEditor()!.state).block === level;
    if (!asUndoStep(() => window.EditorBridge?.applyBlockFormatPm(level)) && !isHeading()) {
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
  const blocks = window.ManuscriptCore?.getState()?.blocks ?? [];
  const first = blocks.findIndex(block => block.id === key);
  if (first < 0) throw new Error('Aktuelles Kapitel wurde nicht gefunden.');
  const { selection } = liveEditor()!.state;
  if (!(await mode.leave())) return false;

  const editor = liveEditor();
  const kit = window.EditorKit;
  if (!editor || !kit) throw new Error('Die Textauswahl konnte im Gesamtbuch nicht zugeordnet werden.');
  const book = editor.state.doc;
  const place = (position: number) => book.resolve(Math.min(position, book.content.size));
  const before = first && editor._parseHtml(renderBlocks(blocks.slice(0, first))).content.size;
  // A list that runs across the section's border is not closed and opened there.
  const shift = place(before).depth ? before - 2 : before;
  const found = kit.TextSelection.between(place(shift + selection.from), place(shift + selection.to));
  if (textAround(found) !== textAround(kit.TextSelection.between(selection.$from, selection.$to))) {
    throw new Error('Die Textauswahl hat sich beim Wechsel verändert. Bitte erneut markieren.');
  }
  editor.view.dispatch(editor.state.tr.setSelection(found));
  editor.view.focus();
  return true;
}

/** The whole text of the blocks that a selection touches: they are what becomes a heading. */
function textAround({ $from, $to }: Selection): string {
  return $from.doc.textBetween($from.start(), $to.end(), '\n');
}
