import { isHistoryTransaction } from 'prosemirror-history';
import { Plugin } from 'prosemirror-state';

/**
 * A line that is left of a deleted table of contents is text like any other. Else what the author writes there would look like a title,
 * and be missing from the e-book and the audiobook, which leave the contents out.
 */
export function contentsLinesPlugin() {
  return new Plugin({
    appendTransaction(edits, _before, { doc, selection, tr }) {
      const { $from } = selection;
      const { tocId, tocRole } = $from.parent.attrs;
      if (!tocRole || $from.depth !== 1 || !edits.some(edit => edit.docChanged) || edits.some(isHistoryTransaction)) return null;
      const line = $from.index(0);
      if ([line - 1, line + 1].some(other => doc.maybeChild(other)?.attrs.tocId === tocId)) return null;
      for (const name of ['tocRole', 'tocId', 'tocLevel']) tr.setNodeAttribute($from.before(), name, null);
      return tr;
    },
  });
}
