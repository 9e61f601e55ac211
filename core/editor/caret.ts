import { Plugin } from 'prosemirror-state';
import type { EditorView } from 'prosemirror-view';

/**
 * Chromium mislays the caret at the start of a paragraph when a picture or break is put before it: what is typed next lands above
 * them or nowhere at all. Setting the caret anew where it stands mends that.
 */
export function caretPlugin() {
  return new Plugin({
    props: { handleDOMEvents: { focus: setAnew } },
    view: () => ({
      update(view, before) {
        if (view.state.doc !== before.doc && view.hasFocus()) setAnew(view);
      },
    }),
  });
}

function setAnew(view: EditorView) {
  const { empty, $head } = view.state.selection;
  if (!empty || $head.parentOffset || !$head.parent.isTextblock || view.composing) return;
  const caret = getSelection();
  if (caret?.isCollapsed && view.dom.contains(caret.anchorNode)) caret.collapse(caret.anchorNode, caret.anchorOffset);
}
