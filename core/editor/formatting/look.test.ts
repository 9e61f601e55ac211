// @vitest-environment jsdom
import { EditorState, TextSelection } from 'prosemirror-state';
import { beforeEach, expect, test } from 'vitest';
import { BlockReader } from '../../model/published';
import { chapterLevel } from '../chapters';
import { readHtml } from '../document/read-html';
import { buildSchema } from '../document/schema';
import { writeHtml } from '../document/write-html';
import { type Look, lookAt, lookAtCaret, setInLook } from './look';

const schema = buildSchema();

beforeEach(() => {
  window.TintenkateChapterMode = undefined;
  window.ManuscriptCore = undefined;
});

/** The state with the caret at the sign "|". */
function stateOf(html: string): EditorState {
  const doc = readHtml(schema, html);
  let caret = 0;
  doc.descendants((node, position) => {
    if (node.text?.includes('|')) caret = position + node.text.indexOf('|');
  });
  const state = EditorState.create({ doc });
  const tr = state.tr.delete(caret, caret + 1);
  return state.apply(tr.setSelection(TextSelection.create(tr.doc, caret)));
}

function inWords({ marks, textAlign, lineHeight }: Look): string {
  return [...marks.map(({ attrs }) => attrs.family ?? attrs.size), textAlign, lineHeight].filter(Boolean).join(' ');
}

const paragraph = (look: string, words: string) => {
  const [family, size, align] = look.split(' ');
  return `<p style="text-align: ${align}"><span style="font-family: ${family}; font-size: ${size}pt">${words}</span></p>`;
};
const story = paragraph('Georgia 11 justify', 'Der Regen kam früher als sonst, und niemand hatte die Fenster geschlossen.');
const poem = paragraph('Georgia 13 center', 'Das Meer, das Meer, das weite Meer,<br>und niemand kommt und niemand geht.');
const note = paragraph('Georgia 9 left', 'Husum, im Mai');
const title = (level: number, size: number, words: string) => `<h${level}><span style="font-size: ${size}pt">${words}</span></h${level}>`;
const page = '<div data-manual-page-break="1"></div>';
const rain = `<p>${'Der Nebel kam. '.repeat(9)}</p>`;

test.each([
  ['text goes on below a heading', `${story}<h2>Zwei</h2><p>|</p>`, 'Georgia 11pt justify'],
  ['a list of persons above the first text looks like that', `<p>|</p><h2>Eins</h2>${story}`, 'Georgia 11pt justify'],
  [
    'a centred poem looks like the others, not like the notes below them',
    `${poem}${note}${poem}${note}<p style="text-align: center">|</p>`,
    'Georgia 13pt center',
  ],
  ['also before it is centred', `${poem}${note}${poem}${note}<p>|</p>`, 'Georgia 13pt center'],
  [
    'also below a title, once it is centred',
    `<h2>Ebbe</h2>${poem}${poem}<h2>Flut</h2><p style="text-align: center">|</p>`,
    'Georgia 13pt center',
  ],
  [
    'what stands centred below the title of the book is no text',
    `<h1>Nebel</h1>${paragraph('Georgia 16 center', 'Ein Roman')}${page}${paragraph('Georgia 9 center', 'Das Meer ist alles.')}<h2>Eins</h2><p>|</p>`,
    '',
  ],
  [
    'nor are a title page, a long dedication and a motto above the first chapter',
    `<h2>Wind</h2>${['Ein Roman', 'Für Anna, die mir das Schreiben beigebracht hat, und für alle, die am Wasser wohnen oder dort wohnen wollten', 'Das Meer ist alles.'].map(line => paragraph('Georgia 11 center', line) + page).join('')}<h2>Prolog</h2><p>|</p>`,
    '',
  ],
  [
    'the next page of a picture book looks like the others',
    `${paragraph('Georgia 32 center', 'Fridolin')}${`${page}${paragraph('Georgia 18 center', 'Der kleine Bär schläft tief in seiner Höhle.')}`.repeat(3)}${page}<p>|</p>`,
    'Georgia 18pt center',
  ],
  [
    'also in verses, the first of which end with a comma',
    `${paragraph('Georgia 32 center', 'Fridolin')}${`${page}${['Der Bär, der ging allein,', 'im Wald aus und ein.'].map(verse => paragraph('Georgia 18 center', verse)).join('')}`.repeat(3)}${page}<p>|</p>`,
    'Georgia 18pt center',
  ],
  [
    'also in a few words',
    `${paragraph('Georgia 32 center', 'Mia')}${`${page}${paragraph('Georgia 24 center', 'Mia lacht.')}`.repeat(3)}${page}<p>|</p>`,
    'Georgia 24pt center',
  ],
  [
    'a large title that ends like a sentence is no picture book',
    `${paragraph('Georgia 32 center', 'Wer bist du?')}${page}<p style="text-align: center">|</p>`,
    '',
  ],
  [
    'a centred line of a novel has its font',
    `${story}${story}${paragraph('Courier 9 center', 'Das Meer.')}<p style="text-align: center">|</p>`,
    'Georgia 11pt justify',
  ],
  [
    'a title is as high as the others of its level',
    `${title(1, 30, 'Nebel')}${title(2, 16, 'Eins')}${story}${title(3, 12, 'a')}${story}<h2>|</h2>`,
    '16pt',
  ],
  ['a preface written last has a title like the chapters', `<h2>|</h2>${title(2, 16, 'Eins')}${story}`, '16pt'],
  ['the first chapter of a part, too', `${title(1, 30, 'Erster Teil')}<h2>|</h2>${title(2, 16, 'Zwei')}${story}`, '16pt'],
  [
    'chapters do not look like the title of the book, which was made large',
    `<h2 style="text-align: center"><span style="font-size: 32pt">Nebel</span></h2><p>Ein Roman</p><h2>|</h2>`,
    '',
  ],
  ['nor does the text below a large title set to the left', '<p><span style="font-size: 32pt">Nebel</span></p><h2>Eins</h2><p>|</p>', ''],
  ['the first title of its level has the font of the others', `<h2>Eins</h2>${story}<h3>|</h3>`, ''],
  ['the first title has the font of the text', `${story}<h2>|</h2>`, 'Georgia'],
])('%s', (_, book, expected) => expect(inWords(lookAtCaret(stateOf(book)))).toBe(expected));

