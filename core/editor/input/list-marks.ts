import { closeHistory, undo } from 'prosemirror-history';
import type { Node, ResolvedPos, Schema } from 'prosemirror-model';
import { liftListItem } from 'prosemirror-schema-list';
import { type EditorState, Plugin, PluginKey, type Transaction } from 'prosemirror-state';

/** The last typed mark, such as "1." or "-", that a list may show instead. */
interface TypedMark {
  mark: string;
  /** Where the line's text begins. */
  start: number;
  /** The text as it was left when the mark went because its item shows the same. */
  without?: Node;
}

const key = new PluginKey<TypedMark | null>('listMarks');

/** Whether the list shows this mark in place of the one that was typed at the start of the line. */
export function tookMark(state: EditorState, mark: string, start: number): boolean {
  const typed = key.getState(state);
  return typed?.mark === mark && typed.start === start;
}

const months = 'Januar|Jänner|Februar|Feber|März|April|Mai|Juni|Juli|August|September|Oktober|November|Dezember';
/** A date, a line of an imprint and a title, with the sign that ends the word. "Mai-Demo" and "Kapitel lesen" are items of a list. */
const afterOrdinal = new RegExp(`^(?:(?:${months}|Auflage)[\\s.,:;!?)]|\\d\\d?\\.(?: ?\\d{4}|[\\n,:])|(?:Kapitel|Teil|Akt|Szene)[\\n.:])$`);
const longest = 'September'.length;

const beginsItem = ($line: ResolvedPos) => $line.depth > 2 && $line.node(-1).type.name === 'list_item' && !$line.index(-1);

/** Whether the item already shows this mark. In a list that began with "+ " a "-" says something else. */
function isShown(mark: string, $line: ResolvedPos, last?: TypedMark | null): boolean {
  const { type, attrs } = $line.node(-2);
  if (type.name === 'ordered_list') return mark === `${attrs.order + $line.index(-2)}.`;
  return mark === last?.mark && $line.sharedDepth(last.start) > 0;
}

/**
 * Leaves out a typed mark that its list shows already; Backspace or an undo right behind it brings it back. "1. " begins a list, and only
 * the next word tells that a number was a date or title: "1. Januar 1900 war ein Montag." That takes the list back. One undo brings it again, and
 * then it stays.
 */
export function listMarksPlugin(schema: Schema) {
  /** Makes text of a list when this sign, typed at `from`, ends a word for which its "1." is an ordinal. The sign itself is left to the caller. */
  function takeListBack(state: EditorState, from: number, sign: string, dispatch: (tr: Transaction) => void): boolean {
    const { mark, start, without } = key.getState(state) ?? { start: 0 };
    if (mark !== '1.' || without || from < start || from > start + longest) return false;
    if (!afterOrdinal.test(state.doc.textBetween(start, from, '\n', '\n') + sign)) return false;
    const write = (tr: Transaction) => dispatch(closeHistory(tr.insertText('1. ', tr.mapping.map(start)).setMeta(key, null)));
    return liftListItem(schema.nodes.list_item!)(state, write);
  }

  return new Plugin<TypedMark | null>({
    key,
    state: {
      init: () => null,
      apply(tr, last) {
        const typed: TypedMark | null | undefined = tr.getMeta(key);
        return typed === undefined ? last && { ...last, start: tr.mapping.map(last.start, -1) } : typed;
      },
    },
    props: {
      handleTextInput(view, from, to, text) {
        const $from = view.state.doc.resolve(from);
        const mark = text === ' ' && $from.parentOffset < 5 ? $from.parent.textBetween(0, $from.parentOffset) : '';
        if (!/^(?:\d+\.|[-+*])$/.test(mark)) {
          return takeListBack(view.state, from, text, tr => view.dispatch(tr.insertText(text, tr.mapping.map(from), tr.mapping.map(to))));
        }
        const start = $from.start();
        if (!beginsItem($from)) {
          view.dispatch(view.state.tr.setMeta(key, { mark, start }));
          return false;
        }
        const last = key.getState(view.state);
        // Who types it once more, or has brought it back, means it.
        if (last?.start === start || from !== to || view.composing || !isShown(mark, $from, last)) return false;
        // The whole mark stands there before it goes: one undo brings it back.
        view.dispatch(view.state.tr.insertText(text));
        const marks = view.state.storedMarks ?? view.state.selection.$from.marks();
        const tr = closeHistory(view.state.tr.delete(start, from + 1)).ensureMarks(marks);
        view.dispatch(tr.setMeta(key, { mark, start, without: tr.doc }));
        view.dispatch(closeHistory(view.state.tr));
        return true;
      },
      handleKeyDown(view, event) {
        const { selection, doc } = view.state;
        if (event.key === 'Enter') takeListBack(view.state, selection.from, '\n', view.dispatch);
        const typed = key.getState(view.state);
        const isBehindMark = selection.empty && selection.from === typed?.start && doc === typed.without;
        return event.key === 'Backspace' && isBehindMark && undo(view.state, view.dispatch);
      },
    },
  });
}
