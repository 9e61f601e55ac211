import { Mark } from 'prosemirror-model';
import { liveEditor } from '../../core/editor/published';
import { byId } from '../../lib/ui/dom';

type Listener = () => void;

const listeners: Listener[] = [];
let waiting = false;
let forced = false;
let last: ReturnType<typeof caretPlace> = null;

/**
 * Calls back when the author has moved to another place or the format there has changed, at most once a frame. Typing on in
 * the same format calls nobody.
 */
export function watchSelection(listener: Listener) {
  if (!listeners.length) {
    document.addEventListener('selectionchange', () => schedule(false));
    // A key like Ctrl+B changes the format without moving anything.
    for (const event of ['input', 'keyup', 'focusin']) byId('pagesStack')?.addEventListener(event, () => schedule(false));
  }
  listeners.push(listener);
  checkSelection();
}

/** Calls everybody in the next frame, whether anything seems to have changed or not. */
export function checkSelection() {
  schedule(true);
}

function schedule(force: boolean) {
  forced ||= force;
  if (waiting) return;
  waiting = true;
  requestAnimationFrame(() => {
    const place = caretPlace();
    const same = !forced && !!place && !!last && isSame(place, last);
    waiting = false;
    forced = false;
    last = place;
    if (!same) for (const listener of listeners) listener();
  });
}

/** Where the caret of the live sheet stands and what is typed there; null for a selection. */
function caretPlace() {
  const state = liveEditor()?.state;
  if (!state?.selection.empty) return null;
  const { $from } = state.selection;
  return { node: getSelection()?.anchorNode, block: $from.parent, marks: state.storedMarks ?? $from.marks() };
}

function isSame(one: NonNullable<typeof last>, other: NonNullable<typeof last>): boolean {
  return one.node === other.node && one.block.hasMarkup(other.block.type, other.block.attrs) && Mark.sameSet(one.marks, other.marks);
}
