// @vitest-environment jsdom
import { EditorState, TextSelection } from 'prosemirror-state';
import { expect, test } from 'vitest';
import { readHtml } from '../../core/editor/document/read-html';
import { buildSchema } from '../../core/editor/document/schema';
import { writeHtml } from '../../core/editor/document/write-html';
import { boxSelection, breakSection, insertBlocks, joinSections, linkAddress, linkAt, removeLinks, setLink } from './insert-blocks';

const schema = buildSchema();
const pageBreak = readHtml(schema, '<div data-manual-page-break="1"></div><p><br></p>').content;

/** A sheet whose selection reaches from "[" to "]"; "|" is a caret. */
function sheet(html: string) {
  const doc = readHtml(schema, html);
  let state = EditorState.create({ doc });
  const find = (sign: string) => {
    let at = -1;
    state.doc.descendants((node, position) => {
      if (node.isText && node.text!.includes(sign)) at = position + node.text!.indexOf(sign);
    });
    if (at >= 0) state = state.apply(state.tr.delete(at, at + 1));
    return at;
  };
  const from = Math.max(find('['), find('|'));
  const to = find(']');
  return state.apply(state.tr.setSelection(TextSelection.create(state.doc, from, to < 0 ? from : to)));
}

/** The text after the change with the caret shown as "|", breaks as signs. */
function show(state: EditorState, tr: ReturnType<typeof breakSection>) {
  if (!tr) return null;
  const after = state.apply(tr);
  const { $from } = after.selection;
  const marked = after.selection instanceof TextSelection ? after.apply(after.tr.insertText('|', $from.pos, $from.pos)) : after;
  return writeHtml(marked.doc)
    .replace(/<div[^>]*page-break[^>]*>.*?<\/div>/g, '┼')
    .replace(/<div[^>]*section-break[^>]*><\/div>/g, '§')
    .replaceAll('<p><br></p>', '<p></p>');
}

test('a selected paragraph goes into a text box with all its words, and what else is selected stays', () => {
  const box = (text: string) => `<p data-tk-textbox="1" class="editor-textbox">${text}</p>`;
  const cases: [string, string | null][] = [
    ['<p>Eins.</p><p>[Ein <em>Brief</em>.]</p><p>Zwei.</p>', `<p>Eins.</p>${box('Ein <em>Brief</em>.|')}<p>Zwei.</p>`],
    ['<p>Ei[n Wort we]g</p>', `<p>Ei</p>${box('n Wort we|')}<p>g</p>`],
    ['<p>[Eins.</p><p>Zwei.]</p>', `${box('Eins.')}${box('Zwei.|')}<p></p>`],
    ['<p>Null.[</p><p>Eins.</p><p>]Zwei.</p>', `<p>Null.</p>${box('Eins.|')}<p>Zwei.</p>`],
    ['<h2>Null[</h2><p>Eins.</p><h2>]Zwei</h2>', `<h2>Null</h2>${box('Eins.|')}<h2>Zwei</h2>`],
    ['<h2>[Eins]</h2><p>Zwei.</p>', null],
    ['<p>Eins.|</p>', null],
  ];
  for (const [before, after] of cases) {
    const state = sheet(before);
    expect(show(state, boxSelection(state))).toBe(after);
  }
});

test('a page break divides the text at the caret and leaves no empty rests', () => {
  const cases: [string, string][] = [
    ['<p style="text-align: right">Vor|her</p>', '<p style="text-align: right">Vor</p>┼<p>|</p><p style="text-align: right">her</p>'],
    ['<p>Vorher|</p><p>Dann</p>', '<p>Vorher</p>┼<p>|</p><p>Dann</p>'],
    ['<p>|Dann</p>', '┼<p>|</p><p>Dann</p>'],
    ['<p>|</p>', '┼<p>|</p>'],
    ['<p>Ei[n Wort we]g</p>', '<p>Ei</p>┼<p>|</p><p>g</p>'],
    ['<ul><li><p>a</p></li><li><p>b|c</p></li></ul>', '<ul><li>a</li><li>b</li></ul>┼<p>|</p><ul><li>c</li></ul>'],
    [
      '<ul><li><p>a</p><ul><li><p>b|c</p></li></ul></li></ul>',
      '<ul><li><p>a</p><ul><li>b</li></ul></li></ul>┼<p>|</p><ul><li><p></p><ul><li>c</li></ul></li></ul>',
    ],
    ['<ul><li><p>a</p><h2>b|c</h2></li></ul>', '<ul><li><p>a</p><h2>b</h2></li></ul>┼<p>|</p><ul><li><p></p><h2>c</h2></li></ul>'],
  ];
  for (const [before, after] of cases) {
    const state = sheet(before);
    expect(show(state, insertBlocks(state, pageBreak))?.replace(/<li><p>([^<]*)<\/p><\/li>/g, '<li>$1</li>')).toBe(after);
  }
});

test('a section break parts a paragraph without losing selected text, and Backspace joins it again', () => {
  const state = sheet('<p style="text-align: right">Vor [dem] Tor</p>');
  expect(show(state, breakSection(state))).toBe('<p style="text-align: right">Vor </p>§<p style="text-align: right">|dem Tor</p>');
  const parted = state.apply(breakSection(state)!);
  expect(show(parted, joinSections(parted))).toBe('<p style="text-align: right">Vor |dem Tor</p>');
  const heading = sheet('<h1>A</h1><div class="book-section-break"></div><p>|B</p>');
  expect(joinSections(heading)).toBeNull();
  expect(breakSection(sheet('<h1>A|</h1>'))).toBeNull();
});

test('links are set on the selection, changed as a whole and taken away as a whole', () => {
  const linked = (state: EditorState, tr: ReturnType<typeof removeLinks>) => (tr ? writeHtml(state.apply(tr).doc) : null);
  const state = sheet('<p>Zum [Siel] hin</p>');
  expect(linked(state, setLink(state, 'https://a.de'))).toBe('<p>Zum <a href="https://a.de">Siel</a> hin</p>');
  const inside = sheet('<p>Zum <a href="https://a.de">Si<strong>e|l</strong></a> hin</p>');
  expect(linkAt(inside)?.href).toBe('https://a.de');
  expect(linked(inside, setLink(inside, 'https://b.de'))).toBe('<p>Zum <a href="https://b.de">Si<strong>el</strong></a> hin</p>');
  expect(linked(inside, removeLinks(inside))).toBe('<p>Zum Si<strong>el</strong> hin</p>');
  const empty = sheet('<p>Hier: |</p>');
  expect(linked(empty, setLink(empty, 'https://a.de'))).toBe('<p>Hier: <a href="https://a.de">https://a.de</a></p>');
  expect(removeLinks(empty)).toBeNull();
});

test('an address typed as people write it leads where they mean, and nowhere harmful', () => {
  const typed = [
    'www.deich.de/x?a=1',
    'ilse@deich.de',
    'https://deich.de',
    'tel:0461',
    '#anfang',
    'javascript:alert(1)',
    'data:text/html,x',
  ];
  expect(typed.map(linkAddress)).toEqual([
    'https://www.deich.de/x?a=1',
    'mailto:ilse@deich.de',
    'https://deich.de',
    'tel:0461',
    '#anfang',
    null,
    null,
  ]);
});
