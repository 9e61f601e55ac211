// Places in a sheet without editor are counted in characters of text; markup, pictures and line breaks count nothing.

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
  const before = document.createRange();
  before.selectNodeContents(element);
  before.setEnd(range.endContainer, range.endOffset);
  return before.toString().length;
}

/** Puts the caret back to such an offset; one beyond the text changes nothing. */
export function restoreCaretOffset(element: HTMLElement, offset: number) {
  const place = textPlaceAt(element, offset);
  if (place && place.offset <= place.text.length) getSelection()?.collapse(place.text, place.offset);
}

/**
 * The piece of text in which an offset lies, at a border the earlier one, and the offset within it. Beyond the text it is the last
 * piece with an offset larger than its length. Null without any text.
 */
export function textPlaceAt(element: Node, offset: number): { text: Text; offset: number } | null {
  const pieces = document.createTreeWalker(element, NodeFilter.SHOW_TEXT);
  let place: { text: Text; offset: number } | null = null;
  for (let left = offset; pieces.nextNode(); left -= place!.text.length) {
    place = { text: pieces.currentNode as Text, offset: left };
    if (left <= place.text.length) return place;
  }
  return place;
}
