import { lift, toggleMark, wrapIn } from 'prosemirror-commands';
import { Fragment, type Mark, type MarkType, type Node, Slice } from 'prosemirror-model';
import { liftListItem } from 'prosemirror-schema-list';
import { AllSelection, type Command, type EditorState, Selection, TextSelection } from 'prosemirror-state';
import { Transform } from 'prosemirror-transform';
import type { EditorView } from 'prosemirror-view';
import type { BlockLayout } from '../published';
import type { Range } from '../sheet/changed-ranges';
import { keepingPlace } from '../sheet/in-view';
import { isSetApart } from './chosen-look';
import { FormatStep } from './format-step';
import { changeLines, typeChange } from './heading-type';
import { titlesBeside } from './text-size';

/** Runs a command on the sheet, which takes the focus when it applied. */
export function runCommand(view: EditorView, command: Command): boolean {
  if (!command(view.state, view.dispatch, view)) return false;
  view.focus();
  return true;
}

function selectsEverything({ doc, selection }: EditorState): boolean {
  return selection instanceof AllSelection || (!selection.empty && selection.from === 0 && selection.to === doc.content.size);
}

/** What is selected, without the next line: who marks lines with the keys gets to its start. */
function markedLines({ doc, selection }: EditorState): Selection {
  const { $from, $to, from } = selection;
  if ($to.parentOffset || !$to.nodeAfter || $from.sameParent($to)) return selection;
  return TextSelection.create(doc, from, Selection.findFrom(doc.resolve($to.before()), -1, true)!.to);
}

/** Has a command take only the marked lines. All that is selected stays selected. */
export const onLines =
  (command: Command): Command =>
  (state, dispatch) => {
    const { selection, tr } = state;
    const marked = markedLines(state);
    if (marked === selection) return command(state, dispatch);
    return command(state.apply(tr.setSelection(marked)), dispatch && (tr => dispatch(tr.setSelection(selection.map(tr.doc, tr.mapping)))));
  };

type Change = (block: Transform, from: number, to: number) => void;

/**
 * Has `change` format each top-level block of the range in a document of its own, and puts the results into the book as one
 * step: in a long book each of its steps would copy all of it. What is not changed keeps its identity, so only the rest is
 * drawn anew. False when there is nothing to change. `storedMarks` are in force for the text typed next; by itself a step ends them.
 */
function formatBlocks(view: EditorView, { from, to }: Range, change: Change, storedMarks: readonly Mark[] | null = null): boolean {
  const { doc, tr } = view.state;
  const blocks: Node[] = [];
  let start = 0;
  let end = 0;
  let isChanged = false;
  doc.forEach((block, offset) => {
    if (offset + block.nodeSize <= from || offset >= to) return;
    if (!blocks.length) start = offset;
    end = offset + block.nodeSize;
    const alone = new Transform(doc.copy(Fragment.from(block)));
    change(alone, Math.max(0, from - offset), Math.min(end, to) - offset);
    isChanged ||= alone.docChanged;
    blocks.push(...(alone.docChanged ? alone.doc.children : [block]));
  });
  if (!isChanged) return false;
  view.dispatch(tr.step(new FormatStep(start, end, new Slice(Fragment.from(blocks), 0, 0))).setStoredMarks(storedMarks));
  return true;
}

/** Gives the text blocks of the range that `isMeant` names these attributes. */
function layOut(view: EditorView, range: Range, attributes: Partial<BlockLayout>, isMeant = takes(attributes)) {
  const setAttributes = (block: Transform, from: number, to: number) =>
    block.doc.nodesBetween(from, to, (node, position) => {
      if (!isMeant(node)) return;
      for (const [name, value] of Object.entries(attributes)) {
        if (node.attrs[name] !== value) block.setNodeAttribute(position, name, value);
      }
    });
  formatBlocks(view, range, setAttributes, view.state.storedMarks);
}

function isLaidOut(node: Node): boolean {
  return node.type.name === 'paragraph' || node.type.name === 'heading';
}

/** Blocks whose columns are made of blanks have a line height, but begin at the left: alignment would part chords from their words. */
const takes = (attributes: Partial<BlockLayout>) => ('lineHeight' in attributes ? (node: Node) => node.isTextblock : isLaidOut);

/** Gives all text blocks that can have them these attributes. Declines unless everything is selected or `force` is set. */
export function formatWholeDocumentBlocks(view: EditorView, attributes: Partial<BlockLayout>, force = false): boolean {
  if (!selectsEverything(view.state) && !force) return false;
  keepingPlace(() => layOut(view, { from: 0, to: view.state.doc.content.size }, attributes));
  return true;
}

/** Gives every text block that touches the selection and can have them these attributes; true also when all have them already. */
export function setLayout(view: EditorView, attributes: Partial<BlockLayout>): boolean {
  layOut(view, markedLines(view.state), attributes);
  return true;
}

