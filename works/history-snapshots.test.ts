import { expect, test } from 'vitest';
import { HistorySnapshots } from './history-snapshots';

const step = (text: string, workId = 'a') => ({ workId, pages: [text], editorIndex: 0, caret: 0, scroll: 0 });
const textOf = (snapshot?: { pages: readonly string[] }) => snapshot?.pages[0];

test('steps go back and forth, and writing after an undo forgets what was undone', () => {
  const history = new HistorySnapshots();
  for (const text of ['eins', 'zwei', 'zwei', 'drei']) history.add(step(text), 20);
  expect([textOf(history.undo()), textOf(history.undo()), history.undo()]).toEqual(['zwei', 'eins', undefined]);
  expect([textOf(history.redo()), textOf(history.redo()), history.redo()]).toEqual(['zwei', 'drei', undefined]);
  history.undo();
  history.add(step('neu'), 20);
  expect([history.canRedo, textOf(history.undo())]).toEqual([false, 'zwei']);
});

test('a book that grows long keeps fewer steps, and the newest is where the author stands', () => {
  const history = new HistorySnapshots();
  for (let count = 1; count <= 21; count++) history.add(step(`${count}`), 20);
  history.add(step('lang'), 8);
  const back = [];
  while (history.canUndo) back.push(textOf(history.undo()));
  expect(back).toEqual(['21', '20', '19', '18', '17', '16', '15']);
});

test('no step of one work is ever applied to another', () => {
  const history = new HistorySnapshots();
  history.add(step('eins'), 20);
  history.add(step('zwei'), 20);
  history.keepOnly('b');
  expect(history.undo()).toBeUndefined();
});
