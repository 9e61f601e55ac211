type Edge = 'start' | 'end';

/** In chapter mode the section at this edge of the book, unless it is in the sheet already. */
function sectionToOpen(edge: Edge): string | undefined {
  const mode = window.TintenkateChapterMode;
  if (!mode?.isActive()) return undefined;
  // What was written since the last save may have divided the book anew.
  window.ManuscriptCore?.syncFromEditor();
  const key = mode.chapters().at(edge === 'start' ? 0 : -1)?.key;
  return key === mode.activeKey() ? undefined : key;
}

/** Puts the caret at the start or the end of the book, and brings that place into view. */
export async function goToEdge(edge: Edge) {
  window.showTintenkateWritingView?.({ focus: false });
  const section = sectionToOpen(edge);
  if (section && !(await window.TintenkateChapterMode!.enter(section))) return;
  const papers = window.papers?.() ?? [...document.querySelectorAll<HTMLElement>('#pagesStack .paper')];
  const paper = edge === 'start' ? papers[0] : papers.at(-1);
  if (!paper) return;
  const editor = paper.querySelector<HTMLElement>('.page-editor');
  if (window.EditorBridge?.getEditor()) window.EditorBridge.focus(edge);
  else if (editor && edge === 'end') window.setCaretEnd?.(editor);
  else if (editor) {
    editor.focus({ preventScroll: true });
    window.getSelection()?.collapse(editor, 0);
  }
  const view = window.EditorBridge?.getEditor()?.view;
  // The editor knows how much room the caret needs above the chapter banner.
  if (view && edge === 'end') view.dispatch(view.state.tr.scrollIntoView());
  else paper.scrollIntoView({ behavior: section ? 'instant' : 'smooth', block: edge });
}
