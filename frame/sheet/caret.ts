import { textBefore, textPlaceAt } from '../../lib/ui/text-place';

/** Focuses an editor element without scrolling, with the caret at its end. */
export function setCaretEnd(editor: HTMLElement | null | undefined) {
  if (!editor) return;
  const live = window.EditorBridge?.getEditor();
  if (live?.view.dom === editor) {
    live.commands.focus('end');
    return;
  }
  editor.focus({ preventScroll: true });
  const selection = getSelection();
  selection?.selectAllChildren(editor);
  selection?.collapseToEnd();
}

/** Characters of text before the end of the selection; 0 when it lies elsewhere. */
export function getCaretOffset(element: HTMLElement): number {
  const selection = getSelection();
  const range = selection?.rangeCount ? selection.getRangeAt(0) : null;
  if (!range || !element.contains(range.startContainer)) return 0;
  return textBefore(element, range.endContainer, range.endOffset);
}

/** Puts the caret back to such an offset; one beyond the text changes nothing. */
export function restoreCaretOffset(element: HTMLElement, offset: number) {
  const place = textPlaceAt(element, offset);
  if (place && place.offset <= place.text.length) getSelection()?.collapse(place.text, place.offset);
}
