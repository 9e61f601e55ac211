// @vitest-environment jsdom

import { selectAll } from 'prosemirror-commands';
import { undoNoScroll } from 'prosemirror-history';
import { afterAll, beforeEach, expect, test, vi } from 'vitest';
import { BlockReader } from '../../model/published';
import { bridge, installBridge } from '../bridge';
import { installKit } from '../sheet/kit';

const stack = document.body.appendChild(document.createElement('div'));
const open = (html: string) => bridge.mountContinuousEditor(stack, html);

beforeEach(() => {
  installKit();
  installBridge();
  document.elementFromPoint = () => null;
  window.TintenkateChapterMode = undefined;
  window.ManuscriptCore = undefined;
});

// The last change would be told to a window that is gone by then.
afterAll(() => bridge.destroy());

/** Types without the window that a key would scroll. */
function type(text: string) {
  const { view } = bridge.getEditor()!;
  view.dispatch(view.state.tr.insertText(text));
}

const page = '<div data-manual-page-break="1"><br></div>';
const divider = '<div class="scene-divider">§</div>';
const sized = (size: number, text: string) => `<span style="font-size: ${size}pt">${text}</span>`;
const georgia = (text: string) => `<span style="font-family: Georgia">${text}</span>`;
const font = (text: string) => georgia(sized(11, text));
const set = (text: string) => `<p style="text-align: justify; line-height: 1.25">${font(text)}</p>`;
const story = set('Der Regen kam früher als sonst.');
const title = `<p style="text-align: center">${sized(32, 'Mein Roman')}</p>`;

/** A text with what is typed into the empty paragraph behind it. */
const cases: [name: string, above: string, typed: string][] = [
  ['behind a divider', story + divider, set('X')],
  ['behind a text box', `${story}<p data-tk-textbox="1" class="editor-textbox">Merke!</p>`, set('X')],
  ['behind a heading and an empty line', `${story}<h2>Zwei</h2><p></p>`, set('X')],
  ['in the last line', story, `<p>${font('X')}</p>`],
  ['behind a letter', `${story.repeat(12)}<p><span style="font-family: Courier">Liebe Anna!</span></p>${page}`, set('X')],
  [
    'behind verses',
    `${story}${story}<p style="text-align: center"><em>${sized(9, 'Das Meer, das Meer, das weite Meer.')}</em></p>${divider}`,
    set('X'),
  ],
  ['in a book without a look of its own', `<p>Der Regen.</p>${divider}`, '<p>X</p>'],
  ['behind a title page', title + page, '<p>X</p>'],
  ['behind an imprint', `${title}${page}<p>${sized(8, '© 2026 Ilse Brandt. Alle Rechte vorbehalten.')}</p>${page}`, '<p>X</p>'],
  ['behind a motto', `${title}${page}<p><em>${sized(9, '„Das Meer ist alles.“')}</em></p>${page}<h1>Eins</h1>`, '<p>X</p>'],
  ['behind an inserted title page', `<p data-tk-frontmatter-gap-mm="20">${sized(9, 'Ein Satz.')}</p>${page}`, '<p>X</p>'],
];

test.each(cases)('what is typed %s', (_, above, typed) => {
  open(`${above}<p></p>`);
  const before = bridge.getHTML();
  bridge.focus('end');
  type('X');
  expect(bridge.getHTML().slice(before.lastIndexOf('<p>'))).toBe(typed);
  bridge.getEditor()!.commands.undo();
  expect(bridge.getHTML()).toBe(before);
});

test.each(cases)(
  'where the sheet holds only one chapter of a long book, what is typed there looks like the others, also %s',
  (_, above) => {
    const book = document.createElement('div');
    book.innerHTML = `${above}<h2>Neu</h2><p></p><h2>Drei</h2>${story.repeat(9)}`;
    const reader = new BlockReader();
    for (const element of book.children) reader.visit(element);
    const blocks = reader.blocks;
    Object.assign(window, {
      ManuscriptCore: { getState: () => ({ blocks }) },
      TintenkateChapterMode: { isActive: () => true, activeKey: () => blocks.at(-12)!.id, mountedBlocks: () => blocks.slice(-12, -10) },
    });
    open('<h2>Neu</h2><p></p>');
    bridge.focus('end');
    type('X');
    expect(bridge.getHTML()).toBe(`<h2>Neu</h2>${set('X')}`);
  },
);

