import type { EditorView, Mark, Schema, SheetNode } from '../core/editor/published';
import { Pace } from '../lib/async/pause';
import type { Hit } from './search-text';

/**
 * Replaces all places in one step of the undo history, and in the text's order. It throws, and changes nothing, when the text
 * was changed meanwhile.
 */
export async function replacePlaces(view: EditorView, places: readonly Hit[], replacement: string) {
  const { doc } = view.state;
  const blocks: SheetNode[] = [];
  const pace = new Pace();
  let next = 0;
  let start = -1;
  let end = 0;
  for (const block of doc.children) {
    const inside: Hit[] = [];
    for (; places[next] && places[next]!.from < end + block.nodeSize; next++) inside.push(places[next]!);
    if (inside.length && start < 0) start = end;
    if (start >= 0) blocks.push(replaceInBlock(block, end + 1, inside, replacement));
    end += block.nodeSize;
    if (next === places.length) break;
    await pace.next();
  }
  if (view.isDestroyed || view.state.doc !== doc) throw new Error('Manuskript während des Ersetzens geändert.');
  const { closeHistory, Selection } = window.EditorKit!;
  const tr = view.state.tr;
  const caret = tr.selection.head;
  // All blocks at once: a step for each of thousands of places would make the undo wait for seconds.
  tr.replaceWith(start, end, blocks);
  const before = places.filter(place => place.to <= caret);
  const shift = before.reduce((sum, { from, to }) => sum + replacement.length - (to - from), 0);
  tr.setSelection(Selection.near(tr.doc.resolve(Math.min(caret + shift, tr.doc.content.size))));
  view.dispatch(closeHistory(tr));
}

/** The new text takes the formatting that the old one had at its start. */
function replaceInBlock(block: SheetNode, start: number, places: readonly Hit[], replacement: string): SheetNode {
  const { Fragment, Slice } = window.EditorKit!;
  // From the end, so that the places before stay right.
  return places.toReversed().reduce((changed, { from, to }) => {
    const marks = changed.resolve(from - start).nodeAfter?.marks ?? [];
    const text = replacement ? Fragment.from(written(block.type.schema, replacement, marks)) : Fragment.empty;
    return changed.replace(from - start, to - start, new Slice(text, 0, 0));
  }, block);
}

/** A decorative initial stays one letter, whatever the word becomes. */
function written(schema: Schema, text: string, marks: readonly Mark[]): SheetNode[] {
  const plain = marks.filter(mark => mark.type.name !== 'dropCap');
  if (plain.length === marks.length) return [schema.text(text, marks)];
  const [initial = '', ...rest] = text;
  return [schema.text(initial, marks), ...(rest.length ? [schema.text(rest.join(''), plain)] : [])];
}
