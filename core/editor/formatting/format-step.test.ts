import { history, undo } from 'prosemirror-history';
import { Fragment, Slice } from 'prosemirror-model';
import { EditorState } from 'prosemirror-state';
import { expect, test } from 'vitest';
import { buildSchema } from '../document/schema';
import { FormatStep } from './format-step';

test('undoing a formatting never takes away words that came without a step of their own', () => {
  const schema = buildSchema();
  const blocks = (type: 'paragraph' | 'heading') => ['Eins', 'Zwei'].map(text => schema.nodes[type]!.create(null, schema.text(text)));
  let state = EditorState.create({ doc: schema.nodes.doc!.create(null, blocks('paragraph')), plugins: [history()] });
  const format = () => {
    const slice = new Slice(Fragment.from(blocks('heading')), 0, 0);
    state = state.apply(state.tr.step(new FormatStep(0, state.doc.content.size, slice)));
  };
  const take = () => undo(state, tr => (state = state.apply(tr)));

  format();
  take();
  expect(state.doc.toString()).toBe('doc(paragraph("Eins"), paragraph("Zwei"))');
  format();
  state = state.apply(state.tr.insertText(' neu', 5).setMeta('addToHistory', false));
  take();
  expect(state.doc.textBetween(0, state.doc.content.size, ' ')).toBe('Eins neu Zwei');
});
