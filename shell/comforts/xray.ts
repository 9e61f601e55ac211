import type { EditorView, SheetNode } from '../../core/editor/published';
import { oncePerFrame } from '../../lib/async/once-per-frame';
import { el } from '../../lib/ui/dom';
import { setStatusPill } from './status-pill';
import { findXrayMarks, type XrayMark } from './xray-marks';

/** So many blocks above and below the window are marked too, so that scrolling finds them ready. */
const MARGIN = 30;

const marksOf = new WeakMap<SheetNode, readonly XrayMark[]>();

let active = false;
/** The sheet that carries the marks, and which of its top-level blocks do. */
let shown: { view: EditorView; from: number; to: number } | null = null;
const scheduleUpdate = oncePerFrame(update);

/** Colours speech, filler words and very long sentences on the sheet, or takes the colours away. The text stays as it is. */
export function toggleXray() {
  active = !active;
  setStatusPill('xrayStatusPill', active);
  legend().hidden = !active;
  for (const [target, type] of [
    [window, 'scroll'],
    [window, 'resize'],
    [document, 'focusin'],
  ] as const) {
    target[active ? 'addEventListener' : 'removeEventListener'](type, scheduleUpdate, true);
  }
  if (active) update();
  else clear();
}

function legend(): HTMLElement {
  const present = document.querySelector<HTMLElement>('.xray-legend-bar');
  if (present) return present;
  const dot = (colour: string) => el('span', { class: 'tk-dot', style: `background:${colour}` });
  const bar = el(
    'div',
    { class: 'xray-legend-bar' },
    el('b', {}, '🔬 Röntgen:'),
    el('span', {}, dot('#f5c84b'), 'Dialoge'),
    el('span', {}, dot('#c43828'), '> 25 W.'),
    el('span', {}, dot('#934ab8'), 'Füllwörter'),
    el('button', { type: 'button', title: 'Röntgen-Stilanalyse ausschalten', onclick: toggleXray }, '✕'),
  );
  document.body.append(bar);
  return bar;
}

/** Marks what the window shows. The sheet may be another one than before: every load and every chapter brings a new one. */
function update() {
  const kit = window.EditorKit;
  const view = window.EditorBridge?.getEditor()?.view;
  if (!active || !kit || !view) return;
  const { from, to } = blocksInView(view);
  if (shown?.view === view && shown.from <= from && shown.to >= to) return;
  const isNew = shown?.view !== view;
  if (isNew) clear();
  shown = { view, from: from - MARGIN, to: to + MARGIN };
  // A plugin of the view alone: the sheet's state, its history and what is saved know nothing of it.
  if (isNew) view.setProps({ plugins: [new kit.Plugin({ props: { decorations: state => decorations(state.doc) } })] });
  else view.updateState(view.state);
}

function clear() {
  if (shown && !shown.view.isDestroyed) shown.view.setProps({ plugins: [] });
  shown = null;
}

function blocksInView(view: EditorView): { from: number; to: number } {
  const { doc } = view.state;
  const box = view.dom.getBoundingClientRect();
  const blockAt = (y: number) => {
    const place = view.posAtCoords({ left: box.left + box.width / 2, top: Math.max(box.top + 1, Math.min(y, box.bottom - 1)) });
    return place ? doc.resolve(place.pos).index(0) : 0;
  };
  const from = blockAt(0);
  return { from, to: Math.max(from, blockAt(innerHeight)) };
}

function decorations(doc: SheetNode) {
  const { Decoration, DecorationSet } = window.EditorKit!;
  const marks: InstanceType<typeof Decoration>[] = [];
  const mark = (paragraph: SheetNode, start: number) => {
    for (const { kind, from, to, words } of xrayMarks(paragraph)) {
      const title = words ? { title: `Bandwurmsatz: ${words} Wörter` } : {};
      marks.push(Decoration.inline(start + from, start + to, { class: `xray-${kind}`, ...title }));
    }
  };
  let offset = 0;
  for (let index = 0; shown && index < doc.childCount && index <= shown.to; index++) {
    const block = doc.child(index);
    if (index >= shown.from) eachParagraph(block, offset, mark);
    offset += block.nodeSize;
  }
  return DecorationSet.create(doc, marks);
}

function eachParagraph(block: SheetNode, offset: number, visit: (paragraph: SheetNode, start: number) => void) {
  if (block.type.name === 'paragraph') return visit(block, offset + 1);
  if (block.isTextblock) return;
  block.forEach((child, inner) => {
    eachParagraph(child, offset + 1 + inner, visit);
  });
}

function xrayMarks(paragraph: SheetNode): readonly XrayMark[] {
  let marks = marksOf.get(paragraph);
  if (!marks) marksOf.set(paragraph, (marks = findXrayMarks(paragraph.textBetween(0, paragraph.content.size, '', '\n'))));
  return marks;
}
