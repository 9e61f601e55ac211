import type { Mark, Node } from 'prosemirror-model';
import { type EditorState, Plugin, PluginKey, type Transaction } from 'prosemirror-state';

/** How text looks; null stands for what the book gives every paragraph. */
export interface Look {
  /** Font and size, if the text has its own. */
  readonly marks: readonly Mark[];
  readonly textAlign: string | null;
  readonly lineHeight: string | null;
}

export const plainLook: Look = { marks: [], textAlign: null, lineHeight: null };

/** What was chosen in an empty line of a book without text: a heading or picture may come first. */
const key = new PluginKey<Look>('chosenLook');

export const chosenLook = (state: EditorState): Look => key.getState(state) ?? plainLook;

export const isFont = ({ type }: Mark) => type.name === 'fontFamily' || type.name === 'fontSize';

/** Whether lines are centred or set to the right, like a title, a motto or a date. */
export const isSetApart = ({ attrs }: Pick<Node, 'attrs'>) => /^(center|right|end)$/.test(attrs.textAlign ?? '');

/** Whether this is a paragraph that waits for its first words. */
export const isEmptyLine = ({ type, content, attrs }: Node) =>
  type.name === 'paragraph' && !content.size && attrs.frontMatterGapMm == null && !attrs.tocRole;

/** What the Enter key carries into a new line was not chosen for it, and what was chosen for words is used up by them, but not by a title. */
function choose(tr: Transaction, choice: Look, before: EditorState, { doc, selection, storedMarks }: EditorState): Look {
  const line = selection.$from.parent;
  const earlier = before.selection.$from.parent;
  const areSameLines = doc.childCount === before.doc.childCount;
  const isElsewhere = !areSameLines || (!tr.docChanged && line !== earlier);
  // She has left a line with words, which have the look themselves now.
  if (isElsewhere && earlier.type.name === 'paragraph' && earlier.content.size) return plainLook;
  // Only where a line stays empty something is chosen for the words to come.
  if (!areSameLines || !isEmptyLine(earlier) || !isEmptyLine(line)) return choice;
  if (!tr.docChanged) {
    const chosen = tr.selectionSet ? [] : (storedMarks ?? []).filter(mark => isFont(mark) && !mark.isInSet(before.storedMarks ?? []));
    return chosen.length ? { ...choice, marks: chosen.reduce((marks, mark) => mark.addToSet(marks), choice.marks) } : choice;
  }
  const changed = (['textAlign', 'lineHeight'] as const).filter(name => line.attrs[name] !== earlier.attrs[name]);
  return { ...choice, ...Object.fromEntries(changed.map(name => [name, line.attrs[name]])) };
}

export function chosenLookPlugin() {
  return new Plugin<Look>({
    key,
    state: {
      init: (_, { doc }) => {
        const { textAlign = null, lineHeight = null } = doc.childCount === 1 && isEmptyLine(doc.firstChild!) ? doc.firstChild!.attrs : {};
        return { marks: [], textAlign, lineHeight };
      },
      apply: choose,
    },
  });
}
