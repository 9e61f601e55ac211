// @vitest-environment jsdom
import { expect, test } from 'vitest';
import { parseInert } from '../lib/clean-html';
import { markCaptions } from './captions';
import { keepLinesAboveText } from './lines-above-text';

/** The lines that stay on the page of the next one; "_" is an empty one. */
function kept(text: string, isWritten = true): string {
  const html = text.split(' / ').map(line => (/^<(?!b>)/.test(line) ? line : `<p>${line.replace(/^_$/, '<br>')}</p>`));
  const canWait = (line: string) => !isWritten && line.startsWith('<p');
  const blocks = html.map(line => (canWait(line) ? { html: line } : (parseInert(line).firstElementChild as HTMLElement)));
  markCaptions(blocks);
  keepLinesAboveText(blocks);
  const elements = blocks.map(block => ('html' in block ? parseInert(block.html).firstElementChild! : block));
  const words = (line: Element) => (line.tagName === 'HR' ? '<hr>' : line.textContent || '_');
  return elements.flatMap(each => (each.matches('[data-tk-keep-next="1"]') ? words(each) : [])).join(' ');
}

test.each([
  ['signs between scenes', 'Er ging. / * * * / _ / _ / Ebbe / – / Ja. / &nbsp;§ / <p><b>Flut</b></p>', '* * * _ _ – \u00a0§'],
  ['a sign above a page that was filled up', `Er ging. / ***${' / _'.repeat(4)} / Sie blieb.`, ''],
  ['lines to write on, a drawing', 'Name: / ____ / Ort: / ______ / Nein. / + / ++ / +++', ''],
  ['parts', '1 / Ebbe. / Und sie? / _ / 2 / _ / Flut. / – 3 – / Sturm. / 1 / Nebel. / II. / Sturm.', '1 2 _ – 3 – 1 II.'],
  ['poems', 'I / Das Meer / ist weit / _ / II / _ / <p><em>Der Wind</em><br><em>weht</em></p> / _ / III / Sand', 'I II _ III'],
  ['numbers to write behind', 'Drei Dinge: / 1. / 2. / 3.', ''],
  [
    'dates of a diary and of letters',
    'Fr, 9.1.2015 / Regen. / 3. Mai, 22.15 Uhr / Nichts / _ / Montag / _ / Ja. / * / Kiel, den 4. Juni 1945 / Liebe Anna,',
    'Fr, 9.1.2015 3. Mai, 22.15 Uhr Montag _ * Kiel, den 4. Juni 1945',
  ],
  ['what ends a letter', 'Dein Paul / 3. Mai 1945 / _ / Er ging. / Deine / L. / Montag kam sie / Nie.', ''],
  [
    'dates of a calendar, entries that have theirs in the same paragraph',
    '3.5. / 4.5. / 5.5. / <p>11. Mai<br>Regen.</p> / Nichts.',
    '5.5.',
  ],
  ['questions and dates in bold letters', '<b>Wann?</b> / Nie. / _ / <b>1987</b> / _ / Es war kalt.', 'Wann? 1987 _'],
  [
    'speakers and scenes',
    'HOF – TAG / GROßVATER (OFF) / (leise) / Nein. / <b>Lene</b> (laut) / Ja.',
    'HOF – TAG GROßVATER (OFF) (leise) Lene (laut)',
  ],
  [
    'persons, solutions, an early reader',
    'Es spielen / LENE / JORIS / HANNE / _ / Ja. / ✓ / HUT / ✓ / ROT / _ / DA IST ER / _ / MIMI RENNT',
    '✓ HUT ✓',
  ],
  ['a signature and a refrain in bold letters', 'Herzlich / <b>Marie</b> / _ / Weh, / <b>o weh,</b> / <b>o Wind</b> / _ / Ja', 'o weh,'],
  [
    'a line above notes and between scenes',
    'Amen / <hr> / <ol><li>Lk 2,10</li></ol> / Er ging. / _ / <hr> / _ / Sie blieb.',
    '<hr> <hr> _',
  ],
  ['lines to write on', 'Was hoffst du? / <hr> / <hr> / <hr> / _', ''],
])('a line stays on the page of the text below it when it belongs there: %s', (_, text, expected) => {
  expect(kept(text)).toBe(expected);
  expect(kept(text, false)).toBe(expected);
});

test('a sign stays with the picture below it, but not with the next chapter, and the number of a photo with that', () => {
  expect(kept('Ja. / *** / <img> / Nein. / *** / <h2>Flut</h2> / Ja.')).toBe('***');
  expect(kept('<img> / 1 / <img> / 2 / <img> / 3 / <img>')).toBe('');
  expect(kept('<img> / Anna / 1 / <img> / Jo / 2 / <img> / Ole / 3 / <img> / Ida')).toBe('');
  expect(kept('<img> / <b>Zutaten</b> / 3 Eier')).toBe('Zutaten');
  expect(kept('Der Hof / <img> / Oma Frieda / <img> / <h2>Flut</h2>'), 'titles of an album').toBe('Der Hof Oma Frieda');
  expect(kept('<img> / <b>Abb. 4: Der Hof</b> / Ebbe. / <img> / <p><em>Husum, 3. Mai 1947</em></p> / Flut.')).toBe('');
  expect(kept('<img> / Anna am Deich / 3. Mai / <img> / Ebbe. / Flut. / 5. Mai / <img>')).toBe('5. Mai');
});
