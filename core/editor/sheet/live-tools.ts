import type { EditorFacade } from '../published';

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

/** Runs a change of the live sheet as an undo step of its own, apart from what is typed right before and after it. */
export function asUndoStep<T>(change: () => T): T {
  closeUndoStep();
  try {
    return change();
  } finally {
    closeUndoStep();
  }
}
