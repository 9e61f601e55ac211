import { followPlace, showPosition } from '../../chapters/published';
import { asUndoStep, type EditorView } from '../../core/editor/published';
import { Debounce } from '../../lib/async/clock';
import { el } from '../../lib/ui/dom';
import { textBefore } from '../../lib/ui/text-place';
import { type BlockMap, connectedEditor, plainTextNodes, textBlockMaps } from '../desk/sheet-text';
import { fillerPattern, type OccurrenceContext, occContext, planStrike, removeWordFromText } from './fillers';

/** A filler word in the sheet. It holds only until the text changes, so collect anew after every wait. */
export interface FillerOccurrence {
  /** Where it begins in the document; a sheet without editor has none. */
  position?: number;
  context(): OccurrenceContext;
  /** Shows it to the author, changing no text. */
  mark(): void;
  /** Takes it out of the text, in one undo step. */
  strike(): void;
}

const MARK_LIFE = 20_000;

function inEditor(view: EditorView, block: BlockMap, start: number, end: number): FillerOccurrence {
  const context = () => occContext(block.text, start, end);
  return {
    position: block.start + start,
    context,
    mark: () => showPosition(view, block.start + start, { to: block.start + end, block: 'center' }),
    strike() {
      const { from, to, letter, capital } = planStrike(block.text, start, end, context().sentenceStart);
      const next = block.start + to;
      asUndoStep(() => {
        const { tr, doc, schema } = view.state;
        if (letter) tr.replaceWith(next, next + letter.length, schema.text(capital, doc.nodeAt(next)?.marks));
        view.dispatch(tr.delete(block.start + from, next));
      });
    },
  };
}

function inPlainSheet(node: Text, start: number, end: number): FillerOccurrence {
  const context = () => {
    const block = node.parentElement?.closest('p,li,blockquote,h1,h2,h3,h4,h5,h6,div');
    if (!block || block.matches('.page-editor')) return occContext(node.data, start, end);
    const lead = textBefore(block, node, 0);
    return occContext(block.textContent, lead + start, lead + end);
  };
  return {
    context,
    mark() {
      const range = new Range();
      range.setStart(node, start);
      range.setEnd(node, end);
      const mark = el('mark', { class: 'style-jump-mark' });
      range.surroundContents(mark);
      mark.scrollIntoView({ behavior: 'smooth', block: 'center' });
      markRemoval.start(MARK_LIFE);
    },
    strike() {
      node.data = removeWordFromText(node.data, start, end, context().sentenceStart);
    },
  };
}

/** Every occurrence of an entry of the filler list in the sheet, in order. */
export function collectFillerOccurrences(word: string): FillerOccurrence[] {
  const pattern = fillerPattern([word]);
  const found = (text: string, occurrence: (start: number, end: number) => FillerOccurrence) => {
    const occurrences: FillerOccurrence[] = [];
    for (let match = pattern.exec(text); match; match = pattern.exec(text)) occurrences.push(occurrence(match.index, pattern.lastIndex));
    return occurrences;
  };
  const view = connectedEditor();
  if (!view) return plainTextNodes().flatMap(node => found(node.data, (start, end) => inPlainSheet(node, start, end)));
  return textBlockMaps(view.state.doc).flatMap(block => found(block.text, (start, end) => inEditor(view, block, start, end)));
}

/** Holds an occurrence through changes of the text. The result gives its index as the text stands then, -1 when it is gone. */
export function holdFillerOccurrence(word: string, index: number, { position, context }: FillerOccurrence): () => number {
  const view = connectedEditor();
  const doc = view?.state.doc;
  const surroundings = JSON.stringify(context());
  return () => {
    const present = connectedEditor();
    const now = present?.state.doc;
    if (!doc || !now || position === undefined || now === doc) return index;
    // A section that was put back on the sheet has another editor, in which nothing is the same object.
    const occurrences = collectFillerOccurrences(word);
    if (present !== view) return occurrences.findIndex(({ context }) => JSON.stringify(context()) === surroundings);
    const place = followPlace(position, doc, now);
    return occurrences.findIndex(occurrence => occurrence.position === place);
  };
}

/** Takes away the marks that stand for a selection in a sheet without editor. An editor's elements are never touched. */
export function clearStyleMarks() {
  markRemoval.cancel();
  if (connectedEditor()) return;
  for (const mark of document.querySelectorAll('.page-editor mark.style-jump-mark')) {
    const parent = mark.parentNode!;
    mark.replaceWith(...mark.childNodes);
    parent.normalize();
  }
}
const markRemoval = new Debounce(clearStyleMarks);
