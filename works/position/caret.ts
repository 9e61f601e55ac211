import { caretToKeep, goBelowHeading, liveEditor, scrollWindowBy } from '../../core/editor/published';
import { isWelcomeTitle, openWork } from '../library/library';
import { type Place, placeOf, spotOf } from './place';

/** Start and size of every paragraph in the live sheet. */
function paragraphs() {
  const found: { start: number; size: number }[] = [];
  liveEditor()?.state.doc.descendants((node, position) => {
    if (node.isTextblock) found.push({ start: position + 1, size: node.content.size });
    return !node.isTextblock;
  });
  return found;
}

const sizes = (all: ReturnType<typeof paragraphs>) => all.map(({ size }) => size);

/** Where the caret stands in the live sheet; null without one. */
export function caretPlace(): Place | null {
  const state = liveEditor()?.state;
  if (!state) return null;
  const from = caretToKeep(state);
  const all = paragraphs();
  const index = Math.max(
    0,
    all.findLastIndex(({ start }) => start <= from),
  );
  return placeOf(sizes(all), { index, offset: Math.min(from - (all[index]?.start ?? 0), all[index]?.size ?? 0) });
}

/** Takes the caret out of a chapter title, to the text below. The author's first words in the welcome text don't run into ours. */
export const leaveTitle = () => goBelowHeading({ apart: isWelcomeTitle(openWork()?.title) });

/** Puts the caret of the live sheet there, in the middle of the window. */
export function putCaret(place: Place, behavior?: ScrollBehavior) {
  const live = liveEditor();
  if (!live || !window.EditorKit) return;
  const all = paragraphs();
  const { index, offset } = spotOf(sizes(all), place);
  const { doc, tr } = live.state;
  live.view.dispatch(tr.setSelection(window.EditorKit.Selection.near(doc.resolve((all[index]?.start ?? 0) + offset))));
  // Right before a chapter title stands who was led there and has not written yet.
  const { parent, parentOffset } = live.state.selection.$head;
  if (!parentOffset && parent.content.size && parent.attrs.level <= 3) leaveTitle();
  const { top, bottom } = live.view.coordsAtPos(live.state.selection.head);
  scrollWindowBy((top + bottom - innerHeight) / 2, behavior);
}
