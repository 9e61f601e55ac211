import { type EditorView, scrollWindowBy } from '../../core/editor/published';
import { Debounce } from '../../lib/async/clock';
import { oncePerFrame } from '../../lib/async/once-per-frame';
import { textOr, writeText } from '../../lib/store/key-value';
import { studioKeys } from '../../lib/store/stored-keys';
import { setStatusPill } from './status-pill';

const KEY = studioKeys.typewriter.name;
/** Closer to its place than this the line stays where it is. */
const DEAD_ZONE = 18;
const FAR_AWAY = 20_000;

let active = false;
let pointerHeld = false;
const schedule = oncePerFrame(centerActiveLine);
const afterSelection = new Debounce(centerActiveLine);

/** Keeps the line that is being written at one height in the window, while the author wants that. */
export function installTypewriter() {
  active = textOr(KEY, '') === 'true';
  setStatusPill('typewriterStatusPill', active);
  // A selection that is being drawn must not move under the pointer.
  addEventListener('pointerdown', () => (pointerHeld = true), true);
  for (const type of ['pointerup', 'pointercancel', 'blur']) addEventListener(type, () => (pointerHeld = false), true);
  document.addEventListener('selectionchange', () => {
    if (active && !pointerHeld) afterSelection.start(50);
  });
  document.addEventListener('input', event => {
    if (active && (event.target as Element).closest?.('.page-editor')) schedule();
  });
}

export function toggleTypewriter() {
  active = !active;
  writeText(KEY, String(active));
  setStatusPill('typewriterStatusPill', active);
  if (active) schedule();
}

function centerActiveLine() {
  if (!active || document.body.classList.contains('page-preview-mode')) return;
  const view = window.EditorBridge?.getEditor()?.view;
  if (!view?.hasFocus() || !view.state.selection.empty) return;
  const caret = caretBox(view);
  if (!caret) return;
  const bars = document.querySelector('.document-strip')?.getBoundingClientRect().bottom || 130;
  const free = Math.min(innerHeight - 45, bars + 10);
  // A little above the middle of what the bars leave free.
  const difference = (caret.top + caret.bottom) / 2 - (free + (innerHeight - free) * 0.48);
  if (Math.abs(difference) >= DEAD_ZONE) scrollWindowBy(difference, 'instant');
}

function caretBox(view: EditorView): { top: number; bottom: number } | null {
  try {
    const { top, bottom } = view.coordsAtPos(view.state.selection.head);
    const near = top >= -FAR_AWAY && top <= innerHeight + FAR_AWAY && Number.isFinite(bottom);
    return near ? { top, bottom } : null;
  } catch {
    // The caret stands where nothing is drawn at the moment.
    return null;
  }
}
