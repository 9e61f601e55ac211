import type { Node } from 'prosemirror-model';
import { Plugin, PluginKey } from 'prosemirror-state';
import { Decoration, DecorationSet, type EditorView } from 'prosemirror-view';
import { beginsAtMargin } from '../../model/published';
import { takeCaret } from './caret';

const textOf = (block: Node) => (block.type.name === 'paragraph' ? block.textContent.trimEnd() : undefined);

/** The first lines. A decoration of the whole paragraph would be compared with every block of the book at each keystroke. */
function versesIn(parent: Node, start = 0): Decoration[] {
  const texts = parent.children.map(textOf);
  const hasLines = texts.some(text => text?.includes('\n'));
  let end = start;
  return parent.children.flatMap((block, index) => {
    const from = end + 1;
    end += block.nodeSize;
    if (!block.isTextblock) return versesIn(block, from);
    const first = block.firstChild;
    if (!hasLines || !first?.isText || !beginsAtMargin(offset => texts[index + offset])) return [];
    // Of the paragraph that Enter begins behind a single line nothing is known yet.
    const inclusiveEnd = texts[index]!.includes('\n');
    return Decoration.inline(from, from + first.nodeSize, { class: 'verses' }, { inclusiveStart: true, inclusiveEnd });
  });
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

const places = (verses: readonly Decoration[]) =>
  verses
    .map(({ from }) => from)
    .toSorted()
    .join();

/** To be called in a pause after changes: it looks at the whole sheet. The line that the author is writing stays where it is. */
export function drawVerses(view: EditorView) {
  const { doc, selection } = view.state;
  const { parent, parentOffset } = selection.$head;
  const isFirstLine = !parent.textBetween(0, parentOffset).includes('\n');
  const isWritten = ({ from }: Decoration) => isFirstLine && from === selection.$head.start();
  const drawn = key.getState(view.state)!.find();
  const verses = [...versesIn(doc).filter(line => !isWritten(line)), ...drawn.filter(isWritten)];
  if (view.composing || places(verses) === places(drawn)) return;
  takeCaret(view);
  // That may have brought a letter, which is told in a pause of its own.
  if (view.state.doc !== doc) return;
  view.dispatch(view.state.tr.setMeta(key, DecorationSet.create(doc, verses)).setMeta('addToHistory', false));
}
