// @vitest-environment jsdom
import { beforeEach, expect, test, vi } from 'vitest';
import { bridge, installBridge } from '../bridge';
import { installKit } from './kit';

const stack = document.body.appendChild(document.createElement('div'));
const view = () => bridge.getEditor()!.view;
const write = (text: string, behind: string) => {
  let place = 0;
  view().state.doc.descendants((node, position) => {
    if (node.isText && node.text!.includes(behind)) place = position + node.text!.indexOf(behind) + behind.length;
  });
  view().dispatch(view().state.tr.insertText(text, place));
};
/** The text with the place of each tab that leads to one, in em. */
const shown = () =>
  [...stack.querySelectorAll('.page-editor > *')].map(({ innerHTML }) =>
    innerHTML.replace(/<span [^>]*data-tab-stop="(\d+)"[^>]*>\t<\/span>/g, '[$1]').replace(/<[^>]*>/g, ''),
  );

beforeEach(() => {
  installKit();
  installBridge();
});

test('a list with tabs has its columns on the sheet, and finds them again in the pause after a change', () => {
  vi.useFakeTimers();
  bridge.mountContinuousEditor(
    stack,
    '<p>Regen.</p><p>Jo\tSohn</p><p>Ole\tHund</p><h2>Diener</h2><p>Jan\tKnecht</p><p>Wilhelmine\tKöchin</p>',
  );
  const servants = ['Diener', 'Jan[7]Knecht', 'Wilhelmine[7]Köchin'];
  expect(shown()).toEqual(['Regen.', 'Jo[3]Sohn', 'Ole[3]Hund', ...servants]);
  write('hannes', 'Jo');
  expect(shown().slice(1, 3)).toEqual(['Johannes[3]Sohn', 'Ole[3]Hund']);
  bridge.getEditor()!.commands.appendHtml('<p>Hans Hinrich Petersen\tBauer</p>');
  vi.runAllTimers();
  expect(shown()).toEqual([
    ...['Regen.', 'Johannes[6]Sohn', 'Ole[6]Hund'],
    ...['Diener', 'Jan[12]Knecht', 'Wilhelmine[12]Köchin', 'Hans Hinrich Petersen[12]Bauer'],
  ]);
});
