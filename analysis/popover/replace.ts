import { followPlace, showPosition } from '../../chapters/published';
import { asUndoStep, type DiagnosticKind, type EditorView, holdSheet, liveEditor } from '../../core/editor/published';
import { saveChange } from '../../frame/published';
import { drawMarks, markSelectors, marksOf, wordOf } from '../marking/marks';

/** The new word with its first letter in the case of the old word's. */
export function inCaseOf(oldWord: string, newWord: string): string {
  const [first = ''] = oldWord.trim();
  const initial = newWord.slice(0, 1);
  return (first && first === first.toUpperCase() ? initial.toUpperCase() : initial.toLowerCase()) + newWord.slice(1);
}

function commit(replace: () => boolean | undefined, checkAgainAfter: number): boolean {
  if (!asUndoStep(replace)) return false;
  liveEditor()?.view.focus();
  void saveChange();
  setTimeout(() => window.runAllWatchers?.(), checkAgainAfter);
  return true;
}

/** Puts the text, exactly as given, in place of a mark. Nothing happens when the passage has changed since it was marked. */
export function replaceSpecificSpellMark(mark: HTMLElement, text: string) {
  commit(() => window.EditorBridge?.replaceDiagnosticMark(mark, text), 250);
}

/** The same for a synonym, which begins with a capital exactly when the marked word does. */
export function replaceSpecificMark(mark: HTMLElement, newWord: string) {
  replaceSpecificSpellMark(mark, inCaseOf(wordOf(mark), newWord));
}

/** Replaces the first occurrence in the sheet and shows it, because the author has not pointed at it. */
export function replaceWordInDocument(oldWord: string, newWord: string) {
  const view = liveEditor()?.view;
  if (!view) return;
  const before = view.state.doc;
  if (!commit(() => window.EditorBridge?.replaceDiagnosticWord(oldWord, newWord), 300)) return;
  const changed = before.content.findDiffStart(view.state.doc.content);
  if (changed !== null) showPosition(view, changed, { block: 'center' });
}

/** The mark of a word at a position of the sheet. It is drawn if need be. */
export function markAt(view: EditorView, position: number, kind: DiagnosticKind, word: string): HTMLElement | undefined {
  const covers = (piece: HTMLElement) => {
    const from = view.posAtDOM(piece, 0);
    return from <= position && position < from + piece.textContent.length;
  };
  const find = () => marksOf(kind, word).find(covers);
  const drawn = find();
  if (drawn) return drawn;
  // A check has run meanwhile and no longer marks the word, but it may well still stand there.
  drawMarks(kind, [{ word }], [view.nodeDOM(view.state.doc.resolve(position).before(1)) as Element]);
  return find();
}

/**
 * Finds a mark again later. The editor reuses its elements when it draws, so the same element may by then stand for another passage:
 * the position counts first. Null when the place holds something else now or is no longer known.
 */
function holdMark(view: EditorView, mark: HTMLElement, kind: DiagnosticKind): () => HTMLElement | null {
  const { doc } = view.state;
  const position = view.posAtDOM(mark, 0);
  const word = wordOf(mark);
  return () => {
    const now = followPlace(position, doc, view.state.doc);
    return now === null ? null : (markAt(view, now, kind, word) ?? null);
  };
}

export interface Replacer {
  /** Makes another occurrence the one that will be replaced. */
  aim(mark: HTMLElement): void;
  replace(text: string): void;
}

/**
 * Call when a popover opens. It replaces the occurrence that the popover was opened from or has led to, or without one the word's first;
 * it does nothing once that occurrence has been edited, or another work or section is on the sheet.
 */
export function replacerFor(kind: DiagnosticKind, word: string, anchor?: HTMLElement | null): Replacer {
  const view = liveEditor()?.view;
  const isSameSheet = holdSheet();
  const section = window.TintenkateChapterMode?.activeKey();
  let targetMark: ReturnType<typeof holdMark> | undefined;
  const aim = (mark: HTMLElement) => {
    if (view?.dom.contains(mark) && mark.matches(markSelectors[kind])) targetMark = holdMark(view, mark, kind);
  };
  if (anchor) aim(anchor);
  const replace = (text: string) => {
    if (!isSameSheet() || window.TintenkateChapterMode?.activeKey() !== section) return;
    if (!targetMark) return replaceWordInDocument(word, text);
    const mark = targetMark();
    if (!mark) return;
    if (kind === 'repetition') replaceSpecificMark(mark, text);
    else replaceSpecificSpellMark(mark, text);
  };
  return { aim, replace };
}
