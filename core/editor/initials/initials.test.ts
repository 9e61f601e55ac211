// @vitest-environment jsdom

import { undoNoScroll } from 'prosemirror-history';
import { afterAll, expect, test, vi } from 'vitest';
import { blocksFromHtml } from '../../model/blocks/read-blocks';
import { bridge, installBridge } from '../bridge';
import { buildSchema } from '../document/schema';
import { installKit } from '../sheet/kit';
import { findChapterInitialRange } from './initials';

const schema = buildSchema();
const paragraph = (...texts: string[]) =>
  schema.nodes.paragraph!.create(
    null,
    // A mark on every other piece keeps them apart.
    texts.map((text, i) =>
      text === '\n' ? schema.nodes.hard_break!.create() : schema.text(text, i % 2 ? [schema.marks.em!.create()] : []),
    ),
  );

test.each([
  [['Ich beginne.'], 'I'],
  [['»Ärger!«'], '»Ä'],
  [['  „Ich beginne.“'], '„I'],
  [['„', 'I', 'ch bin hier'], '„I'],
  [['›››Nein'], '›››N'],
  [['𝔄lt'], '𝔄'],
  [['„'], null],
  [['››››Nein'], null],
  [['... Ich'], null],
  [['123!!!'], null],
  [['\n', 'Ich'], null],
])('the initial of %j is %j', (texts, initial) => {
  const block = paragraph(...texts);
  const range = findChapterInitialRange(block, 0);
  expect(range && block.textBetween(range.from, range.to)).toBe(initial);
});

const begin = (text: string) => `<p><span class="drop-cap">${text[0]}</span>${text.slice(1)}</p>`;
const one = `<h2>Eins</h2>${begin('Es regnet.')}`;
const three = `<h2>Drei</h2>${begin('Er kam.')}`;

afterAll(() => {
  bridge.destroy();
  vi.unstubAllGlobals();
});

/** Puts a part of a book on the sheet, with initials switched on. */
function openSheet(book: string, around = '') {
  const blocks = blocksFromHtml(around + book);
  vi.stubGlobal('TintenkateKapitelinitialen', { automaticEnabled: () => true });
  vi.stubGlobal('ManuscriptCore', { getState: () => ({ blocks }) });
  vi.stubGlobal('TintenkateChapterMode', {
    isActive: () => !!around,
    activeKey: () => blocks[2]?.id,
    mountedBlocks: () => blocks.slice(2),
  });
  document.elementFromPoint = () => null;
  installKit();
  installBridge();
  bridge.mountContinuousEditor(document.body, book);
  return bridge.getEditor()!;
}

/** A book with the caret in the line "Zwei", and what a level for that line makes of it. */
test.each<[name: string, book: string, level: number, after: string, around?: string]>([
  [
    'a chapter made of plain lines begins like the others',
    `${one}<p>Zwei</p><p></p><p>Sie ging.</p>`,
    2,
    `${one}<h2>Zwei</h2><p></p>${begin('Sie ging.')}`,
  ],
  ['also the first one', `<p>Zwei</p><p>Sie ging.</p>${three}`, 2, `<h2>Zwei</h2>${begin('Sie ging.')}${three}`],
  ['also where the sheet holds nothing else', '<p>Zwei</p><p>Sie ging.</p>', 2, `<h2>Zwei</h2>${begin('Sie ging.')}`, one],
  ['the only one keeps its text as it is', '<p>Zwei</p><p>Sie ging.</p>', 2, '<h2>Zwei</h2><p>Sie ging.</p>'],
  ['a section gets none', `${one}<p>Zwei</p><p>Sie ging.</p>`, 3, `${one}<h3>Zwei</h3><p>Sie ging.</p>`],
  [
    'nor does a chapter of a book without',
    '<h2>Eins</h2><p>Es regnet.</p><p>Zwei</p><p>Sie ging.</p>',
    2,
    '<h2>Eins</h2><p>Es regnet.</p><h2>Zwei</h2><p>Sie ging.</p>',
  ],
  ['nor text that is indented with blanks', `${one}<p>Zwei</p><p>   Sie ging.</p>`, 2, `${one}<h2>Zwei</h2><p>   Sie ging.</p>`],
  [
    'nor a number typed as text',
    `${one}<p>Zwei</p><p>Kapitel 2</p><p>Sie ging.</p>`,
    2,
    `${one}<h2>Zwei</h2><p>Kapitel 2</p><p>Sie ging.</p>`,
  ],
  ['nor one that was a chapter before', `${one}<h2>Zwei</h2><p>Sie ging.</p>`, 2, `${one}<h2>Zwei</h2><p>Sie ging.</p>`],
  ['a section that becomes a chapter does', `${one}<h3>Zwei</h3><p>Sie ging.</p>`, 2, `${one}<h2>Zwei</h2>${begin('Sie ging.')}`],
  ['the other way round it goes', `${one}<h2>Zwei</h2>${begin('Sie ging.')}`, 3, `${one}<h3>Zwei</h3><p>Sie ging.</p>`],
  [
    'a title that becomes text again takes its initial along',
    `${one}<h2>Zwei</h2>${begin('Sie ging.')}`,
    0,
    `${one}<p>Zwei</p><p>Sie ging.</p>`,
  ],
])('%s, and one undo takes back both', (_, book, level, after, around = '') => {
  const { view, state, commands } = openSheet(book, around);
  const before = bridge.getHTML();
  let place = 0;
  state.doc.descendants(({ text }, position) => {
    if (text === 'Zwei') place = position;
  });
  view.dispatch(state.tr.setSelection(window.EditorKit!.TextSelection.create(state.doc, place)));
  if (level) commands.setHeading({ level });
  else commands.setParagraph();
  expect(bridge.getHTML()).toBe(after.replace('<p></p>', '<p><br></p>'));
  undoNoScroll(view.state, view.dispatch);
  expect(bridge.getHTML()).toBe(before);
});

test('a chapter that was deleted and comes back by an undo has no initial that it lacked before', () => {
  const book = '<h2>Eins</h2><p>Es regnet.</p><h2>Zwei</h2><p>Sie ging.</p>';
  const { view, state } = openSheet(book);
  view.dispatch(state.tr.delete(state.doc.content.size - 16, state.doc.content.size - 1));
  undoNoScroll(view.state, view.dispatch);
  expect(bridge.getHTML()).toBe(book);
});

test('a motto above the first paragraph of a chapter leaves its initial to that when it is centred', () => {
  const { view, state, commands } = openSheet(`${one}<h2>Zwei</h2><p></p>${begin('Sie ging.')}`);
  const line = state.doc.content.size - 12;
  const tr = state.tr.insertText('Ebbe', line);
  view.dispatch(tr.setSelection(window.EditorKit!.TextSelection.create(tr.doc, line)));
  expect(bridge.getHTML()).toBe(`${one}<h2>Zwei</h2>${begin('Ebbe')}<p>Sie ging.</p>`);
  commands.setTextAlign('center');
  expect(bridge.getHTML()).toBe(`${one}<h2>Zwei</h2>${begin('Ebbe').replace('<p', '<p style="text-align: center"')}${begin('Sie ging.')}`);
});

test('the first paragraph of a chapter that is open alone keeps its initial when the title is deleted, which comes back', () => {
  const { view, state } = openSheet(`<h2>Zwei</h2>${begin('Sie ging.')}`);
  view.dispatch(state.tr.delete(0, state.doc.firstChild!.nodeSize));
  expect(bridge.getHTML()).toBe(begin('Sie ging.'));
});
