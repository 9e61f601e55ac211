/** Puts the caret at the start or the end of the text that the sheet holds, and brings that place into view. */
export function goToEdge(edge: 'start' | 'end') {
  window.showTintenkateWritingView?.({ focus: false });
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
  paper.scrollIntoView({ behavior: 'smooth', block: edge });
}
