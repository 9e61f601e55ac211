import { isHistoryTransaction } from 'prosemirror-history';
import { type Command, type EditorState, Plugin, PluginKey, Selection, TextSelection, type Transaction } from 'prosemirror-state';
import type { EditorView } from 'prosemirror-view';
import { startsChapter } from '../chapters';
import { liveSheet } from './live-sheet';

// Where the first words go in a chapter to which the program has led the author: never into its title, and never into the next chapter. And
// where they go below a new picture: never into the text there.

/** Where the program has put the caret, and the start of the chapter's title if it stands below that. */
interface Arrival {
  readonly caret: number;
  readonly title: number | null;
  /** Whether the next words are to begin a paragraph. */
  readonly begins: boolean;
}

const key = new PluginKey<Arrival | null>('firstWords');

const isBelowPicture = ({ doc, selection: { $head } }: Pick<EditorState, 'doc' | 'selection'>) =>
  $head.depth === 1 && !$head.parentOffset && doc.resolve($head.before()).nodeBefore?.type.name === 'image';

/**
 * Counts only while the caret stands there, so it counts again when an undo has brought the caret back, but not when one took the picture, nor
 * when the title has become ordinary text.
 */
function arrivalAtCaret(state: EditorState): Arrival | null {
  const place = key.getState(state);
  if (!place || !state.selection.empty || state.selection.head !== place.caret) return null;
  const isThere = place.title === null ? isBelowPicture(state) : startsChapter(state.doc.resolve(place.title).parent);
  return isThere ? place : null;
}

function beginningAtCaret(state: EditorState): Arrival | null {
  const place = arrivalAtCaret(state);
  return place?.begins ? place : null;
}

/**
 * The start of the chapter title below which the program has put the caret, until the author writes, clicks or moves. What is no text of
 * the chapter, like a page break, belongs before that title.
 */
export const titleReached = (state: EditorState): number | null => arrivalAtCaret(state)?.title ?? null;

/**
 * Takes the caret out of the chapter title into which it was put, to the first paragraph below; the view stays. In a chapter without a
 * paragraph the next words begin one, with `apart` also before a text that stands there.
 */
export function goBelowHeading({ apart = false } = {}) {
  const view = liveSheet()?.view;
  if (!view) return;
  const { doc, selection, tr } = view.state;
  const { $head } = selection;
  if ($head.depth !== 1 || $head.parent.type.name !== 'heading') return;
  const title = $head.start();
  let place = $head.after();
  for (const block of doc.children.slice($head.indexAfter(0))) {
    if (startsChapter(block)) break;
    if (block.type.name === 'paragraph') {
      const caret = place + 1;
      tr.setSelection(TextSelection.create(doc, caret));
      return view.dispatch(tr.setMeta(key, { caret, title, begins: apart && block.content.size > 0 }));
    }
    place += block.nodeSize;
  }
  const lastText = Selection.findFrom(doc.resolve(place), -1, true)!;
  view.dispatch(tr.setSelection(lastText).setMeta(key, { caret: lastText.head, title, begins: true }));
}

/** Below a picture that was just put in, the next words are its caption and begin a paragraph before the text that stands there. */
export function goBelowPicture(tr: Transaction): Transaction {
  const { $head, empty } = tr.selection;
  const isBeforeText = empty && $head.parent.type.name === 'paragraph' && $head.parent.content.size > 0;
  return isBeforeText && isBelowPicture(tr) ? tr.setMeta(key, { caret: $head.pos, title: null, begins: true }) : tr;
}

/** The author's place in the text: the title of the chapter while her next words are to begin a paragraph below it. */
export const caretToKeep = (state: EditorState): number => beginningAtCaret(state)?.title ?? state.selection.from;

const standsBelow = /^(image|sceneDivider|horizontal_rule)$/;

/** Begins the paragraph that `goBelowHeading` has left to the next words. Declines everywhere else. */
export const beginParagraph: Command = (state, dispatch) => {
  if (!beginningAtCaret(state)) return false;
  const { doc, schema, selection, tr } = state;
  const { $head } = selection;
  const isBeforeText = $head.depth === 1 && $head.parent.type.name === 'paragraph';
  let place = isBeforeText ? $head.before() : $head.after(1);
  // A picture or ornament belongs to the title; a page break ends the chapter.
  while (!isBeforeText && standsBelow.test(doc.nodeAt(place)?.type.name ?? '')) place += doc.nodeAt(place)!.nodeSize;
  tr.insert(place, schema.nodes.paragraph!.create());
  dispatch?.(
    tr
      .setSelection(TextSelection.create(tr.doc, place + 1))
      .setStoredMarks(state.storedMarks)
      .scrollIntoView(),
  );
  return true;
};

function begin(view: EditorView): false {
  beginParagraph(view.state, view.dispatch);
  return false;
}

/** Who clicks there, moves or deletes means that very place, even if the caret stands where it stood. */
function forget(view: EditorView): false {
  if (arrivalAtCaret(view.state)) view.dispatch(view.state.tr.setMeta(key, null));
  return false;
}

export function firstWordsPlugin() {
  return new Plugin<Arrival | null>({
    key,
    state: {
      init: () => null,
      apply(tr, place, before) {
        const asked: Arrival | null | undefined = tr.getMeta(key);
        if (asked !== undefined || !place) return asked ?? null;
        if (!tr.docChanged) return tr.selectionSet ? null : place;
        const caret = tr.mapping.map(place.caret, -1);
        // Who deletes her way back there means that very place.
        if (tr.selection.head === caret && before.selection.head !== place.caret && !isHistoryTransaction(tr)) return null;
        return { ...place, caret, title: place.title && tr.mapping.map(place.title, -1) };
      },
    },
    props: {
      handleKeyPress: begin,
      // An accent that waits for its letter, or an input method, writes past the key press.
      handleKeyDown: (view, event) => /^(Dead|Process)$/.test(event.key) && begin(view),
      handleDOMEvents: {
        // Signs from a panel of the system, or dictated to it, come without a key.
        beforeinput: (view, event) => event.inputType === 'insertText' && begin(view),
        mousedown: forget,
        keydown: (view, event) => /^(Arrow|Home|End|Page|Backspace|Delete)/.test(event.key) && forget(view),
      },
    },
  });
}
