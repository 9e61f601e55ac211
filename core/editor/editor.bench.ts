import { baseKeymap } from 'prosemirror-commands';
import { history } from 'prosemirror-history';
import { keymap } from 'prosemirror-keymap';
import { DOMParser, Schema } from 'prosemirror-model';
import { EditorState } from 'prosemirror-state';
import { EditorView } from 'prosemirror-view';
import { parseInert } from '../../lib/clean-html';
import { inventBook, type Measure, pause } from '../../lib/measure';
import { el } from '../../lib/ui/dom';
import { createPmEditor } from './sheet/sheet';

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

/** Opens a book of a million characters on the sheet and on the bare framework. To be run in the studio's page. */
export async function measureEditor(): Promise<Measure[]> {
  const html = inventBook(1_000_000);
  const bare: number[] = [];
  const sheet: number[] = [];
  for (let round = 0; round < 3; round++) {
    bare.push(await timeToCaret(openBare, html));
    sheet.push(await timeToCaret(openSheet, html));
  }
  return [
    { name: 'Buch öffnen gegen den bloßen Editor', value: Math.min(...sheet) / Math.min(...bare), limit: 2, unit: '×' },
    { name: 'Fenster steht beim Abholen des Textes', value: takeText(html), limit: 50, unit: 'ms' },
  ];
}

async function timeToCaret(open: (html: string) => EditorView, html: string): Promise<number> {
  await pause(200);
  const start = performance.now();
  const view = open(html);
  view.focus();
  await new Promise(resolve => requestAnimationFrame(() => setTimeout(resolve)));
  const time = performance.now() - start;
  view.destroy();
  return time;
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
