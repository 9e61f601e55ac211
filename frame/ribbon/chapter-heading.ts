import { asUndoStep, chapterLevel, liveEditor } from '../../core/editor/published';
import { formatAtSelection } from './sheet-format';

/** Makes the selected paragraphs a chapter heading. Their text stays as it is. */
export function makeChapterHeading() {
  const editor = liveEditor();
  if (!editor) {
    console.warn('[Tintenkate] Kapitelüberschriften bitte im aktiven Schreibblatt formatieren.');
    return;
  }
  try {
    const { state } = editor;
    const level = `h${chapterLevel(state, 1)}` as const;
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
  }
}
