import type { EditorView } from '../../core/editor/published';
import { Debounce } from '../../lib/async/clock';
import { oncePerFrame } from '../../lib/async/once-per-frame';
import { readText, writeText } from '../../lib/store/key-value';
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
  const stored = readText(KEY);
  active = stored.state === 'found' && stored.value === 'true';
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
  const scroller = scrollingParent(view.dom);
  const { top, bottom } = scroller?.getBoundingClientRect() ?? { top: 0, bottom: innerHeight };
  if (bottom <= top) return;
  const stripBottom = document.querySelector('.document-strip')?.getBoundingClientRect().bottom || 130;
  const difference = (caret.top + caret.bottom) / 2 - typewriterLine(top, bottom, stripBottom);
  if (Math.abs(difference) < DEAD_ZONE) return;
  (scroller ?? window).scrollBy({ top: difference, behavior: 'instant' });
}

/** The height at which the written line belongs: a little above the middle of what the bars leave free. */
export function typewriterLine(top: number, bottom: number, stripBottom: number): number {
  const safeTop = Math.min(bottom - 45, Math.max(top + 20, stripBottom + 10));
  return safeTop + (bottom - safeTop) * 0.48;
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

function scrollingParent(element: HTMLElement): HTMLElement | null {
  for (let parent = element.parentElement; parent && parent !== document.body; parent = parent.parentElement) {
    const scrolls = /auto|scroll/.test(getComputedStyle(parent).overflowY);
    if (scrolls && parent.scrollHeight > parent.clientHeight + 3) return parent;
  }
  return null;
}
