import type { ManuscriptBlock } from '../../core/model/published';

/** Where the author is in the mounted section: characters of text before the caret. */
export function caretInSheet(): number {
  const state = window.EditorBridge?.getEditor()?.state;
  // A function, because an empty text would have the schema count its line breaks.
  return state ? state.doc.textBetween(0, state.selection.from, '', () => '').length : 0;
}

export function showCaret() {
  const view = window.EditorBridge?.getEditor()?.view;
  view?.dispatch(view.state.tr.scrollIntoView());
}

/** Puts the caret to the same place in the whole book, so that opening it does not lose the author's page. */
export function returnToPlace(blocks: readonly ManuscriptBlock[], key: string, caret: number) {
  const editor = window.EditorBridge?.getEditor();
  const start = blocks.findIndex(block => block.id === key);
  if (!editor || !window.EditorKit || start < 0) return;
  let left = caret;
  // A line break is no text in the sheet.
  for (const { runs } of blocks.slice(0, start)) for (const { text } of runs ?? []) left += text.replaceAll('\n', '').length;
  const { doc, tr } = editor.state;
  let place = 0;
  doc.descendants((node, position) => {
    if (left < 0) return false;
    if (!node.isText) return true;
    place = position + Math.min(left, node.nodeSize);
    left = left <= node.nodeSize ? -1 : left - node.nodeSize;
    return false;
  });
  editor.view.dispatch(tr.setSelection(window.EditorKit.Selection.near(doc.resolve(place))));
  scrollBy({ top: editor.view.coordsAtPos(place).top - innerHeight / 2, behavior: 'instant' });
}
