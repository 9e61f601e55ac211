// @vitest-environment jsdom
import { history, undo } from 'prosemirror-history';
import { EditorState, TextSelection } from 'prosemirror-state';
import { EditorView } from 'prosemirror-view';
import { expect, test, vi } from 'vitest';
import { readHtml } from '../document/read-html';
import { buildSchema } from '../document/schema';
import { writeHtml } from '../document/write-html';
import { sheetInputRules } from './input-rules';
import { sheetKeys } from './keys';
import { listMarksPlugin } from './list-marks';

/** The sheet after these keys were typed where its text has a bar. "\n" is the Enter key, "⌫" is Backspace, "↶" takes back a step, "⇤" selects a letter. */
function typed(keys: string, html = '<p>|</p>'): string {
  const schema = buildSchema();
  const plugins = [history(), listMarksPlugin(schema), sheetInputRules(schema), sheetKeys(schema)];
  const state = EditorState.create({ doc: readHtml(schema, html), plugins });
  const view = new EditorView(document.createElement('div'), { state });
  state.doc.descendants((node, position) => {
    const bar = position + (node.text?.indexOf('|') ?? -1);
    if (bar >= position) view.dispatch(state.tr.setSelection(TextSelection.create(state.doc, bar, bar + 1)).deleteSelection());
  });
  for (const key of keys) {
    if (key === '\n' || key === '⌫') {
      const event = key === '\n' ? { key: 'Enter', keyCode: 13 } : { key: 'Backspace', keyCode: 8 };
      view.someProp('handleKeyDown', handle => handle(view, new KeyboardEvent('keydown', event)));
      continue;
    }
    if (key === '⇤') {
      const { doc, selection, tr } = view.state;
      view.dispatch(tr.setSelection(TextSelection.create(doc, selection.from - 1, selection.from)));
      continue;
    }
    if (key === '↶') {
      undo(view.state, view.dispatch);
      continue;
    }
    const { from, to } = view.state.selection;
    const plain = () => view.state.tr.insertText(key);
    if (!view.someProp('handleTextInput', handle => handle(view, from, to, key, plain))) view.dispatch(plain());
  }
  return writeHtml(view.state.doc);
}

test.each([
  ['"Ja", sagte sie ("leise").', '„Ja“, sagte sie („leise“).'],
  [`"Er sagte 'nein'"`, '„Er sagte ‚nein‘“'],
  [`"'Nein', sagte er."`, '„‚Nein‘, sagte er.“'],
  [`'Wie geht's?' Hans' Hut`, '‚Wie geht’s?‘ Hans’ Hut'],
  [
    `"'s ist 'ne Last", rief Hans' Frau, "'n Tag mit 'nem Hut!" 'Ne Runde! 'n' 'Ne, 'sie'`,
    '„’s ist ’ne Last“, rief Hans’ Frau, „’n Tag mit ’nem Hut!“ ’Ne Runde! ‚n‘ ’Ne, ‚sie‘',
  ],
  [
    `"Geh 'raus, und komm 'mal 'rein!" Er rief:"Halt!" "Sie rief 'Nein' und 'was noch?" "Auf dem Schild steht:"`,
    '„Geh ’raus, und komm ’mal ’rein!“ Er rief:„Halt!“ „Sie rief ‚Nein‘ und ’was noch?“ „Auf dem Schild steht:“',
  ],
  [
    `Im Herbst '89 kam Hans' Brief, seit '45, die '68er. Im Roman '1984' Rock 'n' Roll`,
    'Im Herbst ’89 kam Hans’ Brief, seit ’45, die ’68er. Im Roman ‚1984‘ Rock ’n’ Roll',
  ],
  ['"Ich wollte--" "Nun..."', '„Ich wollte—“ „Nun…“'],
  ['---\n----------\n--- Ebbe ---', '---</p><p>----------</p><p>--- Ebbe ---'],
  ['-- Herr v. B---- -- ja --> nein', '— Herr v. B—— — ja —&gt; nein'],
  ['"Et puis zut !" Ich weiß ... "Nun ..." Ja. ... Nein!', '„Et puis zut&nbsp;!“ Ich weiß&nbsp;… „Nun&nbsp;…“ Ja. … Nein!'],
  ['24. Dezember 1913', '24. Dezember 1913'],
  ['11. Kapitel', '11. Kapitel'],
  ['* * *', '* * *'],
  ['- - - und weiter', '- - - und weiter'],
])('typing %s gives %s', (keys, text) => {
  expect(typed(keys)).toBe(`<p>${text}</p>`);
});

