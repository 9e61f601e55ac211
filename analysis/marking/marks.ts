import { measureSheetPages } from '../../chapters/published';
import { type DiagnosticItem, type DiagnosticKind, liveEditor } from '../../core/editor/published';

/** The elements that the sheet draws for each check. */
export const markSelectors = { repetition: 'mark.rep-inline-mark', spelling: 'mark.spell-inline-mark' } as const;

/** Either kind of mark. */
export const anyMark = Object.values(markSelectors).join();

/** One marked passage. It takes several elements where its formatting changes or a mark of the other kind begins. */
export type Occurrence = [HTMLElement, ...HTMLElement[]];

const FLASH_COLOUR = '#ff9988';

/** Whether two texts are the same word, whatever their case. */
export const isSameWord = (a: string, b: string) => a.trim().toLowerCase() === b.trim().toLowerCase();

/** The whole passage that a mark was drawn for, as the text had it then. */
export const wordOf = (mark: HTMLElement) => mark.dataset.diagnosticWord ?? mark.textContent.trim();

/** Replaces the marks of one kind. Without a live editor nothing is marked. */
export function drawMarks(kind: DiagnosticKind, items: readonly DiagnosticItem[], roots?: readonly Element[]) {
  // Drawing puts the caret where the editor believes it to be, and the browser tells it of a move only a moment later.
  window.EditorBridge?.syncSelectionFromDOM();
  window.EditorBridge?.setDiagnosticHighlights(kind, items, roots);
}

/** The elements that were drawn for a word, in the order of the text. */
export function marksOf(kind: DiagnosticKind, word: string): HTMLElement[] {
  const marks = [...(liveEditor()?.view.dom.querySelectorAll<HTMLElement>(markSelectors[kind]) ?? [])];
  return marks.filter(mark => isSameWord(wordOf(mark), word));
}

/** The marked passages that still read as this word, in the order of the text. */
export function occurrencesOf(kind: DiagnosticKind, word: string): Occurrence[] {
  const passages: Occurrence[] = [];
  for (const mark of marksOf(kind, word)) {
    const last = passages.at(-1);
    if (last && last[0].dataset.diagnosticFrom === mark.dataset.diagnosticFrom) last.push(mark);
    else passages.push([mark]);
  }
  return passages.filter(pieces => isSameWord(pieces.map(piece => piece.textContent).join(''), word));
}

/** The topmost mark of either kind at a point of the window. */
export function findInlineMarkAt(x: number, y: number): Element | null {
  return document.elementsFromPoint(x, y).find(element => element.matches(anyMark)) ?? null;
}

/** Makes a function that tells a mark's page as the sheet's page lines count it. */
export function pageNumbers(): (mark: Element) => string {
  const pageAt = measureSheetPages();
  return mark => {
    if (pageAt) return String(pageAt(mark.getBoundingClientRect().top));
    const paper = mark.closest<HTMLElement>('.paper');
    // A very long sheet and the zen view have pages, but no lines between them.
    return !paper || paper.offsetHeight > 2 * paper.offsetWidth ? '?' : (paper.dataset.page ?? '1');
  };
}

/** Scrolls a mark to the middle of the window. */
export function scrollToMark(mark: Element) {
  window.showTintenkateWritingView?.({ focus: false });
  window.TintenkateLargeBookStage2?.suspend();
  mark.scrollIntoView({ block: 'center', behavior: 'smooth' });
}

/** Resolves when a smooth scroll has come to rest. There is no event for one that had nowhere to go. */
export async function scrollEnded() {
  await new Promise(resolve => setTimeout(resolve, 100));
  for (let stillFrames = 0, last = scrollY; stillFrames < 3; last = scrollY) {
    await new Promise(requestAnimationFrame);
    stillFrames = scrollY === last ? stillFrames + 1 : 0;
  }
}

/** Scrolls to the nth marked occurrence of a word, from 1, lets it flash and answers its mark. Null when there is none. */
export function showOccurrence(kind: DiagnosticKind, number: number, word: string): HTMLElement | null {
  const pieces = occurrencesOf(kind, word)[number - 1];
  if (!pieces) return null;
  scrollToMark(pieces[0]);
  // An animation, because the editor takes a changed `style` attribute for an edit and draws the element anew.
  const lit = { backgroundColor: FLASH_COLOUR, color: 'var(--tk-mark-ink)' };
  for (const piece of pieces)
    piece.animate(
      [0.2, 0.8].map(offset => ({ ...lit, offset })),
      1500,
    );
  return pieces[0];
}