/**
 * Justifies the selected text. Over a stretch of the book that is its running text: headings, title pages and signs between scenes stay
 * where they stand. A single paragraph, and a selection without running text, is meant as it is.
 */
export function justify(view: EditorView) {
  const { doc } = view.state;
  const selection = markedLines(view.state);
  const selected: Node[] = [];
  doc.nodesBetween(selection.from, selection.to, node => {
    if (isLaidOut(node)) selected.push(node);
  });
  const isStretch = selected.length > 1 && selected.some(node => isRunningText(node) && node.content.size > 0);
  layOut(view, selection, { textAlign: 'justify' }, isStretch ? isRunningText : isLaidOut);
}

const isRunningText = (node: Node) => node.type.name === 'paragraph' && !isSetApart(node);

/** Switches a mark over the selection, or for the text typed next. */
export function toggleTextMark(view: EditorView, type: MarkType): boolean {
  const { selection, doc } = view.state;
  if (selection.empty) return runCommand(view, toggleMark(type));
  const isSet = doc.rangeHasMark(selection.from, selection.to, type);
  const range = isSet ? selection : withoutOuterBlanks(selection);
  formatBlocks(view, range, (block, from, to) => (isSet ? block.removeMark(from, to, type) : block.addMark(from, to, type.create())));
  view.focus();
  return true;
}

/** A double click also selects the blank behind the word. */
function withoutOuterBlanks({ from, to, $from, $to }: Selection): Range {
  const start = from + /^\s*/.exec($from.nodeAfter?.text ?? '')![0].length;
  const end = to - /\s*$/.exec($to.nodeBefore?.text ?? '')![0].length;
  return start < end ? { from: start, to: end } : { from, to };
}

/** A typed "1. " has made a list of the title "1. Kapitel". A heading stands in no list, but has its number. */
function takeFromList({ state, dispatch }: EditorView, change: Change): boolean {
  const { $from, $to } = state.selection;
  if ($from.depth !== 3 || !$from.sameParent($to) || $from.node(1).type.name !== 'ordered_list') return false;
  const number = `${$from.node(1).attrs.order + $from.index(1)}. `;
  return liftListItem($from.node(2).type)(state, tr => {
    tr.insertText(number, tr.mapping.map($from.start()));
    change(tr, tr.selection.from, tr.selection.to);
    dispatch(tr);
  });
}

/** Turns the selected text blocks into another type, with their text and marks but none of their layout. */
export function setBlock(view: EditorView, name: 'paragraph' | 'heading', attributes?: { level: number }): boolean {
  const selection = markedLines(view.state);
  const change = typeChange(view.state, view.state.schema.nodes[name]!, attributes);
  const lines = view.state.tr;
  const isLine = name === 'heading' && (takeFromList(view, change) || changeLines(lines, selection, change));
  if (lines.docChanged) view.dispatch(lines);
  const isChanged = isLine || formatBlocks(view, selection, change);
  if (isChanged) view.focus();
  return isChanged;
}

export function toggleHeading(view: EditorView, level: number): boolean {
  const { parent } = view.state.selection.$from;
  const already = parent.type.name === 'heading' && parent.attrs.level === level;
  return already ? setBlock(view, 'paragraph') : setBlock(view, 'heading', { level });
}

/** Takes the selected blocks out of their quotation, or puts them into one. */
export function toggleBlockquote({ state, dispatch }: EditorView): boolean {
  const { blockquote } = state.schema.nodes;
  const { $from } = state.selection;
  for (let depth = $from.depth; depth > 0; depth--) if ($from.node(depth).type === blockquote) return onLines(lift)(state, dispatch);
  return onLines(wrapIn(blockquote!))(state, dispatch);
}

/**
 * Sets or removes a mark that carries a value. With the caret in a heading a font goes over the whole heading; elsewhere
 * it only waits for the text typed next, which changes no document. A size over a stretch of the book is that of its running text.
 */
export function applyAttrMark(view: EditorView, type: MarkType | undefined, attributes: Record<string, unknown>, clear = false): boolean {
  if (!type) {
    console.warn('[Tintenkate] Diese Formatierung kennt das Schreibblatt nicht:', attributes);
    return false;
  }
  const mark = clear ? null : type.create(attributes);
  const { selection, tr } = view.state;
  const { $from, empty } = selection;
  const isInHeading = $from.parent.type.name === 'heading' && $from.parent.content.size > 0;
  if (empty && !(isInHeading && /^font(Family|Size)$/.test(type.name))) {
    tr.removeStoredMark(type);
    view.dispatch(mark ? tr.addStoredMark(mark) : tr);
    return true;
  }
  const range = empty ? { from: $from.start(), to: $from.end() } : selection;
  const titles = mark && type.name === 'fontSize' ? titlesBeside(view) : null;
  formatBlocks(view, range, (block, from, to) => {
    if (titles?.has(block.doc.firstChild!)) return;
    if (mark) block.addMark(from, to, mark);
    else block.removeMark(from, to, type);
  });
  view.focus();
  return true;
}
