import { closeHistory, undo } from 'prosemirror-history';
import type { Node, ResolvedPos, Schema } from 'prosemirror-model';
import { liftListItem } from 'prosemirror-schema-list';
import { type EditorState, Plugin, PluginKey, type Transaction } from 'prosemirror-state';

/** The last typed mark, such as "1." or "-", that a list may show instead. */
interface TypedMark {
  mark: string;
  /** Where the line's text begins. */
  start: number;
  /** Whether the caret has left the first word of the line. */
  isLeft?: boolean;
  /** The text as it was left when the mark went because its item shows the same. */
  without?: Node;
}

const key = new PluginKey<TypedMark | null>('listMarks');

const months = 'Januar|Jänner|Februar|Feber|März|April|Mai|Juni|Juli|August|September|Oktober|November|Dezember';
/** Behind the day: 5. 2024, 5. 24 or 5. alone. But: 5. Klasse, 5.50 Euro */
const monthInNumbers = '(?:0?[1-9]|1[0-2])\\.(?: ?\\d{4}|(?: \\d\\d)?[\\n,:;)])';
/** A month as the first word, with the sign that ends it. "Mai-Demo" and "Jan anrufen" are none. */
const month = `(?:${months})[\\s.,:;!?)]|(?:Jan|Feb|Mär|Apr|Jun|Jul|Aug|Sept?|Okt|Nov|Dez)\\.|${monthInNumbers}`;
/** "1. Kapitel" as a title and "1. Auflage 2026" in an imprint. But: 1. Kapitel überarbeiten */
const counted = '(?:Kapitel|Teil|Akt|Szene)[\\n.:]|Auflage[\\s.,:]|Aufl\\.';
const afterOrdinal = new RegExp(`^(?:${month}|${counted})$`);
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
 * the next word tells that a number was a date or title: "1. Januar 1900 war ein Montag." That takes back what became of the number. One undo
 * brings it again, and then it stays.
 */
export function listMarksPlugin(schema: Schema) {
  const lift = liftListItem(schema.nodes.list_item!);

  /** Writes the number again when this sign, typed at `from`, ends a word for which it is an ordinal. The sign itself is left to the caller. */
  function takeNumberBack(state: EditorState, from: number, sign: string, dispatch: (tr: Transaction) => void): boolean {
    const typed = key.getState(state);
    if (
      !typed ||
      typed.isLeft ||
      !/^\d/.test(typed.mark) ||
      !afterOrdinal.test(state.doc.textBetween(typed.start, from, '\n', '\n') + sign)
    )
      return false;
    const write = (tr: Transaction) =>
      dispatch(closeHistory(tr.insertText(`${typed.mark} `, tr.mapping.map(typed.start)).setMeta(key, null)));
    if (!typed.without) return lift(state, write);
    write(state.tr);
    return true;
  }

  return new Plugin<TypedMark | null>({
    key,
    state: {
      init: () => null,
      apply(tr, before) {
        const begun: TypedMark | null | undefined = tr.getMeta(key);
        const typed = begun === undefined ? before && { ...before, start: tr.mapping.map(before.start, -1) } : begun;
        if (!typed) return null;
        const { mark, start, isLeft } = typed;
        const { from } = tr.selection;
        return !isLeft && from >= start && from <= start + longest ? typed : { mark, start, isLeft: true };
      },
    },
    props: {
      handleTextInput(view, from, to, text) {
        const $from = view.state.doc.resolve(from);
        const mark = text === ' ' && $from.parentOffset < 5 ? $from.parent.textBetween(0, $from.parentOffset) : '';
        if (!/^(?:\d+\.|[-+*])$/.test(mark)) {
          return takeNumberBack(view.state, from, text, tr => view.dispatch(tr.insertText(text, tr.mapping.map(from), tr.mapping.map(to))));
        }
        const start = $from.start();
        if (!beginsItem($from)) {
          view.dispatch(view.state.tr.setMeta(key, { mark, start }));
          return false;
        }
        const last = key.getState(view.state);
        // Who types it once more, or has brought it back, means it.
        const isMeant = last?.start === start && !last.isLeft;
        if (isMeant || from !== to || view.composing || !isShown(mark, $from, last)) return false;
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
        if (event.key === 'Enter') takeNumberBack(view.state, selection.from, '\n', view.dispatch);
        const typed = key.getState(view.state);
        const isBefore = selection.empty && selection.from === typed?.start && doc === typed.without;
        return event.key === 'Backspace' && isBefore && undo(view.state, view.dispatch);
      },
    },
  });
}
