// @vitest-environment jsdom
import { expect, test } from 'vitest';
import { markCaptions } from './captions';

const photo = '<img>';
const words = 'Im Sommer fuhren wir alle an die See. '.repeat(8);
const text = `<p>${words}</p>`;
const centred = '<p style="text-align: center">Ernst, 1921</p>';
const plain = (line: string) => `<p data-tk2-doc-index="${line.length}">${line}</p>`;
const names = ['Ernst', 'Oma Frieda', 'Der Hof'].map(name => photo + plain(name));
const bold = (line: string) => `${text}${photo}<p><strong>${line}</strong></p>`;
const italic = '<p><em>Ernst, 1921</em></p>';
const sized = (size: number, line = 'Ernst, 1921') => `<p><span style="font-size: ${size}pt">${line}</span></p>`;

test.each([
  ['centred, in italics or smaller', text + photo + centred + text + photo + italic + photo + sized(9) + text, [11, 11, 11]],
  ['not behind an empty line', `${text}${photo}<p><br></p>${centred}${text}`, []],
  [
    'nor what begins otherwise',
    ['4. Juni 2021', 'Liebe Anna,', 'Zutaten:'].map(line => photo + plain(line) + plain('3 Eier')).join(''),
    [],
  ],
  ['a date in italics', `${text}${photo}<p><em>4. Juni 2021</em></p>${text}`, [12]],
  ['not a heading in bold letters', `${text}${photo}<p style="text-align: center"><strong>Abreise</strong></p>${text}`, []],
  ['in bold letters with a number', ['Abb. 4: Kuchen', 'Abbildung 12 Kuchen', 'Bild 3: Oma'].map(bold).join(text) + text, [14, 19, 11]],
  ['also above a text about it', text + photo + centred + plain('Abbildung 12 zeigt den Hof.') + text, [11]],
  ['also above an exercise', text + photo + centred + plain('Bild 3: Male den Hof!') + text, [11]],
  ['not the heading of an exercise', bold('Bild 3') + text, []],
  ['typed like the text', text + names.join(text) + text, [5, 10, 7]],
  ['above a year of a chronicle', photo + plain('Ernst am Deich') + plain('1947 zogen wir nach Husum.'), [14]],
  ['not the heading of a recipe', `${text}${photo}<p data-tk-keep-next="1" style="text-align: center">Zubereitung</p>${text}`, []],
  ['not the title of the next picture', text + centred + photo + centred + photo + centred + photo + text, []],
  ['also where the next picture has none', plain('Wir fuhren an die See.') + photo + centred + photo + text, [11]],
  ['in an album without other text', `<h2>Album</h2>${(photo + italic).repeat(3)}`, [11, 11, 11]],
  ['in one with a title of its own', centred + (photo + italic).repeat(3), [11, 11, 11]],
])('a picture keeps its caption: %s', (_, html, letters) => {
  const book = document.createElement('div');
  book.innerHTML = html;
  expect(markCaptions([...book.children] as HTMLElement[]).map(picture => Number(picture.dataset.captioned))).toEqual(letters);
});
