import { type EditorView, markAsShown, scrollWindowBy } from '../core/editor/published';

interface How {
  /** The end of what is to be selected; without it only the caret is placed. */
  to?: number;
  /** Where in the window the place comes to stand. */
  block: 'start' | 'center';
  /** False leaves the keyboard where it is. */
  focus?: boolean;
  behavior?: ScrollBehavior;
}

/** Puts the caret at a place of the text, or selects from there, and scrolls to it. */
export function showPosition(view: EditorView, from: number, { to = from, block, focus = true, behavior = 'smooth' }: How) {
  window.showTintenkateWritingView?.({ focus: false });
  window.TintenkateLargeBookStage2?.suspend();
  const { doc, tr } = view.state;
  const place = (position: number) => doc.resolve(Math.min(position, doc.content.size));
  view.dispatch(tr.setSelection(window.EditorKit!.TextSelection.between(place(from), place(to))));
  markAsShown(view.state.selection);
  if (focus) view.focus();
  const bars = document.querySelector('.document-strip')?.getBoundingClientRect().bottom ?? 0;
  const wanted = block === 'start' ? bars + 24 : (bars + innerHeight) / 2;
  scrollWindowBy(view.coordsAtPos(view.state.selection.from).top - wanted, behavior);
}