test('a heading is as high as the others: it takes no size from the text, but keeps its own, and becomes text like that around it', () => {
  open(`${story}<p></p>`);
  const { commands } = bridge.getEditor()!;
  const last = () => bridge.getHTML().slice(story.length);
  bridge.focus('end');
  type('Kapitel 3');
  const typed = last();
  commands.toggleHeading({ level: 1 });
  expect(last()).toBe('<h1><span style="font-family: Georgia">Kapitel 3</span></h1>');
  commands.undo();
  expect(last()).toBe(typed);
  commands.redo();
  commands.toggleHeading({ level: 1 });
  expect(last()).toBe(set('Kapitel 3'));

  open(`<h1>Kapitel 2</h1>${story}<p></p>`);
  bridge.focus('end');
  type('Kapitel 3');
  bridge.getEditor()!.commands.setHeading({ level: 1 });
  expect(bridge.getHTML()).toBe(`<h1>Kapitel 2</h1>${story}<h1>Kapitel 3</h1>`);

  const item = `<ul><li>${story}</li></ul>`;
  open(item);
  bridge.getEditor()!.commands.setHeading({ level: 1 });
  expect(bridge.getHTML()).toBe(item);
  for (const [size, kept] of [
    [11, 'Eins'],
    [13, sized(13, 'Eins')],
  ] as const) {
    open(`<p>${sized(size, 'Eins')}</p>${story}`);
    bridge.getEditor()!.commands.setHeading({ level: 1 });
    bridge.getEditor()!.commands.setHeading({ level: 2 });
    expect(bridge.getHTML()).toBe(`<h2>${georgia(kept)}</h2>${story}`);
    bridge.getEditor()!.commands.setFontSize('10');
    bridge.getEditor()!.commands.setHeading({ level: 1 });
    expect(bridge.getHTML()).toBe(`<h1>${georgia(sized(10, 'Eins'))}</h1>${story}`);
  }
});

test('what was chosen for the first title is not for the text below, but its font is', () => {
  open('<p></p><p></p>');
  const { commands } = bridge.getEditor()!;
  commands.setFontFamily('Georgia');
  commands.setFontSize('24');
  commands.setTextAlign('center');
  commands.setHeading({ level: 1 });
  type('Eins');
  bridge.focus('end');
  type('X');
  expect(bridge.getHTML()).toMatch(/<p><span style="font-family: Georgia">X<\/span><\/p>$/);
});

test('what a tool puts into an empty line keeps its own font', () => {
  open(`${story}<p></p>`);
  bridge.focus('end');
  const note = `<span style="font-family: Courier">${sized(9, 'Funkspruch')}</span>`;
  bridge.insertHtmlAtSelection(`<p>${note} an alle</p>`, { focus: false });
  expect(bridge.getHTML()).toBe(`${story}<p>${note}${font(' an alle')}</p>`);
});

test('a size for a few poems without headings changes all of them, but not the title of the book', () => {
  const poem = `<p>${sized(14, 'Ebbe')}</p><p>${sized(12, 'Das weite Meer')}</p>`;
  open([title, poem, poem, poem, poem].join(page));
  const { view, state, commands } = bridge.getEditor()!;
  selectAll(state, view.dispatch);
  commands.setFontSize('11');
  expect(bridge.getHTML()).not.toMatch(/font-size: 1[24]pt/);
  expect(bridge.getHTML()).toContain(title);
});

test('what a tool puts before a title leaves it one', () => {
  open('<h2>Zwei</h2>');
  bridge.insertHtmlAtSelection('<p>»Ja.«</p><p>»Nein.«</p>', { focus: false });
  expect(bridge.getHTML()).toBe('<p>»Ja.«</p><p>»Nein.«</p><h2>Zwei</h2>');
});