test('a heading typed before a story with line breaks is its first line', () => {
  const story = 'Er ging. '.repeat(30);
  expect(typed('## ', `<p>|Der Frosch<br>${story}</p>`)).toBe(`<h2>Der Frosch</h2><p>${story}</p>`);
});

test('a thought in italics that begins with three dots stays in italics', () => {
  expect(typed('. wenn', '<p>Sie dachte: <em>..|</em></p>')).toBe('<p>Sie dachte: <em>… wenn</em></p>');
  expect(typed('. wenn', '<p>Sie dachte <em>..|</em></p>')).toBe('<p>Sie dachte&nbsp;<em>… wenn</em></p>');
});

test('a quote takes its form from the whole paragraph', () => {
  const long = 'und so fort '.repeat(60);
  expect(typed("'", `<p>‚${long}Ende|</p>`)).toBe(`<p>‚${long}Ende‘</p>`);
  expect(typed('"', '<p>Zeile<br>|Ja</p>')).toBe('<p>Zeile<br>„Ja</p>');
});

test.each([
  ['»Ja?« »Nein.« Das Lied „Ebbe“.', `»Er sagte ›nein‹.« ›Wie geht’s?‹ ’s ist`],
  ['«Ja?» Sie ging.', `«Er sagte ‹nein›.» ‹Wie geht’s?› ’s ist`],
  ['“Ja?” Sie ging.', `“Er sagte ‘nein’.” ‘Wie geht’s?’ ’s ist`],
])('in a book with %s typed quotes are its own', (written, text) => {
  const keys = `"Er sagte 'nein'." 'Wie geht's?' 's ist`;
  const paragraph = `<p>${written}</p>`;
  expect(typed(keys, `${paragraph.repeat(2)}<p>|</p>`)).toBe(`${paragraph.repeat(2)}<p>${text}</p>`);
  // A chapter that has none yet takes them from the manuscript.
  vi.stubGlobal('ManuscriptCore', { getState: () => ({ blocks: [{ runs: [{ text: written }] }] }) });
  expect(typed(keys)).toBe(`<p>${text}</p>`);
  vi.unstubAllGlobals();
});

const original = '<p>“You might have run,” said a voice behind her. She had not seen the man, and he laughed.</p>';
const titles =
  '<h1>Ein Sommer mit ihr</h1><p>Das Werk, einschließlich seiner Teile, ist urheberrechtlich geschützt. Personen und Handlung sind frei erfunden.</p><h2>Kapitel 1</h2>';
const letter = '<p>Deden derdi ki: “Ev, içindekilerle evdir.” Annen de “Dönerim,” demişti. “Işıkları açık bırak,” dedi giderken.</p>';
const narration = '<p>Die Fähre fuhr ohne sie ab. Sie stand mit einer Laterne am Kai und rührte sich nicht.</p>';

