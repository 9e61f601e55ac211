import { baseKeymap } from 'prosemirror-commands';
import { history } from 'prosemirror-history';
import { keymap } from 'prosemirror-keymap';
import { DOMParser, Schema } from 'prosemirror-model';
import { EditorState, Selection } from 'prosemirror-state';
import { EditorView } from 'prosemirror-view';
import { parseInert } from '../../lib/clean-html';
import { inventBook, type Measure } from '../../lib/measure';
import { el } from '../../lib/ui/dom';
import { createPmEditor } from './sheet';

/** The framework with nothing of ours: what this machine can do at best. */
const bareSchema = new Schema({
  nodes: {
    doc: { content: 'block+' },
    paragraph: { group: 'block', content: 'text*', parseDOM: [{ tag: 'p' }], toDOM: () => ['p', 0] },
    heading: { group: 'block', content: 'text*', parseDOM: [{ tag: 'h2' }], toDOM: () => ['h2', 0] },
    text: {},
  },
});

const stack = () => document.getElementById('pagesStack')!;

function openBare(html: string): EditorView {
  const element = el('div', { class: 'page-editor' });
  stack().replaceChildren(el('article', { class: 'paper continuous-paper' }, element));
  const doc = DOMParser.fromSchema(bareSchema).parse(parseInert(html), { preserveWhitespace: true });
  const state = EditorState.create({ doc, plugins: [history(), keymap(baseKeymap)] });
  return new EditorView({ mount: element }, { state, attributes: { class: 'page-editor' } });
}

/** The sheet with everything in the house that listens to it. */
function openSheet(html: string): EditorView {
  window.EditorBridge!.mountContinuousEditor(stack(), html);
  return window.EditorBridge!.getEditor()!.view;
}

/** The same with as many marks of the live analysis as the sheet draws, around the caret. */
function openMarked(html: string): EditorView {
  const view = openSheet(html);
  const blocks = [...view.dom.children];
  const middle = blocks.length >> 1;
  const items = ['Nebel', 'Herbst', 'Marsch', 'Deiche'].map(word => ({ word }));
  window.EditorBridge!.setDiagnosticHighlights('repetition', items, blocks.slice(middle - 60, middle + 120));
  return view;
}

/**
 * Types in a book of a million characters, in the studio and on the bare framework, and opens it in both. To be run in the
 * studio's page.
 */
export async function measureEditor(): Promise<Measure[]> {
  const html = inventBook(1_000_000);
  const bare: Measured[] = [];
  const sheet: Measured[] = [];
  const marked: Measured[] = [];
  for (let round = 0; round < 3; round++) {
    marked.push(await measure(openMarked, html));
    bare.push(await measure(openBare, html));
    sheet.push(await measure(openSheet, html));
  }
  const best = (of: Measured[], value: keyof Measured) => Math.min(...of.map(measured => measured[value]));
  return [
    { name: 'Tastendruck gegen den bloßen Editor', value: best(sheet, 'key') / best(bare, 'key'), limit: 1, unit: '×' },
    { name: 'Tastendruck mit 1200 Marken gegen den bloßen Editor', value: best(marked, 'key') / best(bare, 'key'), limit: 1, unit: '×' },
    { name: 'Buch öffnen gegen den bloßen Editor', value: best(sheet, 'open') / best(bare, 'open'), limit: 2, unit: '×' },
    { name: 'Fenster steht beim Abholen des Textes', value: takeText(html), limit: 50, unit: 'ms' },
  ];
}

/** Types in the same book with paragraph marks and key sounds; ornament and status line are always on. */
export async function measureComforts(): Promise<Measure[]> {
  const html = inventBook(1_000_000);
  const keys = { bare: [] as number[], comfortable: [] as number[] };
  for (let round = 0; round < 3; round++) {
    keys.bare.push((await measure(openBare, html)).key);
    window.TintenkateWritingComfort!.toggleMarks();
    window.setTypewriterSoundModel!('olympia');
    keys.comfortable.push((await measure(openSheet, html)).key);
    window.TintenkateWritingComfort!.toggleMarks();
    window.setTypewriterSoundModel!('off');
  }
  const value = Math.min(...keys.comfortable) / Math.min(...keys.bare);
  return [{ name: 'Tastendruck mit Klang und ¶ gegen den bloßen Editor', value, limit: 1, unit: '×' }];
}

interface Measured {
  key: number;
  open: number;
}

async function measure(open: (html: string) => EditorView, html: string): Promise<Measured> {
  let start = performance.now();
  const view = open(html);
  view.dom.getBoundingClientRect();
  const opened = performance.now() - start;

  const { doc, tr } = view.state;
  view.focus();
  view.dispatch(tr.setSelection(Selection.near(doc.resolve(doc.content.size >> 1))));
  const keys: number[] = [];
  for (let key = 0; key < 80; key++) {
    await new Promise(requestAnimationFrame);
    start = performance.now();
    await press('abcdefg '[key % 8]!, view.dom);
    keys.push(performance.now() - start);
  }
  view.destroy();
  // The lower quartile: whatever else the machine does only makes a key slower.
  return { key: keys.sort((a, b) => a - b)[keys.length >> 2]!, open: opened };
}

/** A key as the browser delivers it: the framework is asked first, then the browser writes the letter and draws the line. */
async function press(letter: string, element: HTMLElement) {
  const event = { key: letter, charCode: letter.charCodeAt(0), bubbles: true, cancelable: true };
  element.dispatchEvent(new KeyboardEvent('keydown', event));
  if (element.dispatchEvent(new KeyboardEvent('keypress', event))) document.execCommand('insertText', false, letter);
  await null;
  element.getBoundingClientRect();
}

/** The longer one of taking the whole text for the first time and taking it after one more change. */
function takeText(html: string): number {
  const editor = createPmEditor({ element: el('div'), content: html });
  const times = [0, 1].map(() => {
    editor.view.dispatch(editor.state.tr.insertText('x', 5));
    const start = performance.now();
    editor.getHTML();
    return performance.now() - start;
  });
  editor.destroy();
  return Math.max(...times);
}
