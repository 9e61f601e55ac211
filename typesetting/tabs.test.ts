// @vitest-environment jsdom
import { expect, test } from 'vitest';
import { parseInert } from '../lib/clean-html';
import { alignTabs } from './tabs';

/** The lines with the place to which each tab leads, in em; "→" is a tab that stays as it is. */
function aligned(...lines: string[]) {
  const book = parseInert(lines.map(line => (/^<[ph]/.test(line) ? line : `<p>${line.replaceAll('→', '\t')}</p>`)).join(''));
  alignTabs([...book.children] as HTMLElement[]);
  for (const tab of book.querySelectorAll<HTMLElement>('[data-tab-stop]')) tab.replaceWith(`[${tab.dataset.tabStop}]`);
  return [...book.children].map(({ innerHTML }) => innerHTML.replaceAll('\t', '→'));
}

const prose = 'Der Regen kam früher als sonst, und niemand im Dorf hatte die Fenster geschlossen.';

test.each([
  [
    'persons',
    ['Anna→die Mutter', '<b>Annemarie→</b>die Tante', `Ole→${prose}`],
    ['Anna[6]die Mutter', '<b>Annemarie[6]</b>die Tante', `Ole[6]${prose}`],
  ],
  ['lines of one paragraph', ['Anna→die Mutter<br>Annemarie→die Tante'], ['Anna[6]die Mutter<br>Annemarie[6]die Tante']],
  ['a glossary with empty lines', ['Ahle→Werkzeug', '', 'Deichgraf→Vorsteher'], ['Ahle[6]Werkzeug', '', 'Deichgraf[6]Vorsteher']],
  ['by pressing Tab until they fit', ['Jo→→der Erste', 'Katharina→die Zweite'], ['Jo[4][6]der Erste', 'Katharina[6]die Zweite']],
  ['prices, one without its weight', ['Brot→500 g→2,40 €', 'Ei→→0,30 €'], ['Brot[4]500 g[8]2,40 €', 'Ei[4][8]0,30 €']],
  [
    'lists below two titles',
    ['Jo→Sohn', 'Ole→Hund', '<h2>Diener</h2>', 'Wilhelmine→Köchin', 'Jan→Knecht'],
    ['Jo[4]Sohn', 'Ole[4]Hund', 'Diener', 'Wilhelmine[8]Köchin', 'Jan[8]Knecht'],
  ],
])('the cells of a list stand below each other: %s', (_, lines, expected) => {
  expect(aligned(...lines)).toEqual(expected);
});

test.each([
  ['a poem in steps', ['Das Meer', '→ist weit', '→→und tief']],
  ['numbered verses', ['1→Im Anfang war das Wort,', '→und das Wort war bei Gott.', '2→Dasselbe war im Anfang']],
  ['numbered paragraphs', [`1.→${prose}`, `2.→${prose}`]],
  ['a line alone', ['Husum→→→→3. Mai', prose, prose, 'Kiel→4. Mai']],
  ['a sentence', [`${prose}→(laufen)`, `${prose}→(rufen)`]],
  ['speeches', ['ANNA→Ja.', `KARL→${prose}`, 'ANNA→Nein.']],
  ['centred lines', ['<p style="text-align: center">Anna\tMutter</p>', '<p style="text-align: center">Wilhelmine\tTante</p>']],
])('other tabs stay as they are: %s', (_, lines) => {
  expect(aligned(...lines).join()).not.toContain('[');
});
