import { lift, setBlockType, toggleMark, wrapIn } from 'prosemirror-commands';
import { closeHistory } from 'prosemirror-history';
import { Fragment, type Mark, type MarkType, type Node, Slice } from 'prosemirror-model';
import { AllSelection, type Command, type EditorState, NodeSelection, type Selection, TextSelection } from 'prosemirror-state';
import { ReplaceStep, Transform } from 'prosemirror-transform';
import type { EditorView } from 'prosemirror-view';
import type { BlockLayout } from './published';

/** Runs a command on the sheet, which takes the focus when it applied. */
export function runCommand(view: EditorView, command: Command): boolean {
  if (!command(view.state, view.dispatch, view)) return false;
  view.focus();
  return true;
}

export function selectsEverything({ doc, selection }: EditorState): boolean {
  return selection instanceof AllSelection || (!selection.empty && selection.from === 0 && selection.to === doc.content.size);
}

/**
 * Changes the whole document in one step, which is an undo step of its own. Nodes that `change` gives back as they are keep
 * their identity, so only what has changed is drawn anew. Declines unless everything is selected or `force` is set.
 */
function formatWholeDocument(view: EditorView, change: (node: Node, parent: Node) => Node, force = false): boolean {
  if (!selectsEverything(view.state) && !force) return false;
  replaceDocument(view, rebuild(view.state.doc, change));
  return true;
}

function replaceDocument(view: EditorView, doc: Node) {
  const { state } = view;
  if (doc === state.doc) return;
  const tr = closeHistory(state.tr.step(new ReplaceStep(0, state.doc.content.size, new Slice(doc.content, 0, 0))));
  tr.setSelection(selectsEverything(state) ? new AllSelection(tr.doc) : sameSelection(state.selection, tr.doc));
  view.dispatch(tr);
}

function rebuild(node: Node, change: (node: Node, parent: Node) => Node): Node {
  const children = node.children.map(child => change(rebuild(child, change), node));
  return children.some((child, index) => child !== node.child(index)) ? node.copy(Fragment.from(children)) : node;
}

/** The selection in a document whose positions have not moved. */
function sameSelection(selection: Selection, doc: Node): Selection {
  if (selection instanceof NodeSelection) return NodeSelection.create(doc, selection.from);
  return TextSelection.between(doc.resolve(selection.anchor), doc.resolve(selection.head));
}

/** Gives all paragraphs and headings these attributes. */
export function formatWholeDocumentBlocks(view: EditorView, attributes: Partial<BlockLayout>, force = false): boolean {
  const entries = Object.entries(attributes);
  return formatWholeDocument(
    view,
    node =>
      isLaidOut(node) && entries.some(([name, value]) => node.attrs[name] !== value)
        ? node.type.create({ ...node.attrs, ...attributes }, node.content, node.marks)
        : node,
    force,
  );
}

export function isLaidOut(node: Node): boolean {
  return node.type.name === 'paragraph' || node.type.name === 'heading';
}

function formatWholeDocumentMark(view: EditorView, type: MarkType, mark: Mark | null): boolean {
  return formatWholeDocument(view, (node, parent) => {
    if (!node.isInline || !parent.type.allowsMarkType(type)) return node;
    const marks = mark ? mark.addToSet(node.marks) : type.removeFromSet(node.marks);
    return marks === node.marks || sameMarks(marks, node.marks) ? node : node.mark(marks);
  });
}

function sameMarks(one: readonly Mark[], other: readonly Mark[]): boolean {
  return one.length === other.length && one.every((mark, index) => mark.eq(other[index]!));
}

/** Switches a mark over the selection, for the text typed next, or with everything selected over the whole book. */
export function toggleTextMark(view: EditorView, type: MarkType): boolean {
  if (!selectsEverything(view.state)) return runCommand(view, toggleMark(type));
  const { doc } = view.state;
  return formatWholeDocumentMark(view, type, doc.rangeHasMark(0, doc.content.size, type) ? null : type.create());
}

/** Sets the attribute of every paragraph and heading that touches the selection; true also when all have it already. */
export function setLayout(view: EditorView, attribute: keyof BlockLayout, value: unknown): boolean {
  const { state } = view;
  const { from, to } = state.selection;
  const tr = state.tr;
  state.doc.nodesBetween(from, to, (node, position) => {
    if (isLaidOut(node) && node.attrs[attribute] !== value) tr.setNodeAttribute(position, attribute, value);
  });
  if (tr.docChanged) view.dispatch(tr);
  return true;
}

/** Turns the selected text blocks into another type, with their text and marks but none of their layout. */
export function setBlock(view: EditorView, name: 'paragraph' | 'heading', attributes?: { level: number }): boolean {
  const type = view.state.schema.nodes[name]!;
  if (!selectsEverything(view.state)) return runCommand(view, setBlockType(type, attributes));
  const { doc } = view.state;
  // Each block in a document of its own: in the whole book every step would copy all of it.
  const blocks = doc.children.flatMap(block => {
    const alone = new Transform(doc.copy(Fragment.from(block)));
    return alone.setBlockType(0, block.nodeSize, type, attributes).docChanged ? alone.doc.children : block;
  });
  if (blocks.every((block, index) => block === doc.child(index))) return false;
  replaceDocument(view, doc.copy(Fragment.from(blocks)));
  view.focus();
  return true;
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
  for (let depth = $from.depth; depth > 0; depth--) if ($from.node(depth).type === blockquote) return lift(state, dispatch);
  return wrapIn(blockquote!)(state, dispatch);
}

/**
 * Sets or removes a mark that carries a value. With the caret in a heading a font goes over the whole heading; elsewhere
 * it only waits for the text typed next, which changes no document.
 */
export function applyAttrMark(view: EditorView, type: MarkType | undefined, attributes: Record<string, unknown>, clear = false): boolean {
  if (!type) {
    console.warn('[Tintenkate] Diese Formatierung kennt das Schreibblatt nicht:', attributes);
    return false;
  }
  const mark = clear ? null : type.create(attributes);
  const { state } = view;
  if (selectsEverything(state)) return formatWholeDocumentMark(view, type, mark);
  const { from, to, empty, $from } = state.selection;
  const tr = state.tr;
  if (!empty) {
    setMark(from, to);
    tr.setSelection(TextSelection.between(tr.doc.resolve(from), tr.doc.resolve(to)));
    view.dispatch(tr);
    view.focus();
  } else if ($from.parent.type.name === 'heading' && $from.parent.content.size && /^font(Family|Size)$/.test(type.name)) {
    setMark($from.start(), $from.end());
    if (tr.docChanged) view.dispatch(tr);
    view.focus();
  } else {
    tr.removeStoredMark(type);
    if (mark) tr.addStoredMark(mark);
    view.dispatch(tr);
  }
  return true;

  function setMark(from: number, to: number) {
    tr.removeMark(from, to, type);
    if (mark) tr.addMark(from, to, mark);
  }
}
