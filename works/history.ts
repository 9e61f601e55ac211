import { liveEditor } from '../core/editor/published';
import { saveChange } from '../frame/published';
import { Debounce } from '../lib/async/clock';
import { publish } from '../lib/publish';
import { activeWorkId } from '../lib/store/key-value';
import { byId } from '../lib/ui/dom';
import { shortcutOf } from '../lib/ui/shortcuts';
import { type HistorySnapshot, HistorySnapshots } from './history-snapshots';
import { session } from './session';

// The live sheet has a history of its own, which is simply asked. What is kept here serves a sheet without editor.

const steps = new HistorySnapshots();
const soon = new Debounce(captureHistorySnapshot);
let isApplying = false;

function undo(): boolean | undefined {
  return go('undo');
}

function redo(): boolean | undefined {
  return go('redo');
}

function go(direction: 'undo' | 'redo'): boolean | undefined {
  const editor = liveEditor();
  // An editor takes steps on a read-only sheet too, and while works are being switched they would be lost.
  if (!session.mayCapture()) return editor ? false : undefined;
  if (editor) {
    const done = editor.commands[direction]();
    updateUndoRedoButtons();
    return done;
  }
  steps.keepOnly(activeWorkId());
  // What was written since the last step has to come back with "redo".
  if (direction === 'undo' && !steps.canRedo) captureHistorySnapshot();
  const step = steps[direction]();
  if (step) apply(step);
  return undefined;
}

function captureHistorySnapshot() {
  if (liveEditor() || isApplying || !session.mayCapture()) return;
  const pages = window.serializePages?.();
  if (!pages?.length) return;
  const editor = window.currentEd?.() ?? null;
  const snapshot = {
    workId: activeWorkId(),
    pages,
    editorIndex: editor ? Math.max(0, window.editors?.().indexOf(editor) ?? 0) : 0,
    caret: editor ? (window.getCaretOffset?.(editor) ?? 0) : 0,
    scroll: scrollY,
  };
  steps.add(snapshot, window.isLongManuscript?.() ? 8 : 20);
  updateUndoRedoButtons();
}

function apply({ pages, editorIndex, caret, scroll }: HistorySnapshot) {
  const stack = byId('pagesStack');
  if (!stack) return;
  isApplying = true;
  const toScroll = () => scrollTo({ top: scroll, behavior: 'instant' });
  try {
    stack.replaceChildren();
    for (const page of pages) window.pageTemplate?.(page);
    window.reattachContinuousPageChrome?.();
    session.rebuilt();
    const editors = window.editors?.() ?? [];
    const editor = editors[editorIndex] ?? editors[0];
    window.setActive?.(editor);
    window.setCaretEnd?.(editor);
    if (editor) window.restoreCaretOffset?.(editor, caret);
    toScroll();
    void saveChange();
    window.scanChapters?.();
  } finally {
    // What follows the rebuilding by itself is no step of the author.
    setTimeout(() => {
      isApplying = false;
      updateUndoRedoButtons();
      toScroll();
    }, 30);
  }
}

/** Dims a button whose step does not exist. It stays usable, so that the focus never jumps. */
function updateUndoRedoButtons() {
  const commands = liveEditor()?.commands;
  const possible = commands ? [commands.canUndo(), commands.canRedo()] : [steps.canUndo, steps.canRedo];
  for (const [index, id] of ['undoBtn', 'redoBtn'].entries()) {
    const button = byId(id);
    if (button) button.style.opacity = possible[index] ? '1' : '0.4';
  }
}

function onKey(event: KeyboardEvent) {
  const shortcut = shortcutOf(event);
  if (shortcut !== 'undo' && shortcut !== 'redo') return;
  const focused = document.activeElement;
  if (event.defaultPrevented || !focused?.closest('.page-editor')) return;
  // Inside the live sheet its own keys decide, also when there is nothing to undo.
  if (liveEditor()?.view.dom.contains(focused)) return;
  event.preventDefault();
  go(shortcut);
}

export function installHistory() {
  publish({
    undo,
    redo,
    captureHistorySnapshot,
    updateUndoRedoButtons,
    scheduleHistorySnapshot(delay = 1800) {
      if (!liveEditor() && !isApplying) soon.start(delay);
    },
  });
  for (const [id, step] of [
    ['undoBtn', undo],
    ['redoBtn', redo],
  ] as const) {
    const button = byId(id);
    button?.addEventListener('mousedown', event => event.preventDefault());
    button?.addEventListener('click', () => step());
  }
  document.addEventListener('keydown', onKey);
  updateUndoRedoButtons();
}
