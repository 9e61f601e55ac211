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
  [
    'amounts',
    ['2→Eier', '250 g→Mehl', '1 EL→Öl', '1 EL→Zucker', `2→${prose}`],
    ['2[4]Eier', '250 g[4]Mehl', '1 EL[4]Öl', '1 EL[4]Zucker', `2[4]${prose}`],
  ],
  ['one without an amount among them', ['2→Eier', '250 g→Mehl', 'Salz', '1→Apfel'], ['2[4]Eier', '250 g[4]Mehl', 'Salz', '1[4]Apfel']],
  ['a timetable', ['→Mo→Di', '8 Uhr→→Mathematik', '9 Uhr→Sport→'], ['[4]Mo[7]Di', '8 Uhr[4][7]Mathematik', '9 Uhr[4]Sport→']],
  ['prices, one without its weight', ['Brot→500 g→2,40 €', 'Ei→→0,30 €'], ['Brot[3]500 g[7]2,40 €', 'Ei[3][7]0,30 €']],
  ['an index', ['Abt→3', 'Amt→4', 'B', 'Bürgermeister→7'], ['Abt[8]3', 'Amt[8]4', 'B', 'Bürgermeister[8]7']],
  ['names in Cyrillic capitals', ['МАРИЯ ДМИТРИЕВНА→мать', 'ПЁТР→отец'], ['МАРИЯ ДМИТРИЕВНА[13]мать', 'ПЁТР[13]отец']],
  [
    'lists below two titles',
    ['Jo→Sohn', 'Ole→Hund', '<h2>Diener</h2>', 'Wilhelmine→Köchin', 'Jan→Knecht'],
    ['Jo[3]Sohn', 'Ole[3]Hund', 'Diener', 'Wilhelmine[7]Köchin', 'Jan[7]Knecht'],
  ],
  ['numbered paragraphs', [`1.→${prose}`, `2.→${prose}`], [`1.[2]${prose}`, `2.[2]${prose}`]],
  [
    'sections of a law',
    [`a)→${prose}`, 'aa)→Ort', '§ 12→Zeit', 'Und:', 'a)→Wer', 'aa)→Wo', 'Und:', 'I.→Wer', 'III.→Wo', 'I.→Wann'],
    [`a)[3]${prose}`, 'aa)[3]Ort', '§ 12[3]Zeit', 'Und:', 'a)[3]Wer', 'aa)[3]Wo', 'Und:', 'I.[3]Wer', 'III.[3]Wo', 'I.[3]Wann'],
  ],
])('the cells of a list stand below each other: %s', (_, lines, expected) => {
  expect(aligned(...lines)).toEqual(expected);
});

test.each([
  ['a poem in steps', ['Das Meer', '→ist weit', '→→und tief']],
  ['numbered verses', ['1→Im Anfang war das Wort,', '→und das Wort war bei Gott.', '2→Dasselbe war im Anfang', '3→Alle Dinge']],
  ['entries below an empty line and another letter', ['Abt→3', '', 'B', 'Bürgermeister→7']],
  ['a line alone', ['Husum→→→→3. Mai', prose, prose, 'Kiel→4. Mai']],
  ['a sentence', [`${prose}→(laufen)`, `${prose}→(rufen)`]],
  ['speeches', ['ANNA→Ja.', 'KARL→Nun komm!', 'ANNA→Nein.']],
  ['speeches between directions', ['ANNA→Ja.', 'KARL→Nein.', 'Pause.', 'Licht aus.', `ANNA→${prose}`, `KARL→${prose}`]],
  ['chords above their words', ['C→→G', 'Das Wasser kommt,', 'Am→F', 'das Wasser geht.']],
  ['verses that go on in steps', ['meer→und geht', '→unter→im wind', 'wer→→→fragt']],
  ['accounts with a gap, of which nobody knows the column', ['3. Mai→Eier→3,20', '4. Mai→Mehl→→1,10']],
  ['centred lines', ['<p style="text-align: center">Anna\tMutter</p>', '<p style="text-align: center">Wilhelmine\tTante</p>']],
])('other tabs stay as they are: %s', (_, lines) => {
  expect(aligned(...lines).join()).not.toContain('[');
});

test.each([
  ['<p><br></p>', true],
  ['<p>Pause.</p>', false],
])('a paragraph that has yet to be written parts a list when it holds words: %s', (html, isList) => {
  const [first, last] = parseInert('<p>Jo\tSohn</p><p>Annemarie\tTante</p>').children as unknown as HTMLElement[];
  expect(alignTabs([first!, { html }, last!]).length > 0).toBe(isList);
});