test('where the sheet holds only a section, the book before it and else behind it tells the look', () => {
  const look = (book: string, section: number) => {
    const reader = new BlockReader();
    const container = document.createElement('div');
    container.innerHTML = book;
    for (const element of container.children) reader.visit(element);
    const { blocks } = reader;
    Object.assign(window, {
      ManuscriptCore: { getState: () => ({ blocks }) },
      TintenkateChapterMode: {
        isActive: () => true,
        activeKey: () => blocks[section]!.id,
        mountedBlocks: () => blocks.slice(section, section + 1),
      },
    });
    return [lookAt(stateOf('<h2>|</h2>'), 0), lookAt(stateOf('<h2>|</h2>'), 0, 2)].map(inWords);
  };
  expect(look(`${title(2, 16, 'Eins')}${story}<h2>Zwei</h2>${poem}`, 2)).toEqual(['Georgia 11pt justify', '16pt']);
  expect(look(`<h2>Personen</h2>${title(2, 16, 'Eins')}${story}`, 0)).toEqual(['Georgia 11pt justify', '16pt']);
  const imprint = paragraph(
    'Georgia 8 left',
    '© 2026 Ilse Brandt. Alle Rechte vorbehalten. Druck und Bindung: Druckerei am Deich, Husum. ISBN 978-3-00-000000-0',
  );
  expect(look(`${paragraph('Georgia 32 center', 'Nebel')}${page}${imprint}${page}<h2>Eins</h2><p></p>`, 4)).toEqual(['', '']);
});

test.each([
  [
    'words into a sentence',
    '<p><span style="font-family: Courier">Liebe |Anna</span></p>',
    '<p><em>schöne</em></p>',
    '<p><em><span style="font-family: Courier">schöne</span></em></p>',
  ],
  [
    'paragraphs behind a large title',
    `${story}<p><span style="font-size: 18pt">Titel|</span></p>`,
    '<p>Eins.</p><p>Zwei.</p>',
    `${paragraph('Georgia 11 justify', 'Eins.')}${paragraph('Georgia 11 justify', 'Zwei.')}`,
  ],
  [
    'paragraphs with a line of their own',
    `${story}<h2>Zwei</h2><p>|</p>`,
    '<p style="text-align: center">* * *</p><p>Eins.</p>',
    `${paragraph('Georgia 11 center', '* * *')}${paragraph('Georgia 11 justify', 'Eins.')}`,
  ],
  [
    'a chapter',
    `${title(2, 16, 'Eins')}${story}<p>|</p>`,
    '<h2>Zwei</h2><p>Regen.</p>',
    `${title(2, 16, 'Zwei')}${paragraph('Georgia 11 justify', 'Regen.')}`,
  ],
])('from elsewhere: %s', (_, book, foreign, expected) => {
  const content = setInLook(stateOf(book), readHtml(schema, foreign).content);
  expect(writeHtml(schema.topNodeType.create(null, content))).toBe(writeHtml(readHtml(schema, expected)));
});

test.each([
  ['a new book begins with a small title', `<h2>Kapitel 1</h2>${rain}<p>|</p>`, 2],
  ['also before it has text', '<h2>Kapitel 1</h2><p>|</p>', 2],
  ['nor before the next one has more than a line', '<h1>Ebbe</h1><h2>Eins</h2><p>Es regnet.</p><p>|</p>', 2],
  ['the title of the book is no chapter', `<h1>Ebbe</h1><p style="text-align: center">Roman</p><h2>Eins</h2>${rain}<p>|</p>`, 2],
  ['non-fiction has sections in its chapters', `<h1>Deiche</h1>${rain}<h2>Aus Lehm</h2>${rain}<p>|</p>`, 1],
  ['a diary may have small titles alone', `<h3>3. Mai</h3>${rain}<p>|</p>`, 3],
  ['a few words below the title of the book are no text', `<h1>Omas Küche</h1><p>99 Rezepte</p><h2>Kuchen</h2>${rain}<p>|</p>`, 2],
  ['the title of a part is no chapter where chapters follow', `<h1>Erster Teil</h1><p>|</p><h2>Eins</h2>${rain}`, 2],
  [
    'all text of a chapter may stand in its sections',
    `<h1>Erster Teil</h1><h2>Eins</h2><h3>a</h3>${rain}<h3>b</h3>${rain}<h2>Zwei</h2><h3>a</h3>${rain}<p>|</p>`,
    2,
  ],
  ['a book without chapters has none to look like', `${rain}<p>|</p>`, 1],
])('%s', (_, book, level) => {
  const state = stateOf(book);
  expect(chapterLevel(state, 1)).toBe(level);
});
