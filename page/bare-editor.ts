// The yardstick of `npm run bench`: a page that holds the editor framework and a book, and nothing of the studio.
import { baseKeymap } from 'prosemirror-commands';
import { history } from 'prosemirror-history';
import { keymap } from 'prosemirror-keymap';
import { DOMParser, Schema } from 'prosemirror-model';
import { EditorState } from 'prosemirror-state';
import { EditorView } from 'prosemirror-view';
import { readStrict } from '../lib/store/indexed-store';

const schema = new Schema({
  nodes: {
    doc: { content: 'block+' },
    paragraph: { group: 'block', content: 'text*', parseDOM: [{ tag: 'p' }], toDOM: () => ['p', 0] },
    heading: { group: 'block', content: 'text*', parseDOM: [{ tag: 'h2' }], toDOM: () => ['h2', 0] },
    text: {},
  },
});

const html = String(await readStrict('messung.text'));
const doc = DOMParser.fromSchema(schema).parse(new window.DOMParser().parseFromString(html, 'text/html').body);
const bareView = new EditorView(document.body, { state: EditorState.create({ doc, plugins: [history(), keymap(baseKeymap)] }) });
bareView.focus();
Object.assign(window, { bareView });