test.each([
  ['a German translation below its original', `${original}${narration}${original}<p>|</p>`, '„Ja“'],
  ['one that takes its place', `${narration}<p>|</p>${original.repeat(9)}`, '„Ja“'],
  ['one whose first speech is short', `<p>»Komm!«, rief Hans.</p>${narration}<p>|</p>`, '»Ja«'],
  ['one with other marks', `${original}${narration.replace('Kai', '»Kai«')}${original}<p>|</p>`, '»Ja«'],
  ['a German book with a Turkish letter', `${letter}<p>|</p>${narration.replace('nicht', '„nicht“').repeat(2)}`, '„Ja“'],
  ['one with a French letter', `${letter.replace(/“/g, '«').replace(/”/g, '»')}<p>|</p>${narration.replace('nicht', '„nicht“')}`, '„Ja“'],
  ['one with an English letter', `${original.repeat(3)}<p>|</p>${narration.replace('nicht', '„nicht“')}`, '„Ja“'],
  ['one that has just begun below an English letter', `${original.repeat(2)}<p>„Komm“, sagte er.</p><p>|</p>`, '„Ja“'],
  ['one with other marks and a Polish letter', `${letter.replace(/“/g, '„')}<p>|</p>${narration.replace('nicht', '»nicht«')}`, '»Ja«'],
  ['an English book with German titles and a letter', `${titles}${original.repeat(9)}${narration}${original.repeat(4)}<p>|</p>`, '“Ja”'],
  [
    'a chapter that begins with a motto, of a German book with English marks',
    `${original}${narration}<p>|</p>${narration.replace('nicht', '“nicht”').repeat(9)}`,
    '“Ja”',
  ],
  [
    'a Dutch book',
    `${'<p>“Nee”, zei ze. Ze had de lamp gepakt en had er niets van gezegd, want er was niemand.</p>'.repeat(4)}<p>|</p>`,
    '“Ja”',
  ],
  ['a German book with English marks and a motto', `${original}${narration.replace('nicht', '“nicht”').repeat(9)}<p>|</p>`, '“Ja”'],
])('quotes typed in %s are its own', (_, book, text) => {
  expect(typed('"Ja"', book)).toContain(`<p>${text}</p>`);
});

test.each([
  ['<p>Sie kam – sah – und ging. 1914–1918.</p>', '–'],
  ['<p>Sie kam — sah — und ging – nie.</p>', '—'],
  ['<p>Von 1914–1918, Berlin–Hamburg.</p>', '—'],
])('in the book %s two hyphens become %s', (written, dash) => {
  expect(typed('Nun -- ja', `${written}<p>|</p>`)).toBe(`${written}<p>Nun ${dash} ja</p>`);
  vi.stubGlobal('ManuscriptCore', { getState: () => ({ blocks: [{ runs: [{ text: written.replace(/<.*?>/g, '') }] }] }) });
  expect(typed('Nun -- ja')).toBe(`<p>Nun ${dash} ja</p>`);
  vi.unstubAllGlobals();
});

test.each([
  ['1. Januar 1900 war ein Montag.', '<p>1. Januar 1900 war ein Montag.</p>'],
  ['1. Mai, Tag der Arbeit', '<p>1. Mai, Tag der Arbeit</p>'],
  ['1. Jänner\nEs schneit.', '<p>1. Jänner</p><p>Es schneit.</p>'],
  ['1. 5. 1916 geboren', '<p>1. 5. 1916 geboren</p>'],
  ['1. 10.\nRegen.', '<p>1. 10.</p><p>Regen.</p>'],
  ['1. Kapitel\nEs regnete.', '<p>1. Kapitel</p><p>Es regnete.</p>'],
  ['1. Auflage 2026\nDruck: Husum', '<p>1. Auflage 2026</p><p>Druck: Husum</p>'],
  ['1. Kapitel lesen', '<ol><li><p>Kapitel lesen</p></li></ol>'],
  ['1. 5. Klasse abholen', '<ol><li><p>5. Klasse abholen</p></li></ol>'],
  ['1. 5.50 Euro', '<ol><li><p>5.50 Euro</p></li></ol>'],
  ['1. Mai-Demo am See', '<ol><li><p>Mai-Demo am See</p></li></ol>'],
  ['1. Jan anrufen', '<ol><li><p>Jan anrufen</p></li></ol>'],
  ['1. Mai ↶ feiern', '<ol><li><p>Mai feiern</p></li></ol>'],
])('typing "%s" gives %s', (keys, html) => {
  expect(typed(keys)).toBe(html);
  const list = '<ol><li><p>eins</p></li></ol>';
  const below = html.startsWith('<ol>') ? `${list}${html}`.replace('</ol><ol>', '') : `${list}${html}`;
  expect(typed(keys, `${list}<p>|</p>`)).toBe(below);
});

