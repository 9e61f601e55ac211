import { Mark } from 'prosemirror-model';
import { liveEditor } from '../../core/editor/published';
import { Debounce } from '../../lib/async/clock';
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
    // These two come after the frame of a typed letter, which must not be followed by another for nothing.
    const look = new Debounce(() => isAsBefore(caretPlace()) || schedule(false));
    document.addEventListener('selectionchange', () => look.start(0));
    // A key like Ctrl+B changes the format without moving anything.
    byId('pagesStack')?.addEventListener('keyup', () => look.start(0));
    for (const event of ['input', 'focusin']) byId('pagesStack')?.addEventListener(event, () => schedule(false));
    // Zen mode draws the text larger, and tells when it has ended.
    window.addEventListener('resize', checkSelection);
  }
  listeners.push(listener);
  checkSelection();
}

/** The element whose look is that of the text at this place: an initial has a font and a size of its own. */
export function elementAround(node: Node): Element {
  const element = node instanceof Element ? node : node.parentElement!;
  return element.closest('.drop-cap')?.parentElement ?? element;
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
    const same = !forced && isAsBefore(place);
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

function isAsBefore(place: typeof last): boolean {
  if (!place || !last) return false;
  return place.node === last.node && place.block.hasMarkup(last.block.type, last.block.attrs) && Mark.sameSet(place.marks, last.marks);
}
