import type { Node } from 'prosemirror-model';
import { type EditorState, Plugin, PluginKey, type Transaction } from 'prosemirror-state';
import type { Mappable } from 'prosemirror-transform';
import { Decoration, DecorationSet, type EditorView } from 'prosemirror-view';
import { inAnyTyping } from '../../../lib/text';
import type { DiagnosticItem, DiagnosticKind } from '../published';
import { takeCaret } from './caret';
import type { Range } from './changed-ranges';

interface Group {
  items: readonly DiagnosticItem[];
  /** The stretches that the analysis has looked at. */
  ranges: readonly Range[];
}

interface Marks {
  groups: ReadonlyMap<string, Group>;
  drawn: DecorationSet;
}

interface Request extends Group {
  kind: DiagnosticKind;
}

const mostMarks = 1200;
const key = new PluginKey<Marks>('tintenkate-diagnostics');

/** Draws the words that the live analysis has found. An edit only moves the marks; searching waits for the next request. */
export function diagnosticsPlugin() {
  return new Plugin<Marks>({
    key,
    state: {
      init: () => ({ groups: new Map(), drawn: DecorationSet.empty }),
      apply: follow,
    },
    props: { decorations: state => key.getState(state)!.drawn },
  });
}

function follow(tr: Transaction, marks: Marks): Marks {
  const request: Request | undefined = tr.getMeta(key);
  if (!request && (!tr.docChanged || !marks.groups.size)) return marks;
  const groups = new Map<string, Group>();
  for (const [kind, group] of marks.groups) {
    groups.set(kind, tr.docChanged ? { ...group, ranges: group.ranges.map(range => mapRange(range, tr.mapping, tr.doc)) } : group);
  }
  if (!request) return { groups, drawn: marks.drawn.map(tr.mapping, tr.doc) };
  groups.set(request.kind, { items: request.items, ranges: request.ranges });
  return { groups, drawn: draw(tr.doc, groups) };
}

/** Text typed at either edge of a range falls inside it. */
function mapRange({ from, to }: Range, mapping: Mappable, doc: Node): Range {
  return clamp({ from: mapping.map(from, -1), to: mapping.map(to, 1) }, doc);
}

function clamp({ from, to }: Range, doc: Node): Range {
  const size = doc.content.size;
  return { from: Math.max(0, Math.min(from, size)), to: Math.max(0, Math.min(to, size)) };
}

interface Rule {
  kind: string;
  item: DiagnosticItem;
  pattern: RegExp;
  ranges: readonly Range[];
}

function draw(doc: Node, groups: ReadonlyMap<string, Group>): DecorationSet {
  const rules: Rule[] = [];
  const all: Range[] = [];
  for (const [kind, group] of groups) {
    const ranges = group.ranges.map(range => clamp(range, doc)).filter(({ from, to }) => from < to);
    if (!ranges.length) continue;
    all.push(...ranges);
    for (const item of group.items) {
      const pattern = wordPattern(item.word);
      if (pattern) rules.push({ kind, item, pattern, ranges });
    }
  }
  if (!rules.length) return DecorationSet.empty;

  const marks: Decoration[] = [];
  const seen = new Set<number>();
  let repetitions = 0;
  for (const { from, to } of all) {
    doc.nodesBetween(from, to, (node, position) => {
      if (!node.isTextblock) return marks.length < mostMarks;
      if (seen.has(position)) return false;
      seen.add(position);
      const text = blockText(node);
      for (const rule of rules) {
        for (const match of text.matchAll(rule.pattern)) {
          if (marks.length >= mostMarks) return false;
          const start = position + 1 + match.index;
          const end = start + match[0].length;
          if (!rule.ranges.some(range => range.from <= start && end <= range.to)) continue;
          marks.push(drawMark(rule, start, end, match[0], rule.kind === 'repetition' ? ++repetitions : 0));
        }
      }
      return false;
    });
  }
  return DecorationSet.create(doc, marks);
}

