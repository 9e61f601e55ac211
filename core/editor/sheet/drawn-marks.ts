import type { Node } from 'prosemirror-model';
import { Plugin, PluginKey, type Transaction } from 'prosemirror-state';
import { Decoration, DecorationSet, type EditorView } from 'prosemirror-view';
import { oncePerFrame } from '../../../lib/async/once-per-frame';
import type { MarksIn, TextMark } from '../published';
import { takeCaret } from './caret';
import { changedRanges, type Range } from './changed-ranges';
import { liveSheet } from './live-sheet';

/** So many blocks above and below the window are marked too, so that scrolling finds them ready. */
const MARGIN = 30;

/** Each with what it has found in paragraphs that still stand. */
const tools = new Map<string, { marksIn: MarksIn; found: WeakMap<Node, readonly TextMark[]> }>();

/** The marks around the window; null while they have yet to be drawn. */
type Drawn = (Range & { marks: DecorationSet }) | null;

const key = new PluginKey<Drawn>('drawnMarks');

/**
 * Marks passages on the sheet, and on every one that follows, until it is called with null. `marksIn` is asked for each paragraph and
 * heading in sight, and again for one that changes. Tools with different names draw side by side. Document, undo history and saves know
 * nothing of the marks.
 */
export function drawMarks(name: string, marksIn: MarksIn | null) {
  if (marksIn) tools.set(name, { marksIn, found: new WeakMap() });
  else tools.delete(name);
  // A sheet that was out of sight gets the focus when it is back.
  for (const type of ['scroll', 'resize', 'focusin']) {
    if (tools.size) addEventListener(type, followWindow, true);
    else removeEventListener(type, followWindow, true);
  }
  const view = liveSheet()?.view;
  if (view) draw(view);
}

const followWindow = oncePerFrame(() => {
  const view = liveSheet()?.view;
  if (!view || !tools.size) return;
  const drawn = key.getState(view.state);
  const shown = inWindow(view);
  if (!drawn || shown.from < drawn.from || shown.to > drawn.to) draw(view);
});

function inWindow(view: EditorView): Range {
  const box = view.dom.getBoundingClientRect();
  const left = box.left + box.width / 2;
  const positionAt = (y: number) => view.posAtCoords({ left, top: Math.max(box.top + 1, Math.min(y, box.bottom - 1)) })?.pos ?? 0;
  const from = positionAt(0);
  return { from, to: Math.max(from, positionAt(innerHeight)) };
}

function draw(view: EditorView) {
  // First, because this may bring a letter, too.
  takeCaret(view);
  const shown = tools.size ? inWindow(view) : null;
  view.dispatch(view.state.tr.setMeta(key, shown).setMeta('addToHistory', false));
}

export function drawnMarksPlugin(): Plugin {
  return new Plugin<Drawn>({
    key,
    state: { init: () => null, apply: afterChange },
    props: { decorations: state => key.getState(state)?.marks },
    view() {
      if (tools.size) followWindow();
      return { update: view => void (tools.size && !key.getState(view.state) && followWindow()) };
    },
  });
}

function afterChange(tr: Transaction, drawn: Drawn): Drawn {
  const { doc, mapping } = tr;
  const shown: Range | null | undefined = tr.getMeta(key);
  if (shown !== undefined) return shown && drawAround(doc, shown);
  const changed = drawn && tr.docChanged ? changedRanges([tr]) : [];
  if (!drawn || !changed.length) return drawn;
  const from = Math.min(...changed.map(({ from }) => from));
  const to = Math.max(...changed.map(({ to }) => to));
  // So much is drawn anew with the next frame.
  if (doc.resolve(to).index(0) - doc.resolve(from).index(0) > MARGIN) return null;
  let marks = drawn.marks.map(mapping, doc);
  for (const [paragraph, position] of paragraphs(doc, from, to)) {
    marks = marks.remove(marks.find(position, position + paragraph.nodeSize)).add(doc, marksOf(paragraph, position));
  }
  return { from: mapping.map(drawn.from, -1), to: mapping.map(drawn.to), marks };
}

function drawAround(doc: Node, shown: Range): Drawn {
  const $from = doc.resolve(shown.from);
  const from = $from.posAtIndex(Math.max(0, $from.index(0) - MARGIN), 0);
  const to = $from.posAtIndex(Math.min(doc.childCount, doc.resolve(shown.to).index(0) + 1 + MARGIN), 0);
  const marks = paragraphs(doc, from, to).flatMap(([paragraph, position]) => marksOf(paragraph, position));
  return { from, to, marks: DecorationSet.create(doc, marks) };
}

function paragraphs(doc: Node, from: number, to: number): [Node, number][] {
  const found: [Node, number][] = [];
  doc.nodesBetween(from, to, (node, position) => {
    if (node.isTextblock) found.push([node, position]);
    return !node.isTextblock;
  });
  return found;
}

function marksOf(paragraph: Node, position: number): Decoration[] {
  return [...tools.values()].flatMap(({ marksIn, found }) => {
    let marks = found.get(paragraph);
    if (!marks) found.set(paragraph, (marks = marksIn(paragraph)));
    return marks.map(({ from, to, attributes }) => Decoration.inline(position + 1 + from, position + 1 + to, attributes));
  });
}
