// @vitest-environment jsdom
import { beforeEach, expect, test } from 'vitest';
import { bridge, installBridge } from '../bridge';
import { installKit } from './kit';
import { keepUndoSteps, resumeUndoSteps } from './undo-steps';

const stack = document.body.appendChild(document.createElement('div'));

/** Leaves one text for another, as a change of chapter does. */
function goTo(from: string, to: string, html: string, inBook?: string) {
  keepUndoSteps(from, inBook);
  bridge.mountContinuousEditor(stack, html);
  resumeUndoSteps(to, html);
}

/** Deletes the blocks from this one on. */
function cutFrom(index: number) {
  const { view, state } = bridge.getEditor()!;
  const start = state.doc.children.slice(0, index).reduce((sum, { nodeSize }) => sum + nodeSize, 0);
  view.dispatch(state.tr.delete(start, state.doc.content.size));
}

const taken = () => bridge.getEditor()!.commands.undo();

beforeEach(() => {
  installKit();
  installBridge();
  bridge.destroy();
});

test('what was cut from a chapter can be taken back after another one was open, and stands before what has moved up meanwhile', () => {
  goTo('', 'a', '<h2>Ebbe</h2><p>Eins.</p><p>Zwei.</p><hr>');
  cutFrom(2);
  const movedUp = '<h2>Ebbe</h2><p>Eins.</p><p>Drei.</p>';
  goTo('a', 'b', '<h2>Flut</h2><p>Fünf.</p>', movedUp);
  expect(taken()).toBe(false);
  goTo('b', 'a', movedUp);
  expect(taken()).toBe(true);
  expect(bridge.getHTML()).toBe('<h2>Ebbe</h2><p>Eins.</p><p>Zwei.</p><hr><p>Drei.</p>');
  // The way back is kept as well.
  goTo('a', 'b', '<h2>Flut</h2>');
  goTo('b', 'a', '<h2>Ebbe</h2><p>Eins.</p><p>Zwei.</p><hr><p>Drei.</p>');
  bridge.getEditor()!.commands.redo();
  expect(bridge.getHTML()).toBe('<h2>Ebbe</h2><p>Eins.</p><p>Drei.</p>');
});

test.each([
  ['a renamed person', 'a', '<h2>Ebbe</h2><p>Hanna ging.</p>'],
  ['another title', 'a', '<h2>Flut</h2><p>Anna ging.</p>'],
  ['another look', 'a', '<h2>Ebbe</h2><p><em>Anna</em> ging.</p>'],
  ['a new first line', 'a', '<p>Neu.</p><h2>Ebbe</h2><p>Anna ging.</p>'],
  ['a cut', 'a', '<h2>Ebbe</h2>'],
  ['what was cut back from a saved version', 'a', '<h2>Ebbe</h2><p>Anna ging.</p><p>Zwei.</p>'],
  ['the same text elsewhere', 'copy', '<h2>Ebbe</h2><p>Anna ging.</p>'],
])('with %s the undo history begins anew', (_, place, html) => {
  goTo('', 'a', '<h2>Ebbe</h2><p>Anna ging.</p><p>Zwei.</p>');
  cutFrom(2);
  goTo('a', place, html);
  expect(taken()).toBe(false);
  expect(bridge.getHTML()).toBe(html);
});

test('a pasted picture without a description, which comes back with an empty one, ends no undo history', () => {
  goTo('', 'a', '<h2>Ebbe</h2><img src="data:image/png;base64,AAAA"><p>Anna ging.</p>');
  cutFrom(2);
  goTo('a', 'b', '<h2>Flut</h2>');
  goTo('b', 'a', '<h2>Ebbe</h2><img src="data:image/png;base64,AAAA" alt="">');
  expect(taken()).toBe(true);
  expect(bridge.getHTML()).toContain('Anna ging.');
});

test('steps that hold many photos are forgotten, the oldest first', () => {
  const places = ['', 'a', 'b', 'c'];
  for (const [index, place] of places.entries()) {
    goTo(places[index - 1] ?? '', place, `<p>${place}</p>`);
    const { view, state } = bridge.getEditor()!;
    const photo = state.schema.nodes.image!.create({ src: `data:image/png;base64,${index}${'A'.repeat(20_000_000)}` });
    view.dispatch(state.tr.insert(state.doc.content.size, photo));
    cutFrom(1);
  }
  const canUndo = (place: string, index: number) => {
    goTo(places.at(index - 1)!, place, `<p>${place}</p>`);
    return bridge.getEditor()!.commands.canUndo();
  };
  expect(places.map(canUndo)).toEqual([false, false, true, true]);
});
