import type { EditorFacade } from '../published';
import { listenToUndo } from './undo-listener';

/** The live sheet, or null. Ask at every use: it lasts only until the next mount. */
export const liveEditor = (): EditorFacade | null => window.EditorBridge?.getEditor() ?? null;

/** For tools that wait for something: the result tells whether the sheet is still the one that the author has chosen a place on. */
export function holdSheet(): () => boolean {
  const editor = liveEditor();
  const workId = window.TintenkateSession?.workId;
  return () => {
    const session = window.TintenkateSession;
    return liveEditor() === editor && session?.workId === workId && session?.mayCapture() !== false;
  };
}

function closeUndoStep() {
  const view = liveEditor()?.view;
  if (view && window.EditorKit) view.dispatch(window.EditorKit.closeHistory(view.state.tr));
}

/**
 * Runs a change of the live sheet as an undo step of its own, apart from what is typed right before and after it. `onTurn` hears whenever
 * the author takes it back (false) or does it again (true), also after she has been in other chapters and books.
 */
export function asUndoStep<T>(change: () => T, onTurn?: (isDone: boolean) => void): T {
  closeUndoStep();
  const before = liveEditor()?.state.doc;
  try {
    return change();
  } finally {
    const view = liveEditor()?.view;
    if (onTurn && view && view.state.doc !== before) view.dispatch(listenToUndo(view.state.tr, onTurn));
    closeUndoStep();
  }
}
