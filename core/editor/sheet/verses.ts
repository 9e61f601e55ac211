import type { Node } from 'prosemirror-model';
import { Plugin, PluginKey } from 'prosemirror-state';
import { Decoration, DecorationSet, type EditorView } from 'prosemirror-view';
import { beginsAtMargin } from '../../../lib/verses';
import { takeCaret } from './caret';

const textOf = (block: Node | null) => (block?.type.name === 'paragraph' ? block.textContent : '');

/** The first lines. A decoration of the whole paragraph would be compared with every block of the book at each keystroke. */
function versesIn(doc: Node): Decoration[] {
  const verses: Decoration[] = [];
  doc.descendants((block, position, parent, index) => {
    const first = block.firstChild;
    if (!block.isTextblock || !first?.isText) return !block.isTextblock;
    const above = index ? parent!.child(index - 1) : null;
    const [from, to] = [position + 1, position + 1 + first.nodeSize];
    const isFlush = block.childCount > 1 && beginsAtMargin(textOf(block), textOf(above));
    if (isFlush) verses.push(Decoration.inline(from, to, { class: 'verses' }, { inclusiveStart: true, inclusiveEnd: true }));
    return false;
  });
  return verses;
}

const key = new PluginKey<DecorationSet>('verses');

/** Lets the lines of a list or stanza begin below each other, as in print. */
export const versesPlugin = () =>
  new Plugin<DecorationSet>({
    key,
    state: {
      init: (_, { doc }) => DecorationSet.create(doc!, versesIn(doc!)),
      apply: (tr, verses) => tr.getMeta(key) ?? verses.map(tr.mapping, tr.doc),
    },
    props: { decorations: state => key.getState(state) },
  });

const places = (verses: readonly Decoration[]) => verses.map(({ from }) => from).join();

/** To be called in a pause after changes: it looks at the whole sheet. */
export function drawVerses(view: EditorView) {
  const { doc } = view.state;
  const verses = versesIn(doc);
  if (view.composing || places(verses) === places(key.getState(view.state)!.find())) return;
  takeCaret(view);
  // That may have brought a letter, which is told in a pause of its own.
  if (view.state.doc !== doc) return;
  view.dispatch(view.state.tr.setMeta(key, DecorationSet.create(doc, verses)).setMeta('addToHistory', false));
}