test('a list that was asked for may begin with a month', () => {
  expect(typed('Mai ist es', '<ol><li><p>|</p></li></ol>')).toBe('<ol><li><p>Mai ist es</p></li></ol>');
});

test('lists still begin with "1. " and with a star, and a divider below a list is no item of it', () => {
  expect(typed('1. eins')).toBe('<ol><li><p>eins</p></li></ol>');
  expect(typed('* eins')).toBe('<ul><li><p>eins</p></li></ul>');
  expect(typed('* * *', '<ul><li><p>eins</p></li></ul><p>|</p>')).toBe('<ul><li><p>eins</p></li></ul><p>* * *</p>');
});

test.each([
  ['1. Mehl\n2. Eier\n3. 3 Äpfel', '<ol>', 'Mehl', 'Eier', '3 Äpfel'],
  ['- Schere\n- Kleber\n-3 Grad', '<ul>', 'Schere', 'Kleber', '-3 Grad'],
  ['1. Mehl\n2. ⌫Wahl\n3. ↶Klasse', '<ol>', 'Mehl', '2. Wahl', '3. Klasse'],
  ['1. Mehl\n2. 2. Wahl\n5. Klasse', '<ol>', 'Mehl', '2. Wahl', '5. Klasse'],
  ['1. Mehl\n2. Eier↶↶Wahl', '<ol>', 'Mehl', '2. Wahl'],
  ['- Mai \n- Mai ', '<ul>', 'Mai ', 'Mai '],
  ['+ günstig\n- teuer\n- laut\n+ hell', '<ul>', 'günstig', '- teuer', '- laut', 'hell'],
])('an item of a list has its mark once, also when the author types it, and a number that is text stays: %s', (keys, list, ...items) => {
  expect(typed(keys)).toBe(`${list}${items.map(item => `<li><p>${item}</p></li>`).join('')}${list.replace('<', '</')}`);
});

test('a new item of a list is set like the one above', () => {
  const item = (text: string) => `<li><p style="text-align: center; line-height: 1.5">${text}</p></li>`;
  expect(typed('\nEier', `<ul>${item('Mehl|')}</ul>`)).toBe(`<ul>${item('Mehl')}${item('Eier')}</ul>`);
});

test('a list that was asked for has its first number once and keeps the signs of pros and cons, and a divider below an item is none', () => {
  expect(typed('1. Mehl', '<ol><li><p>|</p></li></ol>')).toBe('<ol><li><p>Mehl</p></li></ol>');
  expect(typed('+ hell\n- laut', '<ul><li><p>|</p></li></ul>')).toBe('<ul><li><p>+ hell</p></li><li><p>- laut</p></li></ul>');
  expect(typed('* eins\n* * *')).toBe('<ul><li><p>eins</p></li></ul><p>* * *</p>');
  expect(typed('1. eins\n* * *'), 'no star is added').toBe('<ol><li><p>eins</p></li><li><p>* * *</p></li></ol>');
});

test.each([
  [' Ja, "er" 2.', '<p>Nein.<sup>[1]|</sup></p>', '<p>Nein.<sup>[1]</sup> Ja, „er“ 2.</p>'],
  ['"Ja."', '<p>„Nein.<sup>1|</sup></p>', '<p>„Nein.<sup>1</sup>“Ja.“</p>'],
  ['\nJa.', '<p>Nein.<sup>1|</sup></p>', '<p>Nein.<sup>1</sup></p><p>Ja.</p>'],
  ['2 Ja.', '<p>Nein.<sup>1|</sup></p>', '<p>Nein.<sup>12</sup> Ja.</p>'],
  ['⇤*', '<p>Nein.<sup>1|</sup></p>', '<p>Nein.<sup>*</sup></p>'],
  ['2, ', '<p>Nein.<sup>1|3</sup></p>', '<p>Nein.<sup>12, 3</sup></p>'],
  [' -- Eis', '<p>H<sub>2|</sub></p>', '<p>H<sub>2</sub> — Eis</p>'],
])('typing "%s" behind the mark of a note goes on in the line, and only its number within it: %s', (keys, html, sheet) => {
  expect(typed(keys, html)).toBe(sheet);
});
