import { showPosition } from '../../chapters/published';
import { asUndoStep, type EditorView, type Mark, type SheetNode } from '../../core/editor/published';
import { commentsOn, runsText } from '../../core/model/published';
import { reasonOf } from '../../lib/text';
import { el } from '../../lib/ui/dom';
import { nativeAlert } from '../../lib/ui/native-box';
import { connectedEditor } from '../desk/sheet-text';

// An anchor is a mark in the text that carries its comment's id. It may consist of several pieces.

function piecesOf(doc: SheetNode, id: string) {
  const pieces: { from: number; to: number; mark: Mark }[] = [];
  doc.descendants((node, from) => {
    const mark = node.marks.find(({ type, attrs }) => type.name === 'commentLink' && attrs.id === id);
    if (mark) pieces.push({ from, to: from + node.nodeSize, mark });
  });
  return pieces;
}

const anchor = '#pagesStack mark.manuscript-comment-mark[data-comment-id]';
const marksOf = (id: string) => document.querySelectorAll(`#pagesStack mark[data-comment-id="${CSS.escape(id)}"]`);

/** The ids that the anchors in the sheet carry. */
export const anchoredIds = () => new Set([...document.querySelectorAll<HTMLElement>(anchor)].map(mark => mark.dataset.commentId!));

/** The comments in whose passages an element of the sheet lies, the shortest passage first: a longer one can be clicked beside it. */
export function commentsAround(element: Element): string[] {
  const lengths = new Map<string, number>();
  let mark = element.closest<HTMLElement>(anchor);
  for (; mark; mark = mark.parentElement!.closest<HTMLElement>(anchor)) {
    const id = mark.dataset.commentId!;
    lengths.set(
      id,
      [...marksOf(id)].reduce((length, piece) => length + piece.textContent!.length, 0),
    );
  }
  return [...lengths.keys()].sort((a, b) => lengths.get(a)! - lengths.get(b)!);
}

/** Anchors a comment in the live sheet, as one undo step. Throws with a sentence for the author. */
export function anchorInEditor(view: EditorView, from: number, to: number, id: string) {
  try {
    const tr = view.state.tr.addMark(from, to, view.state.schema.marks.commentLink!.create({ id }));
    // The author writes on behind the passage. Left selected, it would give way to her next letter.
    tr.setSelection(window.EditorKit!.TextSelection.near(tr.doc.resolve(to), -1));
    asUndoStep(() => view.dispatch(tr));
  } catch (error) {
    throw new Error(`Kommentar konnte nicht im Text verankert werden: ${reasonOf(error)}`);
  }
}

/** The same in a sheet without editor. */
export function anchorInPlainSheet(range: Range, id: string) {
  const holder = range.commonAncestorContainer;
  try {
    if (holder instanceof Element && holder.matches('.page-editor')) throw new RangeError('Ganze Absätze');
    range.surroundContents(el('mark', { class: 'manuscript-comment-mark', 'data-comment-id': id }));
  } catch {
    throw new Error('Diese Auswahl umfasst mehrere Absätze. Bitte einen einzelnen Abschnitt markieren.');
  }
}

/** Takes an anchor out of the whole book, also of sections that are not in the sheet, and has that saved. */
export function removeCommentMarkFromManuscript(id: string) {
  const view = connectedEditor();
  if (view) {
    // An undo would bring back an anchor that has no comment and so could never be removed again.
    const { tr } = view.state;
    for (const { from, to, mark } of piecesOf(tr.doc, id)) tr.removeMark(from, to, mark);
    if (tr.docChanged) view.dispatch(tr.setMeta('addToHistory', false));
  } else {
    for (const mark of marksOf(id)) mark.replaceWith(...mark.childNodes);
  }
  window.ManuscriptCore?.removeCommentAnchorId(id);
  void window.saveLocal?.();
}

function placeInBook(id: string) {
  for (const block of window.ManuscriptCore?.syncFromEditor()?.blocks ?? []) {
    const index = block.runs?.findIndex(run => commentsOn(run.marks).includes(id)) ?? -1;
    if (index >= 0) return { blockId: block.id, from: runsText(block.runs!.slice(0, index)).length };
  }
  return null;
}

/** Puts the caret where an anchor begins, in chapter mode after opening its section. */
export async function jumpToCommentInManuscript(id: string, page: number) {
  const view = connectedEditor();
  const [first] = view ? piecesOf(view.state.doc, id) : [];
  if (view && first) return showPosition(view, first.from, { block: 'center' });
  if (view) {
    const place = placeInBook(id);
    // Anywhere else in the book the author would only lose her place.
    if (!place) return nativeAlert('Diese Textstelle steht nicht mehr im Buch. Der Kommentar bleibt in der Liste, bis du ihn löschst.');
    if (await window.showPassage?.(place)) return;
    return nativeAlert('Die markierte Textstelle liegt möglicherweise in einem anderen Kapitel. Bitte zunächst das Gesamtbuch öffnen.');
  }
  const papers = window.papers?.() ?? [];
  (marksOf(id)[0] ?? papers[page - 1] ?? papers[0])?.scrollIntoView({ behavior: 'smooth', block: 'center' });
}
