import { closeHistory } from 'prosemirror-history';
import type { Schema } from 'prosemirror-model';
import { liftListItem } from 'prosemirror-schema-list';
import { type EditorState, Plugin, PluginKey, type Transaction } from 'prosemirror-state';

/** Where the text of a line begins of which a typed "1. " has made a list, until the caret leaves its first word. */
const key = new PluginKey<number | null>('firstOfMonth');

/** A month as the first word, with the sign that ends it. "Mai-Demo" and "Jan anrufen" are none. */
const month =
  /^(?:(?:Januar|Jänner|Februar|Feber|März|April|Mai|Juni|Juli|August|September|Oktober|November|Dezember)[\s.,:;!?)]|(?:Jan|Feb|Mär|Apr|Jun|Jul|Aug|Sept?|Okt|Nov|Dez)\.)$/;
const longest = 'September'.length;

/**
 * "1. " begins a list, and only the next word tells that it was a date: "1. Januar 1900 war ein Montag." That takes the list back. One
 * undo brings it again, and then it stays.
 */
export function firstOfMonthPlugin(schema: Schema) {
  const lift = liftListItem(schema.nodes.list_item!);

  /** Makes a paragraph of the list when this sign, typed at `from`, ends a month's name there. The sign itself is left to the caller. */
  function takeListBack(state: EditorState, from: number, sign: string, dispatch: (tr: Transaction) => void): boolean {
    const start = key.getState(state);
    if (typeof start !== 'number' || !month.test(state.doc.textBetween(start, from, '\n', '\n') + sign)) return false;
    return lift(state, tr => dispatch(closeHistory(tr.insertText('1. ', tr.mapping.map(start)).setMeta(key, null))));
  }

  return new Plugin<number | null>({
    key,
    state: {
      init: () => null,
      apply(tr, before) {
        const begun: number | null | undefined = tr.getMeta(key);
        const start = begun === undefined ? before && tr.mapping.map(before, -1) : begun;
        const { from } = tr.selection;
        return start !== null && from >= start && from <= start + longest ? start : null;
      },
    },
    props: {
      handleTextInput(view, from, to, text) {
        const { parent, parentOffset } = view.state.doc.resolve(from);
        if (text === ' ' && parentOffset === 2 && parent.textBetween(0, 2) === '1.') {
          view.dispatch(view.state.tr.setMeta(key, from - 2));
          return false;
        }
        return takeListBack(view.state, from, text, tr => view.dispatch(tr.insertText(text, tr.mapping.map(from), tr.mapping.map(to))));
      },
      handleKeyDown(view, event) {
        if (event.key === 'Enter') takeListBack(view.state, view.state.selection.from, '\n', view.dispatch);
        return false;
      },
    },
  });
}
