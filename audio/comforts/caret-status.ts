import type { EditorState, SheetNode } from '../../core/editor/published';
import { germanNumber } from '../../lib/text';

const LONGEST_TITLE = 55;

const chapterTitle = (block: SheetNode) =>
  block.type.name === 'heading' && (block.attrs.level ?? 1) <= 3 ? block.textContent.trim() || 'Kapitel' : null;

function chapterAt(doc: SheetNode, index: number): string | null {
  for (let at = index; at >= 0; at--) {
    const title = chapterTitle(doc.child(at));
    if (title) return title;
  }
  return null;
}

/**
 * Gives the function that words where the caret stands; `wordCounter` is the text of the document strip's counter. It looks for
 * the chapter only when the caret has moved to another block, so every sheet needs a function of its own. `opening` names what
 * stands before the sheet's first heading.
 */
export function caretStatus(opening = 'Auftakt / Prolog'): (state: EditorState, wordCounter: string) => string {
  let block = -1;
  let chapter = '';
  let wasHeading = false;

  return ({ doc, selection }, wordCounter) => {
    const { $from, from, to } = selection;
    const index = Math.min($from.index(0), doc.childCount - 1);
    const isHeading = !!chapterTitle(doc.child(index));
    if (index !== block || isHeading || wasHeading) chapter = chapterAt(doc, index) ?? opening;
    block = index;
    wasHeading = isHeading;

    const lines = ($from.parent.isTextblock ? $from.parent.textBetween(0, $from.parentOffset) : '').split('\n');
    return [
      `Kapitel: ${chapter.replace(/\s+/g, ' ').slice(0, LONGEST_TITLE)}`,
      `Wörter: ${/\d[\d.,]*/.exec(wordCounter)?.[0] ?? '–'}`,
      `Absatz: ${index + 1}`,
      `Zeile: ${lines.length}`,
      `Spalte: ${lines.at(-1)!.length + 1}`,
      ...(to > from ? [`Auswahl: ${germanNumber(to - from)} Zeichen`] : []),
    ].join(' · ');
  };
}