test.each([
  ['<p>|Der Frosch|<br><br>Er ging.<br>Sie blieb.</p>', '<h2>Der Frosch</h2><p>Er ging.<br>Sie blieb.</p>'],
  ['<p>|Der Frosch<br>|Er ging.</p>', '<h2>Der Frosch</h2><p>Er ging.</p>'],
  ['<p>Er ging.<br>|Zwei|<br>Sie blieb.</p>', '<p>Er ging.</p><h2>Zwei</h2><p>Sie blieb.</p>'],
  ['<p>Er ging.<br><br>|Zwei|</p>', '<p>Er ging.</p><h2>Zwei</h2>'],
  [`<p>Der F||rosch<br>${'Er ging. '.repeat(30)}</p>`, `<h2>Der Frosch</h2><p>${'Er ging. '.repeat(30)}</p>`],
  ['<p>|Der Frosch<br>und die Prinzessin|</p>', '<h2>Der Frosch<br>und die Prinzessin</h2>'],
  ['<p>Der |Frosch|<br>und die Prinzessin</p>', '<h2>Der Frosch<br>und die Prinzessin</h2>'],
  ['<p>Der Fr||osch<br>und die Prinzessin</p>', '<h2>Der Frosch<br>und die Prinzessin</h2>'],
])('of %s a heading takes the lines that are meant, and an undo gives them back', (marked, html) => {
  vi.stubGlobal('TintenkateKapitelinitialen', { automaticEnabled: () => true });
  const text = marked.replaceAll('|', '');
  open(text);
  const { view, commands, state } = bridge.getEditor()!;
  const [from, to] = [...marked.replace(/<br>/g, '\n').replace(/<.*?>/g, '').matchAll(/\|/g)].map(({ index }, bar) => 1 + index - bar);
  view.dispatch(state.tr.setSelection(window.EditorKit!.TextSelection.create(state.doc, from!, to)));
  commands.setHeading({ level: 2 });
  expect(bridge.getHTML().replace(/<span class="drop-cap">(.)<\/span>/g, '$1')).toBe(html);
  undoNoScroll(view.state, view.dispatch);
  expect(bridge.getHTML()).toBe(text);
  vi.unstubAllGlobals();
});

const picture = '<img src="data:image/gif;base64,AA==">';

test.each([
  [
    'the caption below a picture at a chapter’s end stays in that chapter',
    `${story}<p></p><h2>Zwei</h2>`,
    2,
    /<img[^>]*><p[^>]*>.*Abb. 1.*<\/p><h2>Zwei/,
  ],
  ['a vignette stands right above its title', `${story}${page}<p></p><h2>Zwei</h2>`, 3, /<img[^>]*><h2>Abb. 1Zwei/],
])('%s', (_, book, line, expected) => {
  open(book);
  const { view, state } = bridge.getEditor()!;
  const place = state.doc.children.slice(0, line - 1).reduce((size, { nodeSize }) => size + nodeSize, 1);
  view.dispatch(state.tr.setSelection(window.EditorKit!.TextSelection.create(state.doc, place)));
  bridge.insertHtmlAtSelection(picture, { focus: false });
  type('Abb. 1');
  expect(bridge.getHTML()).toMatch(expected);
});

test('the next title is as high as those of the other chapters, however it comes', () => {
  const title = (words: string) => `<h2>${sized(16, words)}</h2>`;
  const book = `<h1>${sized(30, 'Nebel')}</h1>${title('Eins')}${story}`;
  const last = () => /.*(<h2>.*?<\/h2>)/.exec(bridge.getHTML())![1];
  open(`${book}<p>${font('Zwei')}</p>`);
  bridge.focus('end');
  bridge.getEditor()!.commands.setHeading({ level: 2 });
  expect(last(), 'made of a line').toBe(title('Zwei'));

  open(`${book}<p></p>`);
  bridge.focus('end');
  bridge.getEditor()!.commands.setHeading({ level: 2 });
  type('Zwei');
  expect(last(), 'typed').toBe(title('Zwei'));

  open(book);
  bridge.appendChapter(null, 'Zwei');
  expect(last(), 'added').toBe(title('Zwei'));
  bridge.duplicateChapterByIndex(null, 2);
  expect(last(), 'copied').toBe(title('Zwei (Kopie)'));
  open(book.replaceAll('h2>', 'h1>'));
  bridge.appendChapter(null, 'Zwei');
  expect(bridge.getHTML()).toContain(title('Zwei').replaceAll('h2>', 'h1>'));
});
