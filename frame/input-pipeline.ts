/** Listens to what the author does in an editor element of the sheet. */
export function wireEditor(editor: HTMLElement) {
  editor.addEventListener('focus', () => window.setActive?.(editor));
}
