// @vitest-environment jsdom
import { beforeEach, expect, test, vi } from 'vitest';
import { bridge, installBridge } from '../bridge';
import type { MarksIn } from '../published';
import { drawMarks } from './drawn-marks';
import { installKit } from './kit';

const stack = document.body.appendChild(document.createElement('div'));
const open = (html: string) => bridge.mountContinuousEditor(stack, html);
const drawn = () => [...stack.querySelectorAll('[class^=marks-]')].map(({ className, textContent }) => `${className}: ${textContent}`);

const marks =
  (word: string): MarksIn =>
  ({ textContent }) =>
    [...textContent.matchAll(RegExp(word, 'g'))].map(({ index }) => ({
      from: index,
      to: index + word.length,
      attributes: { class: `marks-${word}` },
    }));

beforeEach(() => {
  installKit();
  installBridge();
  // Nothing has a place here, and the window shows the start of the text.
  document.elementFromPoint = () => null;
});

test('two tools mark the text at the same time, and one that ends leaves the other its marks', async () => {
  open('<h2>Ebbe</h2><p>Die Flut kam.</p>');
  drawMarks('first', marks('Ebbe'));
  drawMarks('second', marks('Flut'));
  expect(drawn()).toEqual(['marks-Ebbe: Ebbe', 'marks-Flut: Flut']);

  const { view } = bridge.getEditor()!;
  view.dispatch(view.state.tr.insertText('Flut und ', 7));
  view.dispatch(view.state.tr.insertText('x', 3).split(18));
  expect(drawn()).toEqual(['marks-Flut: Flut', 'marks-Flut: Flut']);
  expect(bridge.getHTML()).not.toContain('marks-');

  // Each chapter that is opened is a new sheet. Of a long one only what is in sight is looked at.
  open('<p>Ebbe, Flut</p>'.repeat(400));
  await vi.waitFor(() => expect(drawn().slice(0, 2)).toEqual(['marks-Ebbe: Ebbe', 'marks-Flut: Flut']));
  expect(drawn().length).toBeLessThan(400);

  drawMarks('first', null);
  expect(new Set(drawn())).toEqual(new Set(['marks-Flut: Flut']));
  drawMarks('second', null);
  expect(drawn()).toEqual([]);
});