function drawMark({ kind, item }: Rule, from: number, to: number, word: string, number: number): Decoration {
  const place = { 'data-diagnostic-from': String(from), 'data-diagnostic-to': String(to), 'data-diagnostic-word': word };
  return Decoration.inline(
    from,
    to,
    kind === 'repetition'
      ? {
          nodeName: 'mark',
          class: 'rep-inline-mark',
          title: 'Wortwiederholung – anklicken für Alternativen',
          ...place,
          'data-rep-word': word,
          'data-rep-idx': String(number),
        }
      : {
          nodeName: 'mark',
          class: 'spell-inline-mark',
          title: 'Rechtschreibung – anklicken für Korrekturvorschläge',
          ...place,
          'data-spell-wrong': word,
          'data-spell-correct': item.correct ?? '',
          'data-spell-reason': item.reason || 'Rechtschreibung',
        },
    { word },
  );
}

/** Finds a word literally, in any letter case and only as a whole word. An empty word has no pattern. */
function wordPattern(word: string): RegExp | null {
  const literal = inAnyTyping(word);
  return literal ? new RegExp(`(?<![\\p{L}\\p{N}_])${literal}(?![\\p{L}\\p{N}_])`, 'giu') : null;
}

/** A block's text in which index i is document position i: inline objects count as placeholders of their size. */
export function blockText(block: Node): string {
  return block.children.map(child => child.text ?? '\ufffc'.repeat(child.nodeSize)).join('');
}

function request(state: EditorState, request: Request): Transaction {
  return state.tr.setMeta(key, request).setMeta('addToHistory', false);
}

export function setDiagnosticHighlights(
  view: EditorView,
  kind: DiagnosticKind,
  items: readonly DiagnosticItem[],
  roots?: readonly Element[] | null,
): boolean {
  takeCaret(view);
  const everything = { from: 0, to: view.state.doc.content.size };
  const ranges = roots ? [...roots].flatMap(root => rangeOf(view, root) ?? []) : [everything];
  view.dispatch(request(view.state, { kind, items, ranges }));
  return true;
}

function rangeOf(view: EditorView, root: Element): Range | null {
  if (root.contains(view.dom)) return { from: 0, to: view.state.doc.content.size };
  if (!view.dom.contains(root)) return null;
  return { from: view.posAtDOM(root, 0), to: view.posAtDOM(root, root.childNodes.length) };
}

export function removeDiagnosticWord(view: EditorView, kind: DiagnosticKind, word: string): boolean {
  const group = key.getState(view.state)!.groups.get(kind);
  if (!group) return true;
  const same = word.toLocaleLowerCase('de');
  const items = group.items.filter(item => item.word.toLocaleLowerCase('de') !== same);
  view.dispatch(request(view.state, { kind, items, ranges: group.ranges }));
  return true;
}

/** Replaces the first occurrence in the whole text. */
export function replaceDiagnosticWord(view: EditorView, word: string, text: string): boolean {
  const pattern = wordPattern(word);
  let found: Range | null = null;
  if (pattern) {
    view.state.doc.descendants((node, position) => {
      if (found || !node.isTextblock) return !found;
      const match = pattern.exec(blockText(node));
      pattern.lastIndex = 0;
      if (match) found = { from: position + 1 + match.index, to: position + 1 + match.index + match[0].length };
      return false;
    });
  }
  return !!found && replaceText(view, found, text);
}

/**
 * Replaces the word under a drawn mark; declines when the text there is no longer the one that was marked. The element may be only a
 * piece of the word, cut where its formatting changes or another mark begins.
 */
export function replaceDiagnosticMark(view: EditorView, mark: Element, text: string): boolean {
  if (!mark?.isConnected || !view.dom.contains(mark)) return false;
  try {
    const word = mark.getAttribute('data-diagnostic-word');
    const start = view.posAtDOM(mark, 0);
    const drawn = key.getState(view.state)!.drawn.find(start, start, spec => spec.word === word);
    const range = drawn.find(({ to }) => start < to);
    return !!range && view.state.doc.textBetween(range.from, range.to, '\n', '\ufffc') === word && replaceText(view, range, text);
  } catch {
    return false;
  }
}

/** The new text takes the old one's formatting letter by letter, so that an initial stays one letter. */
function replaceText(view: EditorView, { from, to }: Range, text: string): boolean {
  const { doc, schema, tr } = view.state;
  const parts: Node[] = [];
  doc.slice(from, to).content.forEach((old, offset) => {
    const end = offset + old.nodeSize;
    const part = text.slice(offset, from + end < to ? end : undefined);
    if (part) parts.push(schema.text(part, old.marks));
  });
  view.dispatch(tr.replaceWith(from, to, parts));
  return true;
}
