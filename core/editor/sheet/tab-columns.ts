import type { Node } from 'prosemirror-model';
import { Plugin, PluginKey } from 'prosemirror-state';
import { Decoration, DecorationSet, type EditorView } from 'prosemirror-view';
import { entryStyle, tabStops, tabStyle } from '../../model/published';
import { takeCaret } from './caret';

/** How wide a line of the book is, in em of 12 pt. */
export function lineWidth(): number {
  const style = document.getElementById('pagesStack')?.style;
  const millimetres = (name: string) => Number.parseFloat(style?.getPropertyValue(`--v40-${name}`) ?? '');
  return (millimetres('page-width') - millimetres('margin-left') - millimetres('margin-right')) / 4.2 || 27;
}

function textOf({ type, attrs, children, textContent }: Node): string | null {
  if (type.name !== 'paragraph') return null;
  const isTyped = children.some(({ marks }) => marks.some(mark => /courier|monospace/i.test(mark.attrs.family)));
  return isTyped || /center|right|end/.test(attrs.textAlign) ? textContent.replaceAll('\t', ' ') : textContent;
}

function columnsIn(doc: Node): DecorationSet {
  const stops = tabStops(doc.children.map(textOf), lineWidth());
  const tabs: Decoration[] = [];
  doc.forEach((block, offset, index) => {
    const isEntry = !block.textContent.includes('\n');
    const entry = isEntry ? { class: 'entry' } : {};
    const [first] = stops[index]!;
    if (isEntry && first !== undefined && stops[index]!.length === 1) {
      tabs.push(Decoration.node(offset, offset + block.nodeSize, { style: entryStyle(first) }));
    }
    for (const [tab, { index: place }] of stops[index]!.length ? [...block.textContent.matchAll(/\t/g)].entries() : []) {
      const stop = stops[index]![tab];
      const from = offset + 1 + place;
      if (stop !== undefined) tabs.push(Decoration.inline(from, from + 1, { ...entry, 'data-tab-stop': `${stop}`, style: tabStyle(stop) }));
    }
  });
  return DecorationSet.create(doc, tabs);
}

const key = new PluginKey<DecorationSet>('tabColumns');

/** Lets the cells of lists with tabs stand below each other, as in print. */
export const tabColumnsPlugin = () =>
  new Plugin<DecorationSet>({
    key,
    state: {
      init: (_, { doc }) => columnsIn(doc!),
      apply: (tr, columns) => (tr.getMeta(key) ? columnsIn(tr.doc) : columns.map(tr.mapping, tr.doc)),
    },
    props: { decorations: state => key.getState(state) },
  });

/** To be called in a pause after changes: it looks at the whole sheet. */
export function drawTabColumns(view: EditorView) {
  if (view.composing || !view.state.doc.textContent.includes('\t')) return;
  takeCaret(view);
  view.dispatch(view.state.tr.setMeta(key, true).setMeta('addToHistory', false));
}
