import { ellipsis, InputRule, inputRules, wrappingInputRule } from 'prosemirror-inputrules';
import type { NodeType, Schema } from 'prosemirror-model';
import { liftListItem } from 'prosemirror-schema-list';
import type { Transaction } from 'prosemirror-state';
import { mostCommon } from '../../../lib/most-common';
import { changeLines, typeChange } from '../formatting/heading-type';
import { tookMark } from './list-marks';
import { clippedAfterAll, findAround, quoteFor, quotesAt, textBefore, unendedIn } from './quotes';
import { backOnLine, isRaised } from './raised';

/** What the sheet makes of signs while they are typed: quotes, dashes, dots, lists, quotations and headings. */
export function sheetInputRules(schema: Schema) {
  const { blockquote, bullet_list, ordered_list, list_item, heading } = schema.nodes;
  return inputRules({
    rules: [
      new InputRule(/(?<=Rock )[‚›‹‘]n'$/, '’n’'),
      typedQuotes,
      apostropheAfterAll,
      typedClipped,
      typedDash,
      hyphensAfterAll,
      boundSign,
      gapAfterAll,
      ellipsis,
      wrappingInputRule(/^\s*>\s$/, blockquote!),
      wrappingInputRule(/^\s*[-+*]\s$/, bullet_list!),
      dividerAfterAll(list_item!),
      // Any other number is a date or an ordinal, and a list would put 1 in its place.
      wrappingInputRule(/^1\.\s$/, ordered_list!),
      typedHeading(heading!),
      behindRaised,
    ],
  });
}

/** The dash that a text uses most, if any. A range such as 1914–1918 has the short one in every book. */
const dashIn = (text: string) => mostCommon(Array.from(text.matchAll(/(?<=^|\s)–|—/gm), ([dash]) => [dash, 1]));

const typedDash = new InputRule(/(?<!-)--$/, (state, _, start, end) =>
  state.tr.insertText(findAround(state.doc, start, dashIn) ?? '—', start, end),
);

/** Only a third hyphen tells that the line is one of hyphens, or has them around a title: "--- Ebbe ---". */
const hyphensAfterAll = new InputRule(/(?<=^(?:---.*)?)[–—]-$/, (state, _, start, end) => state.tr.insertText('---', start, end));

const typedQuotes = new InputRule(/["']$/, (state, [typed], start, end) => {
  const $start = state.doc.resolve(start);
  const before = textBefore($start);
  const quotes = quotesAt($start);
  const written = quoteFor(typed!, before, quotes);
  const tr = state.tr.insertText(written, start, end);
  const clipped = written === quotes[1] ? unendedIn(before, quotes) : [];
  for (const place of clipped) tr.insertText('’', $start.start() + place, $start.start() + place + 1);
  return backOnLine(tr, start);
});

/** Only the next letter tells that the word has not ended: ‚Wie geht’s?‘ */
const apostropheAfterAll = new InputRule(/(?<=\p{L})[‘‹›](\p{L})$/u, (state, [, letter], start, end) =>
  state.tr.insertText(`’${letter}`, start, end),
);

/** Nor does an opening quote know that a clipped word or year follows. */
const typedClipped = new InputRule(clippedAfterAll, (state, match, start, end) =>
  state.tr.insertText('’', start, start + 1).insertText(match[0].at(-1)!, end),
);

/** No line begins with the sign for which a blank was typed: Ich weiß … Tu viens ? */
const boundSign = new InputRule(/(?<=[\p{L}\p{N},]) ([!?…]|\.\.\.)$/u, (state, [, sign], start, end) =>
  state.tr.insertText(sign === '...' ? '…' : sign!, start + 1, end).insertText('\u00a0', start, start + 1),
);

/** Several question marks stand for a word that is yet to be found, behind an ordinary blank. */
const gapAfterAll = new InputRule(/\u00a0\?\?$/, (state, _, start, end) => state.tr.insertText('?', end).insertText(' ', start, start + 1));

/** A raised number or word ends with the first sign that belongs to none, unless that takes its place. */
const behindRaised = new InputRule(
  /[^\p{L}\p{N}\])]$/u,
  (state, [sign], start, end) => {
    const marks = state.storedMarks ?? state.doc.resolve(end).marks();
    return start === end && marks.some(isRaised) ? backOnLine(state.tr.insertText(sign, start, end), start) : null;
  },
  { undoable: false },
);

function typedHeading(heading: NodeType) {
  return new InputRule(/^(#{1,3})\s$/, (state, [, signs], start, end) => {
    const $start = state.doc.resolve(start);
    if (!$start.node(-1).canReplaceWith($start.index(-1), $start.indexAfter(-1), heading)) return null;
    const tr = state.tr.delete(start, end);
    const change = typeChange(state, heading, { level: signs!.length });
    if (!changeLines(tr, tr.selection, change)) change(tr, start, start);
    return tr;
  });
}

/** The first star of "* * *" has made a list of the line. The third takes that back. */
function dividerAfterAll(listItem: NodeType) {
  return new InputRule(/^([-+*]) \1$/, (state, [, sign], start, end) => {
    if (!tookMark(state, sign!, start)) return null;
    let change: Transaction | null = null;
    liftListItem(listItem)(state, tr => {
      change = tr.insertText(`${sign} ${sign} ${sign}`, tr.mapping.map(start), tr.mapping.map(end));
    });
    return change;
  });
}
