/**
 * What follows a change of the text by a tool: it is saved and counted at once, the library hears of it, and a sheet without editor
 * keeps it as a step. Resolves with true only after the store has confirmed the text. Who adds or moves headings calls `scanChapters`
 * too.
 */
export function saveChange(): Promise<boolean> {
  const saved = window.saveLocal?.() ?? Promise.resolve(false);
  window.stats?.();
  window.captureHistorySnapshot?.();
  window.syncCurrentEditorToActiveWork?.();
  return saved;
}
