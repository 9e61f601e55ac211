import { baseKeymap } from 'prosemirror-commands';
import { history } from 'prosemirror-history';
import { keymap } from 'prosemirror-keymap';
import { DOMParser, Schema } from 'prosemirror-model';
import { EditorState, Selection } from 'prosemirror-state';
import { EditorView } from 'prosemirror-view';
import { parseInert } from '../../lib/clean-html';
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

function openBare(element: HTMLElement, html: string): EditorView {
  const doc = DOMParser.fromSchema(bareSchema).parse(parseInert(html), { preserveWhitespace: true });
  return new EditorView(
    { mount: element },
    { state: EditorState.create({ doc, plugins: [history(), keymap(baseKeymap)] }), attributes: { class: 'page-editor' } },
  );
}

const openSheet = (element: HTMLElement, html: string) => createPmEditor({ element, content: html }).view;

/**
 * Types in a book of a million characters, on the sheet and on the bare framework, and opens it on both. To be run in the
 * studio's page; the first two numbers are sheet against framework, the last is the longest block in 50 ms.
 */
export async function measureEditor(): Promise<Record<string, number>> {
  const html = inventBook(1_000_000);
  const rounds = { bare: [] as Measured[], sheet: [] as Measured[] };
  for (let round = 0; round < 3; round++) {
    rounds.bare.push(await measure(openBare, html));
    rounds.sheet.push(await measure(openSheet, html));
  }
  const best = (of: Measured[], value: keyof Measured) => Math.min(...of.map(measured => measured[value]));
  return {
    Tastendruck: best(rounds.sheet, 'key') / best(rounds.bare, 'key'),
    'Buch öffnen': best(rounds.sheet, 'open') / best(rounds.bare, 'open'),
    'Text abholen': takeText(html) / 50,
  };
}

interface Measured {
  key: number;
  open: number;
}

async function measure(open: (element: HTMLElement, html: string) => EditorView, html: string): Promise<Measured> {
  const element = document.createElement('div');
  document.querySelector('#pagesStack .paper')!.replaceChildren(element);
  let start = performance.now();
  const view = open(element, html);
  element.getBoundingClientRect();
  const opened = performance.now() - start;

  const { state } = view;
  view.focus();
  view.dispatch(state.tr.setSelection(Selection.near(state.doc.resolve(state.doc.content.size >> 1))));
  const keys: number[] = [];
  for (let key = 0; key < 60; key++) {
    await new Promise(requestAnimationFrame);
    start = performance.now();
    await press('abcdefg '[key % 8]!, element);
    keys.push(performance.now() - start);
  }
  view.destroy();
  return { key: keys.sort((a, b) => a - b)[keys.length >> 1]!, open: opened };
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
  const editor = createPmEditor({ element: document.createElement('div'), content: html });
  const times = [0, 1].map(() => {
    editor.view.dispatch(editor.state.tr.insertText('x', 5));
    const start = performance.now();
    editor.getHTML();
    return performance.now() - start;
  });
  editor.destroy();
  return Math.max(...times);
}

function inventBook(characters: number): string {
  const sentence = 'Der Nebel kam in jenem Herbst früher als sonst über die Marsch und legte sich auf Deiche und Gräben. ';
  let html = '';
  for (let block = 0; html.length < characters; block++) {
    html += block % 60 ? `<p>${sentence.repeat(1 + ((block * 7) % 5))}</p>` : `<h2>Kapitel ${1 + block / 60}</h2>`;
  }
  return html;
}
