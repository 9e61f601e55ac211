// Places in a page's text are counted in its characters; markup, pictures and line breaks count nothing.

/** Characters of text between the element's start and a point in it. */
export function textBefore(element: Node, container: Node, offset: number): number {
  const before = document.createRange();
  before.selectNodeContents(element);
  before.setEnd(container, offset);
  return before.toString().length;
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
