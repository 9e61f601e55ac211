// @vitest-environment jsdom
import { expect, test } from 'vitest';
import { parseInert } from '../lib/clean-html';
import { keepColumns } from './columns';

const courier = (text: string) => `<span style="font-family: 'Courier New'">${text}</span>`;
const typed = (...lines: string[]) => lines.map(line => `<p>${line && courier(line)}</p>`).join('');
const prose = 'Der Regen kam früher als sonst, und niemand im Dorf hatte die Fenster geschlossen. ';
const novel = `<p>${prose.repeat(5)}</p>`;

/** The book's blocks; a line's end is "/", and prose is "…". */
function kept(html: string) {
  const book = parseInert(html);
  keepColumns(book);
  for (const line of book.querySelectorAll('br')) line.replaceWith('/');
  return [...book.children].map(({ tagName, textContent }) => `${tagName} ${textContent!.replace(/(Der Regen .*?\. )+/, '…')}`.trim());
}

const grid = typed('K A T Z E', 'I O P A L', 'G M U R M');
const song = ['G      C     G', 'Der Mond ist hell', '   C     D', 'und rund.'];

test.each([
  ['a verse with line breaks', `<p>${courier(song.join('<br>'))}</p>`, [`PRE ${song.join('/')}`]],
  ['lines of their own below a typed title', typed('<b>Abendlied</b>', ...song), ['P Abendlied', `PRE ${song.join('/')}`]],
  [
    'stanzas with and without chords',
    typed(...song, '', 'Das Meer ist weit', 'und tief.', '', 'Kehrvers'),
    [`PRE ${song.join('/')}`, 'P', 'PRE Das Meer ist weit/und tief.', 'P', 'P Kehrvers'],
  ],
  [
    'songs that begin a page each',
    `${typed(...song)}<p data-tk-page-break-before="1">${courier(song.join('<br>'))}</p>`,
    [`PRE ${song.join('/')}`, `PRE ${song.join('/')}`],
  ],
  ['a song that begins with chords', typed(...Array(3).fill('G C D G'), ...song), [`PRE G C D G/G C D G/G C D G/${song.join('/')}`]],
  [
    'a centred word search above its words',
    `${grid.replaceAll('<p>', '<p style="text-align: center">')}${typed('Finde: Katze, Opa')}`,
    ['PRE K A T Z E/I O P A L/G M U R M/Finde: Katze, Opa'],
  ],
  [
    'word searches on a page each, one with line breaks',
    `<p>${courier('K A T Z E<br>I O P A L<br>G M U R M')}</p>${grid.replace('<p>', '<p data-tk-page-break-before="1">')}`,
    ['PRE K A T Z E/I O P A L/G M U R M', 'PRE K A T Z E/I O P A L/G M U R M'],
  ],
])('columns made of blanks keep letters of one width: %s', (_, html, blocks) => {
  expect(kept(html)).toEqual(blocks);
  expect(kept(novel + html)).toEqual(['P …', ...blocks]);
});

test.each([
  ['a letter with its date', novel + typed('Berlin,         3. Mai', 'Liebe Anna,', prose, 'Dein Karl'), 5],
  ['a poem with indents', novel + typed('Das Meer', '      ist weit', '   und tief', '         und leer.'), 5],
  ['speeches behind their names', novel + typed(`ANNA      ${prose}`, 'KARL      Ja.', `ANNA      ${prose}`, 'KARL      Nein.'), 5],
  [
    'a manuscript that is all in Courier',
    typed('Anna Kuhn      ca. 300 Seiten', 'Husum      Tel. 12', '') + typed(prose, prose).repeat(9),
    21,
  ],
  ['a screenplay', typed('1   INNEN - KÜCHE      1', '', '      ANNA', 'Wo warst du?', '').repeat(9), 45],
  ['signs between scenes', novel + typed('* * * *', prose, '* * * *', '', 'A B C D', 'E F G'), 7],
  ['columns in the book’s own font', `${novel}<p>${song.join('<br>')}</p>`, 2],
])('other text stays as it is: %s', (_, html, paragraphs) => {
  expect(kept(html).map(block => block.split(' ')[0])).toEqual(new Array(paragraphs).fill('P'));
});
